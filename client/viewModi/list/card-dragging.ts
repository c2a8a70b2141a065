/** Cards are dragged to another place in their group, and onto the lists of the sidebar. */
import { type Observable, peek, type Scope } from '#client/core'
import type { ListViewContext } from '#client/lists'
import { rowDrags } from '#client/ui'
import { type ColumnRow, explainSorting, isInManualOrder, listTargets } from '#client/viewModi/framework'
import type { ListSettings } from './list-settings'

interface CardDraggingInputs {
  context: ListViewContext
  settings$: Observable<ListSettings>
}

/** In pixels. */
const copyWidth = 320
const entryOf = (row: ColumnRow | undefined) => (row?.type === 'entry' ? row.entry : undefined)
/** Below the line that adds entries the first group begins. */
const groupOf = (row: ColumnRow | undefined) =>
  row?.type === 'entry' ? row.groupId : row?.type === 'title' ? row.group.id : undefined

export function cardDragging(scope: Scope, { context: { rights, listElements$ }, settings$ }: CardDraggingInputs) {
  const store = scope.service('TavrikStore')
  const findList = listTargets(scope)
  return rowDrags<ColumnRow>({
    canDrag: row => row.type === 'entry' && peek(rights.canEdit$),
    accepts(row, { above, below }) {
      if (!isInManualOrder(peek(settings$).orderBy) || above === undefined) return false
      return groupOf(above.type === 'extra' ? below : above) === groupOf(row)
    },
    onRefused() {
      const { orderBy } = peek(settings$)
      if (!isInManualOrder(orderBy)) explainSorting(scope, orderBy, peek(listElements$))
    },
    /** A narrow copy, with its title at the pointer: at a list in the sidebar the rest would lie out of sight. */
    onStart(_row, { start }, copy) {
      if (!copy) return
      const { left, width } = copy.element.getBoundingClientRect()
      const narrow = Math.min(width, copyWidth)
      const shift = Math.max(0, start.x - left - narrow / 2)
      Object.assign(copy.element.style, { width: `${narrow}px`, marginInlineStart: `${shift}px` })
    },
    findTarget(row, point) {
      const entry = entryOf(row)
      return entry && findList(entry, point)
    },
    async onDrop({ row, above, isAtOldPlace }) {
      const entry = entryOf(row)
      if (isAtOldPlace || !entry) return
      const { listId, uuid } = entry
      await store.dispatch(store.entry({ listId, uuid }).reorder({ beforeAnchorUuid: entryOf(above)?.uuid ?? null }))
    },
  })
}
