/** Dragging the cards of lists: inside a folder it sorts them, into another it asks and moves. */
import { peek, type Scope, type Stop } from '#client/core'
import { rightsOnList } from '#client/lists'
import { type DragSet, dragSet } from '#client/ui'
import type { List } from '#contract/lists'

export const dropzoneClass = 'tavrik-classic-home-screen__dropzone'

/** Each container stands for the id of its folder. */
export type ListDrags = DragSet<List, number>

/** Behind the anchor; without one, first. The store says what fails. */
export function reorder(scope: Scope, { id, workspaceId }: List, anchor: List | undefined): Promise<unknown> {
  const store = scope.service('TavrikStore')
  return Promise.allSettled([
    store.dispatch(
      store.workspace({ id: workspaceId }).reorderLists({ toSortId: id, beforeAnchorId: anchor?.id ?? -1 }),
    ),
  ])
}

export function makeListDrags(scope: Scope): ListDrags {
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const canReorderIn = (id: number) =>
    scope
      .service('UserAccessService')
      .hasPermissionsInResource({ workspaceId: id, permissions: ['reorderListsInWorkspace'] })
  const drags = dragSet<List, number>(scope, {
    isWhole: true,
    direction: 'grid',
    revertOnSpill: true,
    moves: (_, from) => canReorderIn(from),
    accepts: (list, to) => canReorderIn(to) && rightsOnList(scope, list).canLeave,
    onDrop({ item, before, from, to }) {
      const target = peek(allWorkspacesById$)[to]
      return from === to
        ? reorder(scope, item, before)
        : target && scope.service('ListActionsService').moveListToWorkspace(item, target, before?.id ?? -1)
    },
  })
  let release: Stop | undefined
  scope.own(
    drags.dragged$.onChange(dragged => {
      if (dragged) release ??= scope.own(keepHeights())
      else release = void release?.()
    }),
  )
  return drags
}

/**
 * No folder shrinks while a card is held: those below it would slip away under the pointer, and the card would jump
 * back and forth.
 */
function keepHeights(): Stop {
  const zones = [...document.querySelectorAll<HTMLElement>(`.${dropzoneClass}`)]
  function keep(): void {
    const heights = zones.map(({ offsetHeight }) => offsetHeight)
    for (const [index, { style }] of zones.entries()) style.minHeight = `${heights[index]}px`
  }
  keep()
  const observer = new ResizeObserver(keep)
  for (const zone of zones) observer.observe(zone)
  return () => {
    observer.disconnect()
    for (const { style } of zones) style.minHeight = ''
  }
}
