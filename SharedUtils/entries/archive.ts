/** Archiving entries with all that lies below them, bringing them back, and deleting archived ones for good. */
import { partition, pick } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import type { ActionObject } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { EntryData, EntryStep } from './data'
import { updateMirrorReferencesForEntry, withoutReferencesIn } from './mirrors'
import { referenceKeysOf } from './references'
import { makeRoots, settleRoots } from './roots'
import {
  byUser,
  findEntries,
  findEntry,
  getEntry,
  type ListRules,
  readRules,
  type SubentryTree,
  typeNameOf,
  uuidsOf,
  writeEntry,
} from './rules'
import {
  addChildren,
  findParent,
  findTops,
  getAllChildrenOfListEntry,
  refreshCopiesInParents,
  removeFromParents,
  settleBelowAll,
} from './tree'
import { changeValues } from './update'

/** One by one, because a change of one can reach the next: they may refer to each other. */
function changeEach(
  step: EntryStep,
  rules: ListRules,
  entries: readonly ListEntry[],
  values: Partial<ListEntry>,
): void {
  for (const { uuid } of entries) {
    const before = getEntry(step, rules.listId, uuid)
    updateMirrorReferencesForEntry(step, rules, before, writeEntry(step, before, values))
  }
}

interface NamedEntries {
  listId: number
  listEntryUuids: readonly string[]
}
interface Archiving extends NamedEntries {
  /** Now, unless another time is given. */
  deprecatedAt?: string
  /** The entries let go of all that their References fields hold, or only these of them. */
  removeEntriesFromReferences?: boolean | readonly ListElement[]
  /** Entries that are archived soon, with all that lies below them by now: it stays there. */
  leavingSoon?: { has(uuid: string): boolean }
}
export function archiveEntries(
  step: EntryStep,
  { listId, listEntryUuids, deprecatedAt = step.now, removeEntriesFromReferences, leavingSoon }: Archiving,
): void {
  const rules = readRules(step, listId)
  const { tree } = rules
  const named = findEntries(step, listId, listEntryUuids)
  const below = tree ? getAllChildrenOfListEntry(step, tree, ...named).filter(entry => !entry.deprecated_at) : []

  const archived = { deprecated_at: deprecatedAt, ...byUser(step, 'deprecated') }
  const chosen = removeEntriesFromReferences === true ? rules.elements : removeEntriesFromReferences || []
  // What refers to them in a list that this person doesn't know is not theirs to change: no undo could bring it back.
  const emptied = chosen.filter(({ elementData }) => step.mayReferTo?.(elementData?.childList?.id ?? listId) ?? true)
  const own = { ...archived, occurrence: null, ...withoutReferencesIn(emptied) }
  changeEach(step, rules, named, own)
  changeEach(step, rules, below, archived)
  if (!tree) return

  const tops = findTops(tree, named).filter(entry => !leavingSoon?.has(entry[tree.parents]?.at(-1) ?? ''))
  settleBelowAll(step, tree, removeFromParents(step, tree, tops))
  refreshCopiesInParents(step, tree, uuidsOf([...named, ...below]))
  if (tops.some(entry => !entry[tree.parents]?.length)) settleRoots(step, tree)
}

const referenceKeysIn = ({ elements }: Pick<ListRules, 'elements'>) =>
  elements.filter(element => typeNameOf(element) === 'References').map(element => referenceKeysOf(element).references)

/** What the References fields of entries held, and their places in a series, by the uuids of these. */
export type HeldReferences = Readonly<Record<string, EntryValues & Pick<ListEntry, 'occurrence'>>>
/** Of entries that are archived next, for whoever restores them. `elements`: the fields that are emptied. */
export function whatTheyLoseIn(
  elements: readonly ListElement[],
  entries: readonly ListEntry[],
): { references?: HeldReferences } {
  const keys = referenceKeysIn({ elements })
  const references = entries.flatMap(entry => {
    const held = [...keys.filter(key => entry[key]?.length), ...(entry.occurrence ? (['occurrence'] as const) : [])]
    return held.length ? [[entry.uuid, pick(entry, held)] as const] : []
  })
  return references.length ? { references: Object.fromEntries(references) } : {}
}

interface Restoring extends NamedEntries, Based {
  /** The entries get it back. */
  references?: HeldReferences | undefined
}

/**
 * Entries that were archived before stay so. The others get back the references that they let go of, and go on
 * repeating.
 */
export function undoOfArchiveEntries(
  data: EntryData,
  { listId, listEntryUuids, removeEntriesFromReferences }: Archiving,
): ActionObject<'RESTORE_LIST_ENTRIES'> {
  const live = listEntryUuids.filter(uuid => !findEntry(data, listId, uuid)?.deprecated_at)
  const emptied = removeEntriesFromReferences ? readRules(data, listId).elements : []
  return {
    action: 'RESTORE_LIST_ENTRIES',
    identifiers: { listId },
    payload: {
      listEntryUuids: live,
      ...whatTheyLoseIn(emptied, findEntries(data, listId, live)),
      base: { undoes: 'step' },
    },
  }
}

/**
 * What restoring brings back. Who restores all means what is in the archive alone: moved entries live on in another list, and
 * come back only where they are named.
 */
export const isRestorable =
  (isAll: boolean | undefined) =>
  ({ deprecated_at, movedTo }: ListEntry): boolean =>
    Boolean(deprecated_at) && !(isAll && movedTo)

/** Whoever takes back that they archived entries leaves those in the archive that somebody else has put there. */
export const isLeftInArchive = (
  { user }: EntryData,
  restoring: Based,
  { deprecated_at, deprecated_by }: ListEntry,
): boolean => Boolean(baseOf(restoring).undoes && deprecated_at && deprecated_by && deprecated_by !== user?.id)

export function undoOfRestoreEntries(
  data: EntryData,
  { listId, listEntryUuids, references, ...given }: Restoring,
  /** Until when its user knew what others did. */
  until?: string,
): ActionObject<'DEPRECATE_LIST_ENTRIES'> {
  const heldReferences = Object.values(references ?? {}).some(held =>
    Object.keys(held).some(key => key !== 'occurrence'),
  )
  // An undo names just those that it brings back.
  const isMeant = (uuid: string) =>
    baseOf(given).undoes || (findEntry(data, listId, uuid) ?? { deprecated_at: 'unknown' }).deprecated_at
  const archived = listEntryUuids.filter(isMeant)
  return {
    action: 'DEPRECATE_LIST_ENTRIES',
    identifiers: { listId },
    payload: {
      listEntryUuids: archived,
      ...(heldReferences && { removeEntriesFromReferences: true }),
      base: { undoes: 'step', until },
    },
  }
}

export function restoreEntries(step: EntryStep, { listId, listEntryUuids, references = {} }: Restoring): void {
  const rules = readRules(step, listId)
  const { tree } = rules
  const named = findEntries(step, listId, listEntryUuids).filter(entry => entry.deprecated_at)
  const below = tree ? getAllChildrenOfListEntry(step, tree, ...named).filter(entry => entry.deprecated_at) : []
  const restored = [...named, ...below]
  const live = { deprecated_at: null, deprecated_by: null, deprecated_by_displayname: null }
  const [moved, others] = partition(restored, ({ movedTo }) => Boolean(movedTo))
  changeEach(step, rules, others, live)
  changeEach(step, rules, moved, { ...live, movedTo: null })
  const keys = referenceKeysIn(rules)
  for (const { uuid } of named) {
    if (!Object.hasOwn(references, uuid)) continue
    const { occurrence, ...values } = references[uuid] as HeldReferences[string]
    changeValues(
      step,
      rules,
      getEntry(step, listId, uuid),
      pick(values as EntryValues, keys),
      occurrence ? { occurrence } : {},
    )
  }
  if (!tree) return

  // One after the other in the order of the tree, so that each finds its place again behind the one before.
  const inOrder = named.sort((entry, other) => ((entry[tree.path] ?? '') < (other[tree.path] ?? '') ? -1 : 1))
  const roots = inOrder.filter(entry => !putBack(step, tree, entry))
  refreshCopiesInParents(step, tree, uuidsOf(restored))
  if (roots.length) settleRoots(step, tree, uuidsOf(roots))
}

/**
 * Puts an entry back to where it stood below its parent. False where there is no parent, or it is still archived: then
 * the entry stands at the top.
 */
function putBack(step: EntryStep, tree: SubentryTree, { uuid }: ListEntry): boolean {
  const entry = getEntry(step, tree.listId, uuid)
  const parent = findParent(step, tree, entry)
  if (parent && !parent.deprecated_at) {
    if (!parent[tree.references]?.includes(uuid))
      addChildren(step, tree, parent, [entry], Number(entry[tree.path]?.split('.').at(-1)) - 1)
    return true
  }
  if (entry[tree.parents]?.length) {
    settleBelowAll(step, tree, removeFromParents(step, tree, [entry]))
    makeRoots(step, tree, [entry])
  }
  return false
}

/** Answers with those that were deleted. Live entries stay: they are archived first. */
export function deleteEntries(
  step: EntryStep,
  { listId, listEntryUuids }: NamedEntries,
): { listId: number; uuid: string }[] {
  const rules = readRules(step, listId)
  const deleted = findEntries(step, listId, listEntryUuids).filter(entry => entry.deprecated_at)
  if (rules.tree) settleBelowAll(step, rules.tree, removeFromParents(step, rules.tree, deleted))
  for (const entry of deleted) {
    step.remove(listId, entry.uuid)
    updateMirrorReferencesForEntry(step, rules, entry, undefined)
  }
  return deleted.map(({ uuid }) => ({ listId, uuid }))
}
