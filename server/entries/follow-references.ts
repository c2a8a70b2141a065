/**
 * Entries show the titles of those that they refer to in other lists. When such a title changes, they are written anew
 * with
 * it, so that every copy of them learns of it. Fields with a mirror are kept up by the rules already.
 */
import { isEqual } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import {
  getMinimalEntryForReferencesSort,
  referenceKeysOf,
  withoutReferences,
  withReferences,
} from '#shared/entries/references'
import { typeNameOf, writeEntry } from '#shared/entries/rules'
import { hasValues } from '#shared/entries/subentry-paths'
import type { Change } from '../action'
import type { Consequence } from '../consequences'
import { heldLists } from './held-lists'
import { changeEntries, type Step } from './step'

const copyOf = (entry: ListEntry | undefined) => entry && getMinimalEntryForReferencesSort(entry)

export function followReferences({ database, user, now, changes }: Consequence): Change[] {
  const { rows } = heldLists(database)
  const changed = changes.flatMap(({ resource, before, after }) =>
    resource === 'LIST_ENTRY' && before && !isEqual(copyOf(before), copyOf(after))
      ? [{ before, after, referring: rows.findReferring(before.uuid) }]
      : [],
  )
  if (!changed.some(({ referring }) => referring.length)) return []
  return changeEntries({ database, caller: { user }, now }, step => {
    for (const { before, after, referring } of changed) {
      for (const { listId, uuid } of referring)
        follow(step, step.entries(listId).get(uuid) as ListEntry, before, copyOf(after))
    }
  }).changes
}

function follow(step: Step, entry: ListEntry, { listId, uuid }: ListEntry, copy: ReturnType<typeof copyOf>): void {
  // Elsewhere somebody may have given his entry the same uuid.
  const fields = step
    .entries(entry.listId)
    .elements.filter(element => typeNameOf(element) === 'References' && element.elementData?.childList?.id === listId)
  const keys = fields.map(referenceKeysOf).filter(({ references }) => entry[references]?.includes(uuid))
  const values = Object.assign(
    {},
    ...keys.map(key => (copy ? withReferences(entry, key, [copy]) : withoutReferences(entry, key, [uuid]))),
  )
  if (!hasValues(entry, values)) writeEntry(step, entry, values)
}
