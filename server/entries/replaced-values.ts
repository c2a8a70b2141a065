/**
 * Of two numbers, dates or choices for one field the later one stays. Whoever was without a connection has not seen the
 * other: their change comes last and puts it away, although it can be the older one.
 */
import { isEqual, pickBy } from 'es-toolkit'
import type { EntryValues, ListEntry, UpdatedEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { type ListRules, readRules } from '#shared/entries/rules'
import { canReplaceOthers } from '#shared/entries/update'
import { isDone } from '#shared/tasks/tasks'
import type { ReadContext } from '../rights/rights'
import type { Work } from './entry-action'
import { seenBeforeColleagues } from './left-by-undo'

interface Change {
  before: ListEntry
  /** As its person may read it. */
  after: ListEntry
  seen: EntryValues
  elementsByUuid: Readonly<Record<string, ListElement>>
}

export function findReplacedValues(
  context: ReadContext,
  { taskData }: Pick<ListRules, 'taskData'>,
  { before, after, seen, elementsByUuid }: Change,
): Partial<ListEntry> | undefined {
  const elements = Object.values(elementsByUuid)
  const isSame = (one: object, other: object, name: string) =>
    isEqual(one[name as never] ?? null, other[name as never] ?? null)
  const suspects = pickBy(
    seen,
    (_, name) =>
      // Whoever may write a field without reading it learns nothing of what it held.
      Object.hasOwn(after, name) &&
      Object.hasOwn(elementsByUuid, name.slice(0, name.indexOf('_'))) &&
      canReplaceOthers(elements, name) &&
      !isSame(seen, before, name) &&
      !isSame(after, before, name) &&
      // Which stage a task had before it was finished is no loss.
      !(taskData && name === taskData.listElementKey && isDone(after, taskData)),
  )
  const known = seenBeforeColleagues(context, elementsByUuid, before, { values: suspects }, after)
  const fields = Object.keys(suspects)
    .filter(name => !isSame(known, before, name))
    .map(name => name.slice(0, name.indexOf('_') + 1))
  if (!fields.length) return undefined
  return pickBy(before, (_, name) => fields.some(field => String(name).startsWith(field)))
}

/** The answer to a change of one entry, with what it has replaced. */
export function withReplacedValues(
  { sight, step }: Pick<Work, 'sight' | 'step'>,
  context: ReadContext,
  { before, updated, seen }: { before: ListEntry; updated: UpdatedEntry; seen: EntryValues },
): UpdatedEntry {
  const { elementsByUuid, list, show } = sight
  const change = { before: show(before), after: updated.entry, seen, elementsByUuid }
  const replacedValues = findReplacedValues(context, readRules(step, list.listId), change)
  return replacedValues ? { ...updated, replacedValues } : updated
}
