/**
 * Entries that wait for others of their list. Each holds a short copy of these, which tells whether they are done: when
 * one is finished, renamed or archived, those that wait for it are written anew.
 */
import { groupBy, isEqual } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { getReferenceInList, referenceKeysOf, withReferences } from '#shared/entries/references'
import { findEntries, readRules, writeEntry } from '#shared/entries/rules'
import { hasValues } from '#shared/entries/subentry-paths'
import type { Change } from '../action'
import type { Consequence } from '../consequences'
import type { HeldList } from './held-lists'
import { changeEntries } from './step'

type Key = `${string}_references`

/**
 * The entries that wait for any, or once did, so that ticking a task costs no walk through a long list. They are known
 * by the list's fields as it holds them: with another field, or read anew, it is walked once more.
 */
const waitingIn = new WeakMap<object, Set<string>>()

/** Is to be shown every change of the list's entries. */
export function noteWaiting(list: HeldList, key: Key, changed: readonly (ListEntry | undefined)[]): void {
  for (const entry of changed) if (entry?.[key]?.length) waitingIn.get(list.elements)?.add(entry.uuid)
}

export function findWaiting(list: HeldList, key: Key): ListEntry[] {
  const waiting =
    waitingIn.get(list.elements) ??
    new Set([...list.values()].filter(entry => entry[key]?.length).map(({ uuid }) => uuid))
  waitingIn.set(list.elements, waiting)
  return [...waiting].flatMap(uuid => list.get(uuid) ?? [])
}

export function followPredecessors({ database, user, now, changes }: Consequence): Change[] {
  const changed = changes.flatMap(({ resource, before, after }) =>
    resource === 'LIST_ENTRY' && before && after ? { before, after } : [],
  )
  if (!changed.length) return []
  return changeEntries({ database, caller: { user }, now }, step => {
    for (const inList of Object.values(groupBy(changed, ({ after }) => after.listId))) {
      const listId = (inList[0] as { after: ListEntry }).after.listId
      const { dependencies, taskData } = readRules(step, listId)
      if (!dependencies) continue
      const copyOf = (entry: ListEntry) => getReferenceInList(entry, taskData)
      const outdated = inList.filter(({ before, after }) => !isEqual(copyOf(before), copyOf(after)))
      if (!outdated.length) continue
      const uuids = new Set(outdated.map(({ after }) => after.uuid))
      const keys = referenceKeysOf(dependencies)
      const list = step.entries(listId)
      noteWaiting(
        list,
        keys.references,
        inList.map(({ after }) => after),
      )
      for (const entry of findWaiting(list, keys.references)) {
        const awaited = entry[keys.references] ?? []
        if (!awaited.some(uuid => uuids.has(uuid))) continue
        // All of them: earlier versions left old copies behind.
        const copies = findEntries(step, listId, awaited).map(copyOf)
        const values = withReferences(entry, keys, copies)
        if (!hasValues(entry, values)) writeEntry(step, entry, values)
      }
    }
  }).changes
}
