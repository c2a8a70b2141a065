/** Cards of a column are dragged to another place in their group, and onto the lists of the sidebar. */
import type { Scope } from '#client/core'
import { type RowDrags, rowDrags } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ColumnRow } from '../column/column-rows'
import { listTargets } from './list-targets'

interface CardDragsHost {
  canDrag(entry: ListEntry): boolean
  /** False where something else than people decides on the order. */
  canReorder(entry: ListEntry): boolean
  /** It was let go at another place although nobody can reorder: tell why. */
  explain?(): void
}

/** In pixels: of the copy, and from its start to the pointer. */
const copy = { width: 320, grip: 48 }
const entryOf = (row: ColumnRow | undefined) => (row?.type === 'entry' ? row.entry : undefined)
/** Below what stands before all cards the first group begins. */
const groupOf = (row: ColumnRow) =>
  row.type === 'entry' ? row.groupId : row.type === 'title' ? row.group.id : undefined

export function cardDrags(scope: Scope, host: CardDragsHost): RowDrags<ColumnRow, undefined> {
  const { canDrag, canReorder, explain } = host
  const store = scope.service('TavrikStore')
  const findList = listTargets(scope)
  return rowDrags<ColumnRow>({
    canDrag: row => row.type === 'entry' && canDrag(row.entry),
    accepts(row, { above, below }) {
      const neighbour = above?.type === 'extra' ? below : above
      // Below the room at the end there is none.
      return row.type === 'entry' && canReorder(row.entry) && !!neighbour && groupOf(neighbour) === groupOf(row)
    },
    onRefused(row) {
      if (row.type === 'entry' && !canReorder(row.entry)) explain?.()
    },
    /** A narrow copy, with its title at the pointer: at a list in the sidebar the rest would lie out of sight. */
    onStart(_row, { start }, shown) {
      if (!shown) return
      const { left, width } = shown.element.getBoundingClientRect()
      const shift = Math.max(0, start.x - left - copy.grip)
      Object.assign(shown.element.style, {
        width: `${Math.min(width, copy.width)}px`,
        marginInlineStart: `${shift}px`,
      })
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
