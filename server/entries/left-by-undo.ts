/**
 * An undo leaves alone what a colleague has decided since. Where a value is another one because an automation followed the
 * change, or because the server writes it in its own way, it goes back like the rest.
 */
import { isEqual, mapValues } from 'es-toolkit'
import type { Base } from '#contract/base'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { isDecided } from '#shared/entries/update'
import { keepBothTexts } from '#shared/text/join-texts'
import type { Versions } from '#shared/utils/merge'
import type { ReadContext } from '../rights/rights'

/** Automations have no `userId`. */
const colleagueSince = `SELECT 1 FROM activities
  WHERE listEntryId = ? AND elementId = ? AND userId IS NOT NULL AND userId <> ? AND created_at > ? LIMIT 1`
const lastPerson = `SELECT userId FROM activities WHERE listEntryId = ? AND elementId = ? AND userId IS NOT NULL
  ORDER BY id DESC LIMIT 1`
const lastTold = 'SELECT max(happened_at) AS happened_at FROM activities WHERE listEntryId = ?'

/**
 * What its person saw, but for the values that no colleague has decided on since: those count as seen. Whoever was the last
 * one has decided, whatever the change says of when it was made.
 */
export function seenBeforeColleagues(
  { database, caller }: ReadContext,
  elementsByUuid: Readonly<Record<string, ListElement>>,
  entry: ListEntry,
  { values: seen = {}, until, undoes }: Base<EntryValues>,
  written: EntryValues = {},
): EntryValues {
  const elements = Object.values(elementsByUuid)
  const userId = caller.user?.id ?? 0
  /** Of places, and of hundreds that change at once, the history of an entry tells nothing. */
  const isLastChangeTold = () =>
    database.prepare(lastTold).get(entry.id as number)?.happened_at >= (entry.updated_at as string)
  const isOfColleague = (name: string): boolean => {
    if (entry.updated_by !== userId && !isLastChangeTold()) return true
    const element = elementsByUuid[name.slice(0, name.indexOf('_'))]
    if (!element) return false
    const last = database.prepare(lastPerson).get(entry.id, element.id)
    if (last && last.userId !== userId) return true
    const decided = until && database.prepare(colleagueSince).get(entry.id, element.id, userId, until)
    return Boolean(decided)
  }
  /** Whoever asks for former words from the history gets them back whole where nobody else has written since. */
  const isLost = (name: string, versions: Versions): boolean => {
    const texts = versions.map(each => String(each ?? '')) as [string, string, string]
    return undoes === 'value' && name.endsWith('_text') && keepBothTexts(...texts, { isUndo: true }) === texts[1]
  }
  return mapValues(seen as Record<string, unknown>, (value, name) => {
    const stored = entry[name as keyof ListEntry] ?? null
    const versions = [value, stored, written[name]] as const
    const isWhole = isDecided(elements, name, versions) || isLost(name, versions)
    return isWhole && !isEqual(value ?? null, stored) && !isOfColleague(name) ? stored : value
  }) as EntryValues
}
