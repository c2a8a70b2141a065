/** The rows of a table's body, worked out from its groups. Pure: row keys stay the same for the same entries and groups. */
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
export type TableViewRow = EntryRow | GroupHeaderRow | AddEntryRow | (RowBase & { type: 'headerRow' | 'footerRow' | 'spacerRow' })

const spacerHeight = 15
export const makeSpacerRow = (key: string, groupKey = rootGroupKey, groupParentKeys: readonly string[] = []): TableViewRow => ({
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

export interface BodyRows {
  groups: readonly TableViewGroup[]
  listElements: readonly ListElement[]
  collapsedGroupKeys: ReadonlySet<string>
  heights: { groupHeader: number; entry: number; default: number }
  /** Null: all entries stand side by side. */
  hierarchy: Hierarchy | null
  offerInlineCreationOfEntries: boolean
}

export function buildBodyRows({ groups, listElements, collapsedGroupKeys, heights, hierarchy, offerInlineCreationOfEntries }: BodyRows): TableViewRow[] {
  // Counts on in what is folded, so that an entry keeps its number.
  let count = 0

  const entryRows = (entries: readonly ListEntry[], place: Omit<RowBase, 'key' | 'height'>): EntryRow[] => {
    const rows: EntryRow[] = []
    const add = (entry: ListEntry, isShown: boolean) => {
      const entryRowIndex = count++
      if (isShown) rows.push({ key: entry.uuid, type: 'entryRow', height: heights.entry, ...place, entry, entryRowIndex })
      for (const child of hierarchy?.sortedEntriesByDirectParent.get(entry.uuid) ?? []) add(child, !hierarchy?.isBelowCollapsed(child))
    }
    for (const entry of entries) add(entry, true)
    return rows
  }

  const leafRows = (group: TableViewGroup, place: Omit<RowBase, 'key' | 'height'>): TableViewRow[] => {
    const rows: (EntryRow | AddEntryRow)[] = entryRows(group.topLevelEntries ?? [], place)
    if (offerInlineCreationOfEntries) rows.push({ key: `${group.key}--add-entry-row`, type: 'addEntryRow', height: heights.default, ...place })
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
      ? group.subGroups.flatMap(subGroup => [...groupRows(subGroup, belowKeys), makeSpacerRow(`${subGroup.key}-spacer-bottom`, group.key, groupParentKeys)])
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
