/**
 * The rows of a table's body, worked out from its groups. Pure: row keys stay the same for the same entries and groups.
 */
import { type RowSource, rowsOf } from '#client/ui'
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
  firstOfGroup?: true
  lastOfGroup?: true
}
export interface GroupHeaderRow extends RowBase {
  type: 'groupHeaderRow'
  group: TableViewGroup
  groupTitle: string
  groupIsCollapsed: boolean
  groupElement: ListElement | undefined
}
export interface AddEntryRow extends RowBase {
  type: 'addEntryRow'
  firstOfGroup?: true
  lastOfGroup?: true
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
  /** By their place; null while all are as high as any other. */
  heights: readonly number[] | null
}
export interface TableFrame {
  header: TableViewRow
  footer: TableViewRow
}

const inRoot = { groupKey: rootGroupKey, groupIsRoot: true, groupParentKeys: [] } as const
export const makeFrameRow = (type: 'headerRow' | 'footerRow', height: number): TableViewRow => ({
  key: type,
  type,
  height,
  ...inRoot,
})

/**
 * The rows of a table without groups. Each is made when it comes into sight: a list can hold 100,000 entries, and all
 * of its
 * rows would be made anew at every change. `known` keeps those of entries that did not change.
 */
export function makeFlatRows(
  entries: readonly ListEntry[],
  { header, footer }: TableFrame,
  height: number,
  known: WeakMap<ListEntry, EntryRow>,
): TableRows {
  const add: TableViewRow = {
    key: `${rootGroupKey}--add-entry-row`,
    type: 'addEntryRow',
    height,
    ...inRoot,
    lastOfGroup: true,
    ...(entries.length === 0 && { firstOfGroup: true }),
  }
  const rowOf = (entry: ListEntry, entryRowIndex: number): EntryRow => {
    const present = known.get(entry)
    if (present?.entryRowIndex === entryRowIndex) return present
    const row: EntryRow = {
      key: entry.uuid,
      type: 'entryRow',
      height,
      ...inRoot,
      entry,
      entryRowIndex,
      ...(entryRowIndex === 0 && { firstOfGroup: true }),
    }
    known.set(entry, row)
    return row
  }
  const edges: readonly TableViewRow[] = [add, footer]
  return {
    length: entries.length + 3,
    heights: null,
    at(index) {
      const entry = entries[index - 1]
      return index === 0 ? header : entry ? rowOf(entry, index - 1) : edges[index - 1 - entries.length]
    },
    keyOf: ({ key }) => key,
    placeOf(key) {
      const place = entries.findIndex(({ uuid }) => uuid === key)
      if (place >= 0) return place + 1
      if (key === header.key) return 0
      const edge = edges.findIndex(row => row.key === key)
      return edge < 0 ? -1 : edge + 1 + entries.length
    },
  }
}

export function frameRows(bodyRows: readonly TableViewRow[], { header, footer }: TableFrame): TableRows {
  const rows = [header, ...bodyRows, footer]
  return { ...rowsOf(rows, 'key'), heights: rows.map(({ height }) => height) }
}

export interface BodyRows {
  groups: readonly TableViewGroup[]
  listElements: readonly ListElement[]
  collapsedGroupKeys: ReadonlySet<string>
  heights: { groupHeader: number; entry: number; default: number }
  /** Null: all entries stand side by side. */
  hierarchy: Hierarchy | null
  offerInlineCreationOfEntries: boolean
}

export function buildBodyRows({
  groups,
  listElements,
  collapsedGroupKeys,
  heights,
  hierarchy,
  offerInlineCreationOfEntries,
}: BodyRows): TableViewRow[] {
  // Counts on in what is folded, so that an entry keeps its number.
  let count = 0

  const entryRows = (entries: readonly ListEntry[], place: Omit<RowBase, 'key' | 'height'>): EntryRow[] => {
    const rows: EntryRow[] = []
    const add = (entry: ListEntry, isShown: boolean) => {
      const entryRowIndex = count++
      if (isShown)
        rows.push({ key: entry.uuid, type: 'entryRow', height: heights.entry, ...place, entry, entryRowIndex })
      for (const child of hierarchy?.sortedEntriesByDirectParent.get(entry.uuid) ?? [])
        add(child, !hierarchy?.isBelowCollapsed(child))
    }
    for (const entry of entries) add(entry, true)
    return rows
  }

  const leafRows = (group: TableViewGroup, place: Omit<RowBase, 'key' | 'height'>): TableViewRow[] => {
    const rows: (EntryRow | AddEntryRow)[] = entryRows(group.topLevelEntries ?? [], place)
    if (offerInlineCreationOfEntries)
      rows.push({ key: `${group.key}--add-entry-row`, type: 'addEntryRow', height: heights.default, ...place })
    const [first, last] = [rows[0], rows.at(-1)]
    if (first) first.firstOfGroup = true
    if (last) last.lastOfGroup = true
    return rows
  }

  const groupRows = (group: TableViewGroup, groupParentKeys: readonly string[]): TableViewRow[] => {
    const place = { groupKey: group.key, groupIsRoot: group.isRoot, groupParentKeys }
    const isHidden = groupParentKeys.some(key => collapsedGroupKeys.has(key))
    const groupIsCollapsed = collapsedGroupKeys.has(group.key)
    const belowKeys = [...groupParentKeys, group.key]
    const content = group.subGroups
      ? group.subGroups.flatMap(subGroup => [
          ...groupRows(subGroup, belowKeys),
          makeSpacerRow(`${subGroup.key}-spacer-bottom`, group.key, groupParentKeys),
        ])
      : leafRows(group, place)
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

  const isGrouped = !groups[0]?.isRoot
  const rows: TableViewRow[] = []
  for (const group of groups) {
    if (isGrouped) rows.push(makeSpacerRow(`${group.key}-spacer-top`))
    // Not spread into the call: a list can hold more entries than a call takes arguments.
    for (const row of groupRows(group, [])) rows.push(row)
  }
  if (isGrouped) rows.push(makeSpacerRow(`${rootGroupKey}-spacer-bottom`))
  return rows
}

const indent = { perLevel: 15, ofGroup: 10 }
/** How far a row stands in from the edge, by the groups around it. */
export const indentOf = ({ groupIsRoot, groupParentKeys }: Pick<RowBase, 'groupIsRoot' | 'groupParentKeys'>): number =>
  groupIsRoot ? 0 : groupParentKeys.length * indent.perLevel + indent.ofGroup
