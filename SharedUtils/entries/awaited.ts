/** Who waits for whom, when entries move from list to list one after the other. */
import { uniq } from 'es-toolkit'
import type { EntryValueTypes, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '../errors/errors'
import type { EntryData, EntryStep } from './data'
import { findEntry, type ListRules, toValue } from './rules'
import { changeValues } from './update'

/** What has become of an archived entry that moved to `targetListId`. Undefined where it is archived there, too. */
export function findMoved(
  data: EntryData,
  { listId, uuid }: Pick<ListEntry, 'listId' | 'uuid'>,
  targetListId: number,
): ListEntry | undefined {
  const { deprecated_at, movedTo } = findEntry(data, listId, uuid) ?? {}
  const moved = deprecated_at && movedTo?.listId === targetListId && findEntry(data, targetListId, movedTo.uuid)
  return moved && !moved.deprecated_at ? moved : undefined
}

/** Unless the entry would wait for itself: somebody may have linked more meanwhile. */
export function changeAwaited(
  step: EntryStep,
  rules: ListRules,
  entry: ListEntry,
  { field, awaited, tags }: { field: ListElement; awaited: readonly string[]; tags: EntryValueTypes['tags'] },
): void {
  const values = { ...toValue(`${field.uuid}_references`, uniq(awaited)), ...toValue(`${field.uuid}_tags`, tags) }
  try {
    changeValues(step, rules, entry, values)
  } catch (error) {
    if (!(error instanceof TavrikError && error.key === 'DEPENDENCIES_CYCLE')) throw error
  }
}
