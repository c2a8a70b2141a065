/**
 * Rearranges one tree by mouse, finger or keys. A line between the rows shows where the row will go, and by its start
 * how deep.
 * The rows stay where they are until the drop, so nothing shifts under the pointer.
 */
import './tree-dragging.css'
import { type Observable, type Point, peek, type Scope, type Stop, text } from '#client/core'
import { type Drag, type DragHandlers, dragging, followWithCopy, scrollAtEdges } from '#client/ui'
import {
  countAt,
  type DropSlot,
  type DropTarget,
  findDropTargetAt,
  findSlots,
  isSameTarget,
  parentOf,
  placeOf,
  slotOf,
  stepFrom,
} from './drop-target'
import { makeMoving } from './moving'
import { isCollapsible, liesIn, type NavigationTree, shownNodes, type TreeNode } from './nodes'
import { findRow, keyOfRow, rowSelector } from './row-elements'

const marks = {
  firstIndex: 'tavrik-navigation-tree-drag-and-drop--drop-target-is-first-index',
  beforeAnchor: 'tavrik-navigation-tree-drag-and-drop-row--before-anchor',
  parent: 'tavrik-navigation-tree-drag-and-drop-row--new-parent',
}
/** In milliseconds. */
const [landing, returning] = [120, 240]

export function dragRows(scope: Scope, area: HTMLElement, tree$: Observable<NavigationTree>): Stop {
  const collapse = scope.service('NavigationCollapseService')
  const { isAllowed, move } = makeMoving(scope, tree$)

  function start(drag: Drag): DragHandlers | undefined {
    const key = keyOfRow(drag.element)
    const lifted = peek(tree$).byKey.get(key)
    if (!lifted) return undefined
    const copy =
      drag.by === 'keys' ? undefined : followWithCopy(drag, { class: 'tavrik-navigation-tree-drag-and-drop-mirror' })
    const direction = getComputedStyle(area).direction === 'rtl' ? -1 : 1
    scrollAtEdges(drag, { direction: 'y' })
    drag.element.dataset.dragSlot = copy ? 'empty' : 'lifted'
    drag.scope.own(() => delete drag.element.dataset.dragSlot)
    if (isCollapsible(lifted) && collapse.isWorkspaceOpen(lifted)) {
      collapse.collapseWorkspace(lifted)
      drag.scope.own(() => collapse.openWorkspace(lifted))
    }

    let target: DropTarget | null = null
    let marking: Scope | undefined

    /** Others may change the tree while it is held, and take away what is held. */
    function withPresent(action: (tree: NavigationTree, dragged: TreeNode, rows: TreeNode[]) => void): undefined {
      const tree = peek(tree$)
      const dragged = tree.byKey.get(key)
      if (!dragged) return void drag.cancel()
      const rows = shownNodes(tree.top, collapse.isWorkspaceOpen).filter(row => !liesIn(row, dragged))
      action(tree, dragged, rows)
    }

    function aim(tree: NavigationTree, dragged: TreeNode, rows: readonly TreeNode[], slot: DropSlot | null): void {
      if (slot && target ? isSameTarget(slot, target) : slot === target) return
      target = slot && { parentWorkspaceId: slot.parentWorkspaceId, beforeAnchorId: slot.beforeAnchorId }
      marking?.end()
      if (!slot) return
      marking = drag.scope.child('marks')
      const above = findRow(area, rows[slot.after])
      const parent = parentOf(tree, slot)
      area.style.setProperty('--ui-drop-level', String(slot.depth))
      mark(marking, above ?? area, above ? marks.beforeAnchor : marks.firstIndex)
      if (parent !== dragged.parent) mark(marking, findRow(area, parent), marks.parent)
      if (drag.by === 'keys') (above ?? area.firstElementChild)?.scrollIntoView({ block: 'nearest' })
      drag.tell(
        text('UI.DRAG.PLACE_IN', {
          name: parent?.resource.name ?? text('NAVIGATION.WORKSPACES'),
          ...countAt(tree, dragged, slot),
        }),
      )
    }

    function findRowAt(tree: NavigationTree, { x, y }: Point) {
      const element = document.elementFromPoint(x, y)?.closest(rowSelector)
      const { top = y, height = 1 } = element?.getBoundingClientRect() ?? {}
      return { row: element ? tree.byKey.get(keyOfRow(element)) : undefined, height: (y - top) / height }
    }

    return {
      onMove: point =>
        withPresent((tree, dragged, rows) => {
          const sideways = (point.x - drag.start.x) * direction
          const found = findDropTargetAt(tree, rows, dragged, { ...findRowAt(tree, point), sideways })
          aim(tree, dragged, rows, found && isAllowed(dragged, found) ? slotOf(tree, rows, dragged, found) : null)
        }),
      onStep: step =>
        withPresent((tree, dragged, rows) => {
          const home = placeOf(tree, dragged)
          const slots = findSlots(tree, rows, dragged).filter(
            slot => isSameTarget(slot, home) || isAllowed(dragged, slot),
          )
          aim(tree, dragged, rows, stepFrom(slotOf(tree, rows, dragged, target ?? home), slots, step))
        }),
      onDrop() {
        marking?.end()
        const dragged = peek(tree$).byKey.get(key)
        return dragged && target && move(dragged, target)
      },
      onCancel: () => marking?.end(),
      settle: isDropped => copy?.glideTo(findRow(area, lifted), isDropped && target ? landing : returning),
    }
  }

  return dragging(scope, {
    draggable: pressed => (pressed.closest('button') ? null : pressed.closest<HTMLElement>(rowSelector)),
    start,
  })(area)
}

function mark(scope: Scope, element: Element | null, className: string): void {
  element?.classList.add(className)
  scope.own(() => element?.classList.remove(className))
}
