/**
 * Dragging in a tree of entries: up and down chooses the place among the rows, sideways the depth. Gives `rowDrags`
 * what it needs.
 *
 *     const drags = rowDrags(SubentriesDragAndDrop(scope, { subentriesLogic, getEntry: row => row.entry }))
 *
 * A drop is one change: right behind the entry above, at the chosen depth.
 */
import './subentries.css'
import { component, mount, type Scope } from '#client/core'
import type { RowDragOptions, RowDrop } from '#client/ui'
import type { ListEntry, NewEntry } from '#contract/entries'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import type { SubentriesLogic } from './subentries-logic'

export interface SubentriesDragAndDropConfig<T> {
  subentriesLogic: SubentriesLogic
  /** Nothing for a row that shows no entry: it can't be lifted. */
  getEntry(row: T): ListEntry | undefined
  /** What else a drop at this depth changes, such as the group of the entry. */
  getValues?(drop: Pick<RowDrop<T, unknown>, 'row' | 'above'>, depth: number): NewEntry
}

export function SubentriesDragAndDrop<T extends object, Of = undefined>(
  scope: Scope,
  { subentriesLogic: logic, getEntry, getValues }: SubentriesDragAndDropConfig<T>,
): RowDragOptions<T, Of> {
  const { dispatch, entry: entryAccessor, dispatchTogether } = scope.service('TavrikStore')
  const { dragStart, dragMoveAlong, dragMoveBetween, dragEnd } = logic.dragAndDropHooks
  const entryOf = (row: T | undefined) => (row === undefined ? undefined : getEntry(row))
  let container: Of | undefined

  async function move({ row, above, below, isAtOldPlace }: RowDrop<T, Of>): Promise<void> {
    const element = logic.getSubentriesElement()
    const dragged = getEntry(row)
    const visualDepth = logic.getTargetDepth()
    if (!element || !dragged || visualDepth === null) return
    const targetDepth = logic.visualDepthToActualDepth(visualDepth)
    if (isAtOldPlace && targetDepth === logic.getDepthForListEntry({ listEntry: dragged })) return
    const parent = logic.getParentEntry()
    const previous = entryOf(above) ?? parent
    const neighbour = parent ?? previous ?? entryOf(below)
    const { listId, uuid } = dragged
    const accessor = entryAccessor({ listId, uuid })
    const moving = accessor.updatePath({
      elementAllId: element.uuid,
      beforeAnchorAllId: previous?.uuid ?? null,
      targetDepth,
      connected: neighbour ? neighbour[subentryKeysOf(element).connected] : true,
    })
    const values = getValues?.({ row, above }, targetDepth) ?? {}
    if (!Object.keys(values).length) return void (await dispatch(moving))
    await dispatchTogether([accessor.update(values), moving])
  }

  return {
    sidewaysStep: logic.getInsetPerLevel(),
    canDrag: row => logic.isDragAndDropEnabled() && getEntry(row) !== undefined,
    accepts(row, { above }) {
      const parent = logic.isParentEntryTheFirstRenderedEntry() ? logic.getParentEntry() : null
      return !parent || above !== undefined || getEntry(row)?.uuid === parent.uuid
    },
    onStart(row, drag, copy) {
      dragStart({ draggedEntry: getEntry(row) as ListEntry, x: drag.start.x })
      if (!copy) return
      drag.scope.createEffect(() => {
        const dragged = logic.getDraggedEntry()
        if (dragged) copy.element.style.setProperty('--tavrik-inset', logic.getInsetForEntry({ listEntry: dragged }))
      })
      const marks = copy.element.appendChild(document.createElement('span'))
      mount(drag.scope, marks, <DepthMarks logic={logic} />)
    },
    onMove(_row, { above, below }, { x }, to) {
      dragMoveAlong(x)
      dragMoveBetween({
        previousEntry: entryOf(above),
        nextEntry: entryOf(below),
        movedToAnotherContainer: container !== undefined && container !== to,
      })
      container = to
    },
    onDrop: move,
    onEnd() {
      container = undefined
      dragEnd()
    },
  }
}

/** One mark a level: those that it may take, and the one that it would. */
const DepthMarks = component<{ logic: SubentriesLogic }>('tavrikSubentriesDepthMarks', ({ logic$ }) => {
  return () => {
    const logic = logic$.getValue()
    const least = logic.getMinTargetDepth()
    const chosen = logic.getTargetDepth()
    const greatest = logic.getMaxTargetDepth()
    if (least === null || greatest === null) return null
    return (
      <span class="tavrik-subentries-depths" aria-hidden="true">
        {Array.from({ length: greatest + 1 }, (_, depth) => (
          <span key={depth} data-is={depth === chosen ? 'chosen' : depth < least ? 'refused' : undefined} />
        ))}
      </span>
    )
  }
})
