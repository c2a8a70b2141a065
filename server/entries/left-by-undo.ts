/**
 * An undo leaves alone what a colleague has decided since. Where a value is another one because an automation followed the
 * change, or because the server writes it in its own way, it goes back like the rest.
 */
import { isEqual, mapValues } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { isDecided } from '#shared/entries/update'
import { keepBothTexts } from '#shared/text/join-texts'
import type { ReadContext } from '../rights/rights'

/** Automations have no `userId`. */
const lastPerson = `SELECT userId FROM activities WHERE listEntryId = ? AND elementId = ? AND userId IS NOT NULL
  ORDER BY id DESC LIMIT 1`
const lastTold = 'SELECT max(happened_at) AS happened_at FROM activities WHERE listEntryId = ?'

/** What its person saw, but for the values that no colleague has changed since: those count as seen. */
export function seenBeforeColleagues(
  { database, caller }: ReadContext,
  elementsByUuid: Readonly<Record<string, ListElement>>,
  entry: ListEntry,
  seen: EntryValues,
  /** From the history of the entry: former words come back whole where nobody else has written since. */
  former: EntryValues = {},
): EntryValues {
  const elements = Object.values(elementsByUuid)
  /** Of places, and of hundreds that change at once, the history of an entry tells nothing. */
  const isLastChangeTold = () =>
    database.prepare(lastTold).get(entry.id as number)?.happened_at >= (entry.updated_at as string)
  const isOfColleague = (name: string): boolean => {
    if (entry.updated_by !== caller.user?.id && !isLastChangeTold()) return true
    const element = elementsByUuid[name.slice(0, name.indexOf('_'))]
    const last = element && database.prepare(lastPerson).get(entry.id as number, element.id)
    return last !== undefined && last.userId !== caller.user?.id
  }
  const isLost = (name: string, value: unknown, stored: unknown): boolean => {
    const text = name.endsWith('_text') ? former[name as keyof EntryValues] : undefined
    const texts = [value, stored, text].map(each => String(each ?? '')) as [string, string, string]
    return text !== undefined && keepBothTexts(...texts, { isUndo: true }) === texts[1]
  }
  return mapValues(seen as Record<string, unknown>, (value, name) => {
    const stored = entry[name as keyof ListEntry] ?? null
    const isWhole = isDecided(elements, name) || isLost(name, value, stored)
    return isWhole && !isEqual(value ?? null, stored) && !isOfColleague(name) ? stored : value
  }) as EntryValues
}
