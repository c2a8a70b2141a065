/** Pages and blocks: what an entry of a notes list is, and where it stands. */
import type { ListEntry } from '#contract/entries'
import { compareRoots, formatSubentryPath, subentryPathToDepth } from '../entries/subentry-paths'
import type { NotebookElements, NotebookKeys } from './fields'

export const isConnected = (entry: ListEntry, { connected }: Pick<NotebookKeys, 'connected'>): boolean =>
  entry[connected] === true
/** Pages stand at the top. All other connected entries are blocks. */
export const isPage = (entry: ListEntry, { parents }: Pick<NotebookKeys, 'parents'>): boolean => !entry[parents]?.length
/** 0 for a page, 1 for the blocks right below it. */
export const depthOf = (entry: ListEntry, { path }: Pick<NotebookKeys, 'path'>): number =>
  subentryPathToDepth(entry[path])

/** Its place as people read it, such as "2.1", where the notebook shows them. The days of a diary are called by their dates. */
export const numberOf = (
  entry: ListEntry,
  { elements, keys }: { elements: NotebookElements; keys: NotebookKeys },
): string =>
  elements.subentriesElement?.elementData?.showPath && !entry[keys.diaryDate]
    ? formatSubentryPath(entry[keys.path])
    : ''

/** The uuid of the page that an entry lies on: its own, where it is one. */
export const pageUuidOf = (entry: ListEntry, { parents }: Pick<NotebookKeys, 'parents'>): string =>
  entry[parents]?.[0] ?? entry.uuid

/** From the page down to the direct parent. Those that are not there are left out. */
export const ancestorsOf = (
  entry: ListEntry,
  { parents }: Pick<NotebookKeys, 'parents'>,
  byUuid: { get(uuid: string): ListEntry | undefined },
): ListEntry[] => (entry[parents] ?? []).flatMap(uuid => byUuid.get(uuid) ?? [])

/** Those of the given entries that have none of the others above them. */
export function findTopmost(entries: readonly ListEntry[], { parents }: Pick<NotebookKeys, 'parents'>): ListEntry[] {
  const uuids = new Set(entries.map(({ uuid }) => uuid))
  return entries.filter(entry => !entry[parents]?.some(uuid => uuids.has(uuid)))
}

/**
 * The order of the outline: each page, followed by its blocks as they are read. Of pages, only those without a path are
 * told apart by their places: a path says the same.
 */
export const compareInOutline = (keys: NotebookKeys) => {
  const byPlace = compareRoots(keys)
  return (entry: ListEntry, other: ListEntry): number => {
    const path = entry[keys.path]
    const otherPath = other[keys.path]
    if (path && otherPath && path !== otherPath) return path < otherPath ? -1 : 1
    return path && otherPath ? 0 : byPlace(entry, other)
  }
}
