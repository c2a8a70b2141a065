/**
 * On phones and tablets a swipe moves a board of columns and rows by whole ones. A swipe up or down that begins on a
 * card scrolls its column instead, until that is at its end and the board has more rows there. Columns carry the attribute `tavrik-ui-scroll-snapping-column`, rows `…-row`.
 */
import { device, findService, type Scope, type Stop, tavrikIsOnMobile } from '#client/core'

interface Cell {
  rowIndex: number
  columnIndex: number
}

interface ScrollSnappingOptions {
  /** In milliseconds. */
  duration?: number
  isOffOnTablets?: boolean
  /** The board begins to move there. */
  onSnap?: (cell: Cell) => void
}

/** In pixels: what makes a touch a swipe, a swipe on a card one of its column, and a swipe one to the next column. */
const distances = { swipeX: 15, swipeY: 30, cardY: 25, next: 50 }

/** After a swipe from `start` that ends at the offset `end`, with columns or rows of this size. */
export function snapTarget(start: number, distance: number, end: number, size: number): number {
  if (Math.abs(distance) <= distances.next) return start
  const isPastOne = Math.abs(distance) > size
  return Math.max(0, distance > 0 === isPastOne ? Math.floor(end / size) : Math.ceil(end / size))
}

export const scrollSnapping =
  (scope: Scope, { duration = 125, isOffOnTablets, onSnap }: ScrollSnappingOptions = {}) =>
  (board: HTMLElement): Stop | undefined => {
    if (!tavrikIsOnMobile || (device.isTablet && isOffOnTablets)) return undefined
    const life = scope.child('snapping')
    let isDragging = false
    let moving: Scope | undefined
    board.style.overflow = 'hidden'

    const columnWidth = () => board.querySelector<HTMLElement>('[tavrik-ui-scroll-snapping-column]')?.offsetWidth ?? 1
    const rowHeight = () => board.querySelector<HTMLElement>('[tavrik-ui-scroll-snapping-row]')?.offsetHeight ?? 1

    function snapTo(cell: Cell): void {
      // Behind an open entry the board stays where it is.
      const state = findService(life.service('Injector'), 'TavrikRouter')?.globals.current.name ?? ''
      if (state.includes('entry')) return
      moving?.end()
      moving = life.child('moving')
      const fromTop = board.scrollTop
      const fromLeft = board.scrollLeft
      const toTop = cell.rowIndex * rowHeight()
      const toLeft = cell.columnIndex * columnWidth()
      eachFrame(moving, duration, progress => {
        board.scrollTop = fromTop + (toTop - fromTop) * progress
        board.scrollLeft = fromLeft + (toLeft - fromLeft) * progress
      })
      onSnap?.(cell)
    }
    const present = (): Cell => ({
      rowIndex: Math.floor(board.scrollTop / rowHeight()),
      columnIndex: Math.floor(board.scrollLeft / columnWidth()),
    })

    life.listen(board, 'tavrik-mobile-drag-and-drop:start', () => (isDragging = true))
    life.listen(board, 'tavrik-mobile-drag-and-drop:end', () => (isDragging = false))
    life.listen(window, 'orientationchange', () => life.after(settlingTime, () => snapTo(present())))

    life.listen<TouchEvent>(board, 'touchstart', start => {
      const pressed = start.target as HTMLElement
      const column = pressed.closest<HTMLElement>('[tavrik-ui-scroll-snapping-column]')
      const [finger] = start.touches
      if (!column || !finger || pressed === document.activeElement) return
      moving?.end()
      const touch = life.child('touch')
      const from = { top: board.scrollTop, left: board.scrollLeft, cell: cellOf(column) ?? present() }
      const cards = pressed.closest('.tavrik-badge')?.closest<HTMLElement>('.ui-scroll')
      const roomOfColumn = cards && cards !== board ? roomIn(cards) : undefined
      const roomOfBoard = roomIn(board)
      const scrollsColumn = (distance: number) => {
        const side = distance > 0 ? 'below' : 'above'
        return roomOfColumn !== undefined && (roomOfColumn[side] || !roomOfBoard[side])
      }
      let [x, y] = [0, 0]
      let isSwipe = false

      const follow = (event: TouchEvent) => {
        const [moved] = event.touches
        if (isDragging || !moved) return
        x = finger.clientX - moved.clientX
        y = finger.clientY - moved.clientY
        if (!isSwipe && Math.abs(y) > distances.cardY && scrollsColumn(y)) return touch.end()
        if (!isSwipe && Math.abs(x) < distances.swipeX && Math.abs(y) < distances.swipeY) return
        if (!isSwipe) {
          isSwipe = true
          column.style.overflow = 'hidden'
          touch.own(() => (column.style.overflow = ''))
          if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
        }
        // Once the page itself scrolls, browsers refuse it and say so.
        if (event.cancelable) event.preventDefault()
        board.scrollLeft = from.left + x
        board.scrollTop = from.top + y
      }
      touch.listen(board, 'touchmove', follow, { passive: false })
      touch.listen(document, 'touchcancel', () => touch.end())
      touch.listen(document, 'touchend', () => {
        touch.end()
        if (!isSwipe || isDragging) return
        snapTo({
          rowIndex: snapTarget(from.cell.rowIndex, y, from.top + y, rowHeight()),
          columnIndex: snapTarget(from.cell.columnIndex, x, from.left + x, columnWidth()),
        })
      })
    })
    return () => life.end()
  }

/** Whether there is more to see above and below. A pixel is left out, since sizes may be fractions. */
const roomIn = ({ scrollTop, clientHeight, scrollHeight }: HTMLElement) => ({
  above: scrollTop > 1,
  below: scrollTop + clientHeight < scrollHeight - 1,
})

/** In milliseconds: a turned device has its new size after it. */
const settlingTime = 50

/** Long boards hold only a part of their columns in the page, and number them. */
function cellOf(column: Element): Cell | undefined {
  const indexOf = (element: Element | null) => Number(element?.getAttribute('virtual-scroller-index') ?? Number.NaN)
  const cell = { rowIndex: indexOf(column.closest('[tavrik-ui-scroll-snapping-row]')), columnIndex: indexOf(column) }
  return Number.isNaN(cell.rowIndex + cell.columnIndex) ? undefined : cell
}

/** Tells how far it is, from 0 to 1, until the time is over. */
function eachFrame(scope: Scope, duration: number, step: (progress: number) => void): void {
  const start = performance.now()
  const next = () => {
    if (scope.isEnded) return
    const progress = Math.min((performance.now() - start) / duration, 1)
    step(progress)
    if (progress < 1) requestAnimationFrame(next)
    else scope.end()
  }
  requestAnimationFrame(next)
}
