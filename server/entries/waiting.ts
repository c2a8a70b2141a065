/**
 * Entries that wait for others of their list. Each holds a short copy of these, which tells whether they are done: when
 * one is finished, renamed or archived, those that wait for it are written anew.
 */
import { groupBy, sortBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import {
  getReferenceInList,
  hasSameCopy,
  referenceKeysOf,
  withoutReferences,
  withReferences,
} from '#shared/entries/references'
import { findEntries, readRules, typeNameOf, writeEntry } from '#shared/entries/rules'
import { hasValues } from '#shared/entries/subentry-paths'
import type { ResourceChange } from '../action'
import type { Consequence } from '../consequences'
import type { HeldList } from './held-lists'
import { changeEntries, type EntryWriteStep } from './step'

type WaitedEntry = Pick<ListEntry, 'listId' | 'uuid'>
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

/** Written within the change itself, besides two for each entry that was changed. */
const maxAtOnce = 200

/** Writes an entry anew with what it waits for as that is now. It waits no more for what is gone of these. */
export function followAwaited(step: EntryWriteStep, { listId, uuid }: WaitedEntry, changed: ReadonlySet<string>): void {
  const { dependencies, taskData } = readRules(step, listId)
  const entry = step.entries(listId).get(uuid)
  if (!dependencies || !entry) return
  const keys = referenceKeysOf(dependencies)
  // All of them: earlier versions left old copies behind.
  const copies = findEntries(step, listId, entry[keys.references] ?? []).map(each => getReferenceInList(each, taskData))
  const gone = (entry[keys.references] ?? []).filter(each => changed.has(each) && !step.entries(listId).get(each))
  const values = withReferences({ ...entry, ...withoutReferences(entry, keys, gone) }, keys, copies)
  if (!hasValues(entry, values)) writeEntry(step, entry, values)
}

/** In the order of their ids, behind the given one. */
export function findAwaiting(list: HeldList, awaited: ReadonlySet<string>, afterId = 0): ListEntry[] {
  const dependencies = list.elements.find(element => typeNameOf(element) === 'Dependencies')
  if (!dependencies) return []
  const { references } = referenceKeysOf(dependencies)
  const idOf = (entry: ListEntry) => entry.id as number
  const found = findWaiting(list, references).filter(
    entry => idOf(entry) > afterId && entry[references]?.some(uuid => awaited.has(uuid)),
  )
  return sortBy(found, [idOf])
}

/** `leave`: some of those that wait for this entry are left to be written afterwards. */
export function followPredecessors(
  { database, user, now, changes }: Consequence,
  leave: (outdated: ListEntry) => void,
): ResourceChange[] {
  const changed = changes.flatMap(({ resource, before, after }) =>
    resource === 'LIST_ENTRY' && before ? { before, after } : [],
  )
  if (!changed.length) return []
  return changeEntries({ database, caller: { user }, now }, step => {
    for (const inList of Object.values(groupBy(changed, ({ before }) => before.listId))) {
      const listId = (inList[0] as { before: ListEntry }).before.listId
      const { dependencies, taskData } = readRules(step, listId)
      if (!dependencies) continue
      const outdated = inList.flatMap(({ before, after }) =>
        after && hasSameCopy(before, after, taskData) ? [] : (after ?? before),
      )
      if (!outdated.length) continue
      const list = step.entries(listId)
      const { references } = referenceKeysOf(dependencies)
      noteWaiting(
        list,
        references,
        inList.map(({ after }) => after),
      )
      const awaited = new Set(outdated.map(({ uuid }) => uuid))
      const waiting = findAwaiting(list, awaited)
      const most = maxAtOnce + 2 * inList.length
      for (const entry of waiting.slice(0, most)) followAwaited(step, entry, awaited)
      const left = new Set(waiting.slice(most).flatMap(entry => entry[references] ?? []))
      for (const entry of outdated) if (left.has(entry.uuid)) leave(entry)
    }
  }).changes
}
