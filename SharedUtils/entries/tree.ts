/**
 * Who is whose child among a list's entries, and all that follows from it. What did not change is neither written nor
 * read.
 * The places of the roots are looked after elsewhere: see `settleRoots`.
 */
import { groupBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { TavrikError } from '../errors/errors'
import type { EntryData, EntryStep } from './data'
import { getReferenceInList, withoutReferences, withReferences } from './references'
import { findEntries, findEntry, getEntry, readRules, type SubentryTree, uuidsOf, writeEntry } from './rules'
import { evaluateSubentryPathsForElement, hasValues, makeHierarchyError, valuesBelow } from './subentry-paths'

export const findParent = (data: EntryData, tree: SubentryTree, entry: ListEntry): ListEntry | undefined =>
  findEntry(data, tree.listId, entry[tree.parents]?.at(-1))

/** The entries that stand for whole branches: none of the others lies above them. */
export function findTops(tree: SubentryTree, entries: readonly ListEntry[]): ListEntry[] {
  const uuids = new Set(uuidsOf(entries))
  return entries.filter(entry => !entry[tree.parents]?.some(uuid => uuids.has(uuid)))
}

/** Everything below one or several entries, the upper levels first. */
export function getAllChildrenOfListEntry(
  data: EntryData,
  tree: SubentryTree,
  ...parentEntries: readonly ListEntry[]
): ListEntry[] {
  const found = new Map(parentEntries.map(entry => [entry.uuid, entry]))
  // The walk goes on to what is added on the way.
  for (const entry of found.values()) {
    for (const child of findEntries(data, tree.listId, entry[tree.references] ?? []))
      if (!found.has(child.uuid)) found.set(child.uuid, child)
  }
  return [...found.values()].slice(parentEntries.length)
}

/** Each entry holds the way to the top, so what lies deeper takes longer to move. Nobody reads on after that many levels. */
const maxLevels = 100

/** Works out what follows for the entries below one, as far down as anything is other than before. */
export function settleBelow(step: EntryStep, tree: SubentryTree, entry: ListEntry): void {
  const changed = [entry]
  for (let parent = changed.pop(); parent; parent = changed.pop()) {
    const ancestors = new Set([...(parent[tree.parents] ?? []), parent.uuid])
    const valuesAt = valuesBelow(tree, parent)
    for (const [index, uuid] of (parent[tree.references] ?? []).entries()) {
      if (ancestors.has(uuid)) throw makeHierarchyError()
      const child = findEntry(step, tree.listId, uuid)
      const values = valuesAt(index + 1)
      if (!child || hasValues(child, values)) continue
      if (ancestors.size >= maxLevels)
        throw new TavrikError('API_LIMIT_EXCEEDED', `Entries lie below each other on ${maxLevels} levels at most`)
      changed.push(writeEntry(step, child, values))
    }
  }
}

/**
 * Puts entries among the children of a parent; without a place they come last. Whose children they were before must
 * have let them go.
 */
export function addChildren(
  step: EntryStep,
  tree: SubentryTree,
  parent: ListEntry,
  children: readonly ListEntry[],
  place?: number,
): void {
  numberAtFirst(step, tree, parent)
  const held = getEntry(step, tree.listId, parent.uuid)
  const copies = children.map(child => getReferenceInList(child, tree.taskData))
  settleBelow(step, tree, writeEntry(step, held, withReferences(held, tree, copies, place)))
}

const byParent = (tree: SubentryTree, entries: readonly ListEntry[]) =>
  Object.entries(groupBy(entries, entry => entry[tree.parents]?.at(-1) ?? ''))

/**
 * Takes entries from their parents, and answers with these: whoever has put the entries elsewhere settles what stands
 * there still.
 * Until then nobody else is moved, so that an entry that changes its place among its siblings moves only those in
 * between.
 */
export function removeFromParents(step: EntryStep, tree: SubentryTree, entries: readonly ListEntry[]): string[] {
  return byParent(tree, entries).flatMap(([uuid, children]) => {
    const parent = findEntry(step, tree.listId, uuid)
    const uuids = new Set(uuidsOf(children))
    if (!parent?.[tree.references]?.some(child => uuids.has(child))) return []
    writeEntry(step, parent, withoutReferences(parent, tree, [...uuids]))
    return [uuid]
  })
}
export function settleBelowAll(step: EntryStep, tree: SubentryTree, uuids: readonly string[]): void {
  for (const uuid of uuids) settleBelow(step, tree, getEntry(step, tree.listId, uuid))
}

/** Lets the parents of changed entries show them as they are now. */
export function refreshCopiesInParents(step: EntryStep, tree: SubentryTree, uuids: readonly string[]): void {
  for (const [uuid, children] of byParent(tree, findEntries(step, tree.listId, uuids))) {
    const parent = findEntry(step, tree.listId, uuid)
    if (!parent) continue
    const references = new Set(parent[tree.references])
    const copies = children
      .filter(child => references.has(child.uuid))
      .map(child => getReferenceInList(child, tree.taskData))
    const values = withReferences(parent, tree, copies)
    if (!hasValues(parent, values)) writeEntry(step, parent, values)
  }
}

/**
 * Works out a list's tree from what its entries refer to: for a field that is new, or that shows its places from now
 * on.
 */
export function evaluateSubentryPathsForList(step: EntryStep, listId: number): void {
  const { tree } = readRules(step, listId)
  if (!tree) return
  const live = new Map<string, ListEntry>()
  for (const entry of step.entries(listId)?.values() ?? []) if (!entry.deprecated_at) live.set(entry.uuid, entry)
  evaluateSubentryPathsForElement({
    listElement: tree.element,
    listEntriesByUuid: live,
    markListEntryAsUpdated: entry => writeEntry(step, entry),
    topLevelOrderWasAffected: true,
  })
}

/** Entries that are older than the field have no place in its tree before the first of them moves. */
export function numberAtFirst(step: EntryStep, tree: SubentryTree, entry: ListEntry): void {
  if (!entry[tree.path] && !entry.deprecated_at) evaluateSubentryPathsForList(step, tree.listId)
}
