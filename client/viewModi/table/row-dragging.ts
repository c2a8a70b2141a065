/**
 * Entries are dragged to another place, into another group, or in a tree to another depth. One drop is one change,
 * which one undo takes back.
 */
import { ControlService } from '#client/controls'
import { peek, type Scope } from '#client/core'
import { type RowDragOptions, type RowDrop, type RowDropPlace, rowDrags } from '#client/ui'
import { explainSorting, isInManualOrder, SubentriesDragAndDrop } from '#client/viewModi/framework'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { hasFormula } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { pathTo, type TableViewGroup } from './groups'
import type { TableViewRow } from './rows'
import type { TableController } from './table-controller'

const entryOf = (row: TableViewRow | undefined): ListEntry | undefined =>
  row?.type === 'entryRow' ? row.entry : undefined

/** The entry behind which a dropped one comes: the one above it, or who stands before the first of the group. */
function findAnchor(
  entries: readonly ListEntry[],
  { row, above, below }: Pick<RowDrop<TableViewRow, unknown>, 'row' | 'above' | 'below'>,
): ListEntry | undefined {
  const dragged = entryOf(row)
  const first = entryOf(below)
  if (entryOf(above) || !first) return entryOf(above)
  const others = entries.filter(({ uuid }) => uuid !== dragged?.uuid)
  return others[others.findIndex(({ uuid }) => uuid === first.uuid) - 1]
}

/** What makes an entry one of this group. The table's filter has no part in it. */
function valuesOfGroup(
  groupKey: string,
  groups: readonly TableViewGroup[],
  elements: readonly ListElement[],
): NewEntry {
  const values = pathTo(groupKey, groups).flatMap(({ groupElementId, groupElementValue }) => {
    const element = elements.find(({ id }) => id === groupElementId)
    return element ? [[ControlService.getPrimaryKey(element), groupElementValue]] : []
  })
  return Object.fromEntries(values) as NewEntry
}

export function rowDragging(scope: Scope, table: TableController): ReturnType<typeof rowDrags<TableViewRow>> {
  const store = scope.service('TavrikStore')
  const { settings$, groups$, groupByElements$, listElements$, rights, subentries } = table
  const isSorted = () => !isInManualOrder(peek(settings$).orderBy)
  const explain = () => explainSorting(scope, peek(settings$).orderBy, peek(listElements$))
  const canChangeGroup = () =>
    peek(groupByElements$).every(element => typeNameOf(element) !== 'Formula' && !hasFormula(element))
  const isOtherGroup = (row: TableViewRow, above: TableViewRow | undefined) => row.groupKey !== above?.groupKey

  function accepts(row: TableViewRow, { above }: RowDropPlace<TableViewRow>): boolean {
    const isGrouped = peek(groupByElements$).length > 0
    const isBelowTitle = above?.type === 'groupHeaderRow' && !above.groupIsCollapsed && !above.group.subGroups
    const isBelowHeader = above?.type === 'headerRow' && !isGrouped
    if (above?.type !== 'entryRow' && !isBelowTitle && !isBelowHeader) return false
    if (isGrouped && isOtherGroup(row, above)) return canChangeGroup()
    return !isSorted() || table.isInTree()
  }
  const groupValues = (row: TableViewRow, above: TableViewRow | undefined): NewEntry => {
    // Below its parent an entry stood in that one's group, whatever its own values say.
    const wasBelowParent = table.isInTree() && subentries.doesEntryHaveParents(entryOf(row) as ListEntry)
    if (!above || !peek(groupByElements$).length || !(isOtherGroup(row, above) || wasBelowParent)) return {}
    return valuesOfGroup(above.groupKey, peek(groups$), peek(table.listElements$))
  }

  const tree = SubentriesDragAndDrop<TableViewRow>(scope, {
    subentriesLogic: subentries,
    getEntry: entryOf,
    getValues: ({ row, above }, depth) => (depth === 0 ? groupValues(row, above) : {}),
  })
  const list: RowDragOptions<TableViewRow, undefined> = {
    canDrag: row => row.type === 'entryRow' && peek(rights.canEdit$),
    accepts,
    async onDrop(drop) {
      const entry = entryOf(drop.row)
      if (drop.isAtOldPlace || !entry) return
      const accessor = store.entry({ listId: entry.listId, uuid: entry.uuid })
      const values = groupValues(drop.row, drop.above)
      const beforeAnchorUuid = findAnchor(peek(table.entries.entries$), drop)?.uuid ?? null
      await store.dispatchTogether([
        ...(Object.keys(values).length ? [accessor.update(values)] : []),
        ...(isSorted() ? [] : [accessor.reorder({ beforeAnchorUuid })]),
      ])
    },
  }
  const options = () => (table.isInTree() ? tree : list)
  return rowDrags<TableViewRow>({
    sidewaysStep: tree.sidewaysStep,
    canDrag: (row, from) => options().canDrag(row, from),
    // Beside the columns lies something else, such as the days of a timeline.
    isGrip: pressed => !pressed.matches('.tavrik-table-view-body-row'),
    accepts: (row, place, to) => accepts(row, place) && options().accepts?.(row, place, to) !== false,
    onStart: (...start) => options().onStart?.(...start),
    onMove: (...move) => options().onMove?.(...move),
    onDrop(drop) {
      // It has its new parent, and stands there where the order puts it.
      if (table.isInTree() && isSorted() && !drop.isAtOldPlace) explain()
      return options().onDrop(drop)
    },
    onRefused: () => isSorted() && !table.isInTree() && explain(),
    onEnd: () => options().onEnd?.(),
  })
}
