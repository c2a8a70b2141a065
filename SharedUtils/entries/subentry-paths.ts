/**
 * The tree that a Subentries field makes of a list's entries. Each entry names its children. From that alone follow the
 * values by which views sort, filter and indent without walking the tree: ancestors, path, connected flag, and the
 * order of the roots.
 *
 * A path has one segment a level, and paths sort as the tree is read: an entry, its children, its next sibling.
 */
import { isEqual } from 'es-toolkit'
import type { EntryMap, EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '../errors/errors'
import { baseLengthOfHierarchyValue } from '../formats/entries'
import { compareHeld } from '../sorting/held-order'

/** The names of an entry's values for such a field. */
export const subentryKeysOf = ({ uuid }: Pick<ListElement, 'uuid'>) =>
  ({
    references: `${uuid}_references`,
    references_sort: `${uuid}_references_sort`,
    parents: `${uuid}_parents`,
    path: `${uuid}_path`,
    connected: `${uuid}_connected`,
    sortOrder: `${uuid}_sortOrder`,
  }) as const
export type SubentryKeys = ReturnType<typeof subentryKeysOf>

/** From 0 for an entry at the top of its tree. */
export const subentryPathToDepth = (path: string | null | undefined): number => (path ? path.split('.').length - 1 : 0)

/** As people read it: 2.1 for the first child of the second entry. */
export const formatSubentryPath = (path: string | null | undefined): string =>
  path ? path.split('.').map(Number).join('.') : ''

/** Places count from 1. */
export const writeSegment = (place: number): string => String(place).padStart(baseLengthOfHierarchyValue, '0')

export const makeHierarchyError = () =>
  new TavrikError('DEPENDENCIES_CYCLE', 'Cyclic hierarchy detected', 'Cyclic hierarchy detected')

const rankOf = (connected: boolean | null | undefined) =>
  connected ? 2 : connected === undefined ? 0 : connected === null ? 1 : 3

/** The order of the roots: connected ones first, then as people moved them, then by age. */
export const compareRoots =
  ({ connected, sortOrder }: SubentryKeys) =>
  (entry: ListEntry, other: ListEntry): number =>
    rankOf(entry[connected]) - rankOf(other[connected]) ||
    (entry[sortOrder] ?? Number.POSITIVE_INFINITY) - (other[sortOrder] ?? Number.POSITIVE_INFINITY) ||
    compareHeld(entry, other)

/** What follows for each child from its parent and its place there, from 1. */
export function valuesBelow(keys: SubentryKeys, parent: ListEntry): (place: number) => EntryValues {
  // A root without a path, which nobody numbered yet, counts as the first.
  const path = parent[keys.path] ?? writeSegment(0)
  const parents = [...(parent[keys.parents] ?? []), parent.uuid]
  return place => {
    const values: EntryValues = {}
    values[keys.path] = `${path}.${writeSegment(place)}`
    values[keys.parents] = parents
    values[keys.connected] = parent[keys.connected]
    values[keys.sortOrder] = null
    return values
  }
}

/**
 * What a root has at its place, from 1. One that was never numbered stands by its age, and never before the root that
 * it follows.
 */
export function valuesOfRoot(
  keys: SubentryKeys,
  root: ListEntry,
  place: number,
  previous: ListEntry | undefined,
): EntryValues {
  const orderBefore =
    previous && previous[keys.connected] === root[keys.connected]
      ? (previous[keys.sortOrder] ?? 0)
      : Number.NEGATIVE_INFINITY
  const values: EntryValues = {}
  values[keys.path] = writeSegment(place)
  values[keys.parents] = []
  values[keys.sortOrder] = root[keys.sortOrder] ?? Math.max(root.id ?? 999_999 + place, orderBefore + 1)
  return values
}

/**
 * A segment for a root between two others, so that these can keep theirs: it reads on where the one before ends.
 * At the top it goes down in small steps and at the end up in whole ones, because most entries come there.
 */
export function makeSegmentBetween(before: string, behind: string | undefined): string {
  if (!behind) return writeSegment(Number(before.slice(0, baseLengthOfHierarchyValue)) + 1)
  const length = Math.max(2 * baseLengthOfHierarchyValue, before.length + 1, behind.length + 1)
  const from = BigInt(before.padEnd(length, '0'))
  const to = BigInt(behind.padEnd(length, '0'))
  const digits = String(before ? (from + to) / 2n : to - 1n).padStart(length, '0')
  return digits.replace(/(?<!0)0+$/, '').padEnd(baseLengthOfHierarchyValue, '0')
}

/** Whether the entry has these values already. */
export function hasValues(entry: ListEntry, values: Partial<ListEntry>): boolean {
  for (const key in values) {
    const [held, value] = [entry[key as keyof ListEntry], values[key as keyof ListEntry]]
    if (held !== value && !isEqual(held, value)) return false
  }
  return true
}

interface Evaluation {
  listElement: Pick<ListElement, 'uuid'>
  /** Archived entries are left out, or come with all that lies below them. */
  listEntriesByUuid: Pick<EntryMap, 'get' | 'values'>
  /** Told of each entry whose values are others than before, as a new record. */
  markListEntryAsUpdated(entry: ListEntry): void
  /** Whether the roots are numbered, too. Else each keeps its place, and only what lies below them is worked out. */
  topLevelOrderWasAffected: boolean
}
/** Works out a whole tree. What lies below an archived entry is archived with it, what lies below a live one lives. */
export function evaluateSubentryPathsForElement({
  listElement,
  listEntriesByUuid,
  markListEntryAsUpdated,
  topLevelOrderWasAffected,
}: Evaluation): void {
  const keys = subentryKeysOf(listElement)
  const entries = [...listEntriesByUuid.values()]
  const children = new Set(entries.flatMap(entry => entry[keys.references] ?? []))
  const roots = entries.filter(({ uuid }) => !children.has(uuid)).sort(compareRoots(keys))

  const reached = new Set<string>()
  const settle = (entry: ListEntry, values: Partial<ListEntry>): ListEntry => {
    if (reached.has(entry.uuid)) throw makeHierarchyError()
    reached.add(entry.uuid)
    if (hasValues(entry, values)) return entry
    const settled = { ...entry, ...values }
    markListEntryAsUpdated(settled)
    return settled
  }

  let previous: ListEntry | undefined
  const parents = roots.map((root, index) => {
    previous = settle(root, topLevelOrderWasAffected ? valuesOfRoot(keys, root, index + 1, previous) : {})
    return previous
  })
  for (let parent = parents.pop(); parent; parent = parents.pop()) {
    const valuesAt = valuesBelow(keys, parent)
    for (const [index, uuid] of (parent[keys.references] ?? []).entries()) {
      const child = listEntriesByUuid.get(uuid)
      if (!child) continue
      const deprecated_at = parent.deprecated_at ? (child.deprecated_at ?? parent.deprecated_at) : null
      parents.push(
        settle(child, {
          ...valuesAt(index + 1),
          ...(deprecated_at !== (child.deprecated_at ?? null) && { deprecated_at }),
        }),
      )
    }
  }
  if (reached.size < entries.length)
    console.warn(`${entries.length - reached.size} entries lie below themselves and in no tree`)
}
