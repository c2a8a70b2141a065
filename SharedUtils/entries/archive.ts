/** Archiving entries with all that lies below them, bringing them back, and deleting archived ones for good. */
import type { ListEntry } from '#contract/entries'
import type { EntryStep } from './data'
import { updateMirrorReferencesForEntry, withoutAllReferences } from './mirrors'
import { byUser, findEntries, type ListRules, readRules, type Tree, writeEntry } from './rules'
import { addChildren, findParent, getAllChildrenOfListEntry, makeRoots, refreshCopiesInParents, removeFromParents, settleRoots } from './tree'

function change(step: EntryStep, rules: ListRules, before: ListEntry, values: Partial<ListEntry>): void {
  updateMirrorReferencesForEntry(step, rules, before, writeEntry(step, before, values))
}

/** The entries that stand for whole branches: none of the others lies above them. */
function findTops(tree: Tree, entries: readonly ListEntry[]): ListEntry[] {
  const uuids = new Set(entries.map(({ uuid }) => uuid))
  return entries.filter(entry => !entry[tree.parents]?.some(uuid => uuids.has(uuid)))
}

interface Archiving {
  listId: number
  listEntryUuids: readonly string[]
  /** Now, unless another time is given. */
  deprecatedAt?: string
  /** The entries let go of all that their References fields hold. */
  removeEntriesFromReferences?: boolean
}
export function archiveEntries(step: EntryStep, { listId, listEntryUuids, deprecatedAt = step.now, removeEntriesFromReferences }: Archiving): void {
  const rules = readRules(step, listId)
  const { tree } = rules
  const named = findEntries(step, listId, listEntryUuids)
  const below = tree ? findBelow(step, tree, named).filter(entry => !entry.deprecated_at) : []

  const archived = { deprecated_at: deprecatedAt, ...byUser(step, 'deprecated') }
  const own = { ...archived, occurrence: null, ...(removeEntriesFromReferences && withoutAllReferences(rules)) }
  for (const entry of named) change(step, rules, entry, own)
  for (const entry of below) change(step, rules, entry, archived)
  if (!tree) return

  const tops = findTops(tree, named)
  removeFromParents(step, tree, tops)
  refreshCopiesInParents(
    step,
    tree,
    findEntries(
      step,
      listId,
      [...named, ...below].map(({ uuid }) => uuid),
    ),
  )
  if (tops.some(entry => !entry[tree.parents]?.length)) settleRoots(step, tree)
}

/** What lies below the entries and is not among them. */
function findBelow(step: EntryStep, tree: Tree, entries: readonly ListEntry[]): ListEntry[] {
  const named = new Set(entries.map(({ uuid }) => uuid))
  return findTops(tree, entries).flatMap(entry => getAllChildrenOfListEntry(step, tree, entry).filter(({ uuid }) => !named.has(uuid)))
}

export function restoreEntries(step: EntryStep, { listId, listEntryUuids }: Pick<Archiving, 'listId' | 'listEntryUuids'>): void {
  const rules = readRules(step, listId)
  const { tree } = rules
  const named = findEntries(step, listId, listEntryUuids).filter(entry => entry.deprecated_at)
  const below = tree ? findBelow(step, tree, named).filter(entry => entry.deprecated_at) : []
  const restored = [...named, ...below]
  for (const entry of restored) change(step, rules, entry, { deprecated_at: null, deprecated_by: null, deprecated_by_displayname: null })
  if (!tree) return

  // One after the other in the order of the tree, so that each finds its place again behind the one before.
  const tops = findTops(tree, named).sort((entry, other) => ((entry[tree.path] ?? '') < (other[tree.path] ?? '') ? -1 : 1))
  const roots = tops.filter(entry => !putBack(step, tree, entry))
  refreshCopiesInParents(
    step,
    tree,
    findEntries(
      step,
      listId,
      restored.map(({ uuid }) => uuid),
    ),
  )
  if (roots.length)
    settleRoots(
      step,
      tree,
      roots.map(({ uuid }) => uuid),
    )
}

/** Puts an entry back to where it stood below its parent. False where there is no parent, or it is still archived: then the entry stands at the top. */
function putBack(step: EntryStep, tree: Tree, { uuid }: ListEntry): boolean {
  const [entry] = findEntries(step, tree.listId, [uuid]) as [ListEntry]
  const parent = findParent(step, tree, entry)
  if (parent && !parent.deprecated_at) {
    if (!parent[tree.references]?.includes(uuid)) addChildren(step, tree, parent, [entry], Number(entry[tree.path]?.split('.').at(-1)) - 1)
    return true
  }
  if (entry[tree.parents]?.length) {
    removeFromParents(step, tree, [entry])
    makeRoots(step, tree, [entry])
  }
  return false
}

/** Answers with those that were deleted. Live entries stay: they are archived first. */
export function deleteEntries(step: EntryStep, { listId, listEntryUuids }: Pick<Archiving, 'listId' | 'listEntryUuids'>): { listId: number; uuid: string }[] {
  const rules = readRules(step, listId)
  const deleted = findEntries(step, listId, listEntryUuids).filter(entry => entry.deprecated_at)
  if (rules.tree) removeFromParents(step, rules.tree, deleted)
  for (const entry of deleted) {
    step.remove(listId, entry.uuid)
    updateMirrorReferencesForEntry(step, rules, entry, undefined)
  }
  return deleted.map(({ uuid }) => ({ listId, uuid }))
}
