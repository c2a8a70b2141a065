/** Selecting blocks by dragging over them, and a range of them with Shift. */
import { peek, type Scope, type Stop } from '#client/core'
import { walkBelow } from './notes/tree'
import type { OutlineController } from './outline-controller'

/** In pixels, before a press counts as a drag. */
const minDistancePx = 10
const rowsOf = (element: Element) => [
  ...element.querySelectorAll<HTMLElement>('[role="treeitem"][outline-list-entry-uuid]'),
]
const uuidOf = (row: Element | null | undefined) => row?.getAttribute('outline-list-entry-uuid') ?? undefined

export const selectByMouse =
  (scope: Scope, outline: OutlineController) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('selecting')
    const { notes, selected, listId, writing } = outline
    const select = (selectedUuids: readonly string[]) => selected.replaceSelection({ listId, selectedUuids })

    /** The press takes the focus from the field before the click comes. */
    let written: string | null = null
    life.listen<PointerEvent>(element, 'pointerdown', event => {
      written = peek(writing.focused$)
      const target = event.target as Element
      if (event.pointerType === 'touch' || event.button !== 0 || event.shiftKey) return
      // A drag inside the field selects letters.
      if (target === writing.field || target.closest('button, a, input, .tavrik-outline__toolbar')) return
      if (!target.closest('.tavrik-outline-view__row')) return
      const scroller = element.querySelector('.ui-virtual-scroller') ?? element
      const scrolled = scroller.scrollTop
      const places = rowsOf(element).map(row => ({ uuid: uuidOf(row) as string, box: row.getBoundingClientRect() }))
      const drag = life.child('drag')
      let isSelecting = false
      drag.listen<PointerEvent>(document, 'pointermove', ({ clientY, buttons }) => {
        // After a quick click the button may be up before anybody listened.
        if (buttons === 0) {
          drag.end()
          return
        }
        const now = clientY + scroller.scrollTop - scrolled
        if (!isSelecting && Math.abs(now - event.clientY) < minDistancePx) return
        const isOverOthers = places.filter(
          ({ box }) => box.bottom > Math.min(now, event.clientY) && box.top < Math.max(now, event.clientY),
        )
        // Within one row people select its words.
        if (!isSelecting && isOverOthers.length < 2) return
        isSelecting = true
        writing.close()
        getSelection()?.removeAllRanges()
        const uuids = isOverOthers.flatMap(({ uuid }) => {
          const entry = notes.get(uuid)
          return entry ? [uuid, ...walkBelow(notes, entry).map(each => each.entry.uuid)] : []
        })
        select([...new Set(uuids)])
      })
      for (const type of ['pointerup', 'pointercancel'] as const) drag.listen(document, type, () => drag.end())
    })

    life.listen<MouseEvent>(element, 'click', event => {
      const target = event.target as Element
      const row = target.closest('[role="treeitem"][outline-list-entry-uuid]')
      const clicked = uuidOf(row)
      if (!event.shiftKey || clicked === undefined) {
        // A press beside the selection ends it.
        if (selected.getSelectedListEntryUuids({ listId }).length && !isAfterDrag()) selected.resetSelection({ listId })
        return
      }
      if (target.closest('.tavrik-outline-view__dot') || clicked === written) return
      event.preventDefault()
      const order = outline.visibleBlocks().map(({ uuid }) => uuid)
      const from = written === null ? selected.getSelectedListEntryUuids({ listId }) : [written]
      const places = [clicked, ...from].map(uuid => order.indexOf(uuid)).filter(place => place >= 0)
      writing.close()
      getSelection()?.removeAllRanges()
      select(order.slice(Math.min(...places), Math.max(...places) + 1))
    })
    const isAfterDrag = () => scope.service('TavrikGlobalEventService').didCursorMoveDuringLastClick()
    return () => life.end()
  }
