/**
 * The rows of a table's body, worked out from its groups. Pure: row keys stay the same for the same entries and groups.
 */
import { type FewSizes, type HeldRow, type RowSource, withHeldRow } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { rootGroupKey, type TableViewGroup } from './groups'

interface RowBase {
  /** Unique among all rows. */
  key: string
  height: number
  groupKey: string
  groupIsRoot: boolean
  /** The groups above that one, from the outermost. */
  groupParentKeys: readonly string[]
}
export interface EntryRow extends RowBase {
  type: 'entryRow'
  entry: ListEntry
  /** Counts through the whole table, whatever is folded. */
  entryRowIndex: number
}
export interface GroupHeaderRow extends RowBase {
  type: 'groupHeaderRow'
  group: TableViewGroup
  groupTitle: string
  groupIsCollapsed: boolean
  groupElement: ListElement | undefined
}
interface AddEntryRow extends RowBase {
  type: 'addEntryRow'
}
export type TableViewRow =
  EntryRow | GroupHeaderRow | AddEntryRow | (RowBase & { type: 'headerRow' | 'footerRow' | 'spacerRow' })

const spacerHeight = 15
export const makeSpacerRow = (
  key: string,
  groupKey = rootGroupKey,
  groupParentKeys: readonly string[] = [],
): TableViewRow => ({
  key,
  type: 'spacerRow',
  height: spacerHeight,
  groupKey,
  groupIsRoot: groupKey === rootGroupKey,
  groupParentKeys,
})

export interface Hierarchy {
  /** By the uuid of their parent, in the table's order. */
  sortedEntriesByDirectParent: ReadonlyMap<string, readonly ListEntry[]>
  isBelowCollapsed(entry: ListEntry): boolean
}

/** All rows of a table, the header first and the footer last. */
export interface TableRows extends RowSource<TableViewRow> {
  /** Of the few rows that are no entries. */
  heights: FewSizes
  /** In the order of their rows, without making one for each of them. */
  listEntries(): readonly ListEntry[]
  eachEntry(tell: (entry: ListEntry, index: number) => void): void
}

const inRoot = { groupKey: rootGroupKey, groupIsRoot: true, groupParentKeys: [] } as const
export const makeFrameRow = (type: 'headerRow' | 'footerRow', height: number): TableViewRow => ({
  key: type,
  type,
  height,
  ...inRoot,
})

export interface BodyRows {
  groups: readonly TableViewGroup[]
  listElements: readonly ListElement[]
  collapsedGroupKeys: ReadonlySet<string>
  heights: { header: number; groupHeader: number; entry: number; default: number }
  /** Null: all entries stand side by side. */
  hierarchy: Hierarchy | null
  offerInlineCreationOfEntries: boolean
}

/** Entries below each other. Their rows are made when they come into sight. */
interface EntrySegment {
  entries: readonly ListEntry[]
  place: Omit<RowBase, 'key' | 'height'>
  /** The number of the first; of all of them where hidden ones lie between. */
  numbers: number | readonly number[]
}
type Segment = EntrySegment | TableViewRow
const lengthOf = (segment: Segment) => ('entries' in segment ? segment.entries.length : 1)

/** An entry keeps its row for as long as nothing in it changes. */
const knownRows = new WeakMap<ListEntry, EntryRow>()

function entryRowAt({ entries, place, numbers }: EntrySegment, index: number, height: number): EntryRow {
  const entry = entries[index] as ListEntry
  const entryRowIndex = typeof numbers === 'number' ? numbers + index : (numbers[index] as number)
  const known = knownRows.get(entry)
  const isSame = known?.entryRowIndex === entryRowIndex && known.groupKey === place.groupKey && known.height === height
  if (known && isSame) return known
  const row: EntryRow = { key: entry.uuid, type: 'entryRow', height, ...place, entry, entryRowIndex }
  knownRows.set(entry, row)
  return row
}

/**
 * The rows of a table. A list can hold 100,000 entries, so a change costs as much as there are groups, not as there are
 * entries.
 */
export function buildTableRows(given: BodyRows): TableRows {
  const { heights } = given
  const segments: readonly Segment[] = [
    makeFrameRow('headerRow', heights.header),
    ...buildBody(given).filter(segment => lengthOf(segment) > 0),
    makeFrameRow('footerRow', heights.header),
  ]
  const starts = [0]
  for (const segment of segments) starts.push((starts.at(-1) as number) + lengthOf(segment))
  const length = starts.at(-1) as number

  const few = segments.flatMap((segment, place) =>
    'entries' in segment ? [] : [{ index: starts[place] as number, size: segment.height }],
  )
  const segmentAt = (index: number) => {
    let [low, high] = [0, segments.length - 1]
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if ((starts[middle] as number) <= index) low = middle
      else high = middle - 1
    }
    return low
  }
  return {
    length,
    heights: { indexes: few.map(({ index }) => index), sizes: few.map(({ size }) => size) },
    at(index) {
      if (index < 0 || index >= length) return undefined
      const place = segmentAt(index)
      const segment = segments[place] as Segment
      return 'entries' in segment ? entryRowAt(segment, index - (starts[place] as number), heights.entry) : segment
    },
    keyOf: ({ key }) => key,
    listEntries() {
      const parts = segments.flatMap(segment => ('entries' in segment ? [segment.entries] : []))
      // A table without groups has them already, and there can be 100,000.
      return parts.length === 1 ? (parts[0] as readonly ListEntry[]) : parts.flat()
    },
    eachEntry(tell) {
      for (const [place, segment] of segments.entries()) {
        if (!('entries' in segment)) continue
        const start = starts[place] as number
        for (let index = 0; index < segment.entries.length; index++)
          tell(segment.entries[index] as ListEntry, start + index)
      }
    },
    placeOf(key) {
      for (const [place, segment] of segments.entries()) {
        const found =
          'entries' in segment ? segment.entries.findIndex(({ uuid }) => uuid === key) : segment.key === key ? 0 : -1
        if (found >= 0) return (starts[place] as number) + found
      }
      return -1
    },
  }
}

/** Of the row in which entries of this group are typed. */
export const addRowKeyOf = (groupKey: string): string => `${groupKey}--add-entry-row`

function buildBody(given: BodyRows): Segment[] {
  const { groups, listElements, collapsedGroupKeys, heights, hierarchy, offerInlineCreationOfEntries } = given
  // Counts on in what is folded, so that an entry keeps its number.
  let count = 0

  function entriesBelow(entries: readonly ListEntry[], place: EntrySegment['place']): EntrySegment {
    if (!hierarchy) {
      count += entries.length
      return { entries, place, numbers: count - entries.length }
    }
    const shown: ListEntry[] = []
    const numbers: number[] = []
    const add = (entry: ListEntry, isShown: boolean) => {
      const number = count++
      if (isShown) {
        shown.push(entry)
        numbers.push(number)
      }
      for (const child of hierarchy.sortedEntriesByDirectParent.get(entry.uuid) ?? [])
        add(child, !hierarchy.isBelowCollapsed(child))
    }
    for (const entry of entries) add(entry, true)
    return { entries: shown, place, numbers }
  }

  function leaf(group: TableViewGroup, place: EntrySegment['place']): Segment[] {
    const entries = entriesBelow(group.topLevelEntries ?? [], place)
    if (!offerInlineCreationOfEntries) return [entries]
    return [entries, { key: addRowKeyOf(group.key), type: 'addEntryRow', height: heights.default, ...place }]
  }

  function segmentsOf(group: TableViewGroup, groupParentKeys: readonly string[]): Segment[] {
    const place = { groupKey: group.key, groupIsRoot: group.isRoot, groupParentKeys }
    const isHidden = groupParentKeys.some(key => collapsedGroupKeys.has(key))
    const groupIsCollapsed = collapsedGroupKeys.has(group.key)
    const belowKeys = [...groupParentKeys, group.key]
    const content = group.subGroups
      ? group.subGroups.flatMap(subGroup => [
          ...segmentsOf(subGroup, belowKeys),
          makeSpacerRow(`${subGroup.key}-spacer-bottom`, group.key, groupParentKeys),
        ])
      : leaf(group, place)
    if (group.isRoot) return content
    if (isHidden) return []
    const header: GroupHeaderRow = {
      key: group.key,
      type: 'groupHeaderRow',
      height: heights.groupHeader,
      ...place,
      group,
      groupTitle: group.title ?? '',
      groupIsCollapsed,
      groupElement: listElements.find(({ id }) => id === group.groupElementId),
    }
    return groupIsCollapsed ? [header] : [header, ...content]
  }

  if (groups[0]?.isRoot) return segmentsOf(groups[0], [])
  return [
    ...groups.flatMap(group => [makeSpacerRow(`${group.key}-spacer-top`), ...segmentsOf(group, [])]),
    makeSpacerRow(`${rootGroupKey}-spacer-bottom`),
  ]
}

/** The same rows while an entry is dragged over another place. */
export function withHeldEntry(rows: TableRows, held: HeldRow<TableViewRow>): TableRows {
  const from = rows.placeOf(rows.keyOf(held.row))
  const { indexes, sizes } = rows.heights
  const shifted = indexes.map(index => {
    const amongOthers = index - Number(from >= 0 && index > from)
    return amongOthers + Number(held.to >= 0 && amongOthers >= held.to)
  })
  return {
    ...withHeldRow(rows, held),
    eachEntry: rows.eachEntry,
    listEntries: rows.listEntries,
    heights: { indexes: shifted, sizes },
  }
}

const indent = { perLevel: 15, ofGroup: 10 }
/** How far a row stands in from the edge, by the groups around it. */
export const indentOf = ({ groupIsRoot, groupParentKeys }: Pick<RowBase, 'groupIsRoot' | 'groupParentKeys'>): number =>
  groupIsRoot ? 0 : groupParentKeys.length * indent.perLevel + indent.ofGroup
