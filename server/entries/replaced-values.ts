/**
 * Of two numbers, dates or choices for one field the later one stays. Whoever was without a connection has not seen the
 * other: their change comes last and puts it away, although it can be the older one.
 */
import { isEqual, pickBy } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { ListRules } from '#shared/entries/rules'
import { canReplaceOthers } from '#shared/entries/update'
import { isDone } from '#shared/tasks/tasks'
import type { ReadContext } from '../rights/rights'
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
    seen as Record<string, unknown>,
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
  const known = seenBeforeColleagues(context, elementsByUuid, before, suspects as EntryValues)
  const fields = Object.keys(suspects)
    .filter(name => !isSame(known, before, name))
    .map(name => name.slice(0, name.indexOf('_') + 1))
  if (!fields.length) return undefined
  return pickBy(before, (_, name) => fields.some(field => String(name).startsWith(field)))
}
