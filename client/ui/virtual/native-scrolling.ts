/** Lets people scroll a model by the means of their device: wheel, fingers, keys and the browser's own scroll bar. */
import { batch, type ObservableValue, observeSize, peek, type Scope, type Stop } from '#client/core'
import type { VirtualScrollerLogic } from './virtual-scroller-logic'

interface Viewport {
  viewportWidth$: ObservableValue<number>
  viewportHeight$: ObservableValue<number>
}

/** A hundred pages. */
const maxPrintedPx = 100_000

/**
 * For the element that scrolls. Its first child is the canvas, which becomes as large as the model says; the element's
 * own size is the model's viewport. The model counts from the start of a line: from the right where people write from
 * there.
 */
export const nativeScrolling =
  (scope: Scope, scroller: VirtualScrollerLogic, { viewportWidth$, viewportHeight$ }: Viewport) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('native scrolling')
    const { scrollTop$, scrollLeft$, canvasHeight$, canvasWidth$ } = scroller
    const canvas = element.firstElementChild as HTMLElement
    const direction = getComputedStyle(element).direction === 'rtl' ? -1 : 1
    // Kept here, since asking the element would lay out the page in the middle of a change.
    let [top, left] = [0, 0]

    const take = () => {
      top = element.scrollTop
      left = Math.abs(element.scrollLeft)
      // Together: who hears of the one must not put the other back.
      batch(() => {
        scrollTop$.setValue(top)
        scrollLeft$.setValue(left)
      })
    }
    const follow = () => {
      // First the size: what has grown just now can be scrolled to at once.
      canvas.style.height = `${peek(canvasHeight$)}px`
      canvas.style.width = `${peek(canvasWidth$)}px`
      const wantedTop = peek(scrollTop$)
      const wantedLeft = peek(scrollLeft$)
      // Browsers round positions: what differs by less than a pixel came from them.
      if (Math.abs(wantedTop - top) >= 1) element.scrollTop = wantedTop
      if (Math.abs(wantedLeft - left) >= 1) element.scrollLeft = direction * wantedLeft
      top = wantedTop
      left = wantedLeft
    }
    viewportWidth$.setValue(element.clientWidth)
    viewportHeight$.setValue(element.clientHeight)
    follow()
    life.own(observeSize({ width$: viewportWidth$, height$: viewportHeight$ })(element))
    for (const source$ of [scrollTop$, scrollLeft$, canvasHeight$, canvasWidth$]) life.own(source$.onChange(follow))
    life.listen(element, 'scroll', take, { passive: true })

    // On paper nobody scrolls: all of it is rendered, up to a point. Behind that come no empty pages.
    let topBefore = 0
    life.listen(window, 'beforeprint', () => {
      topBefore = top
      scrollTop$.setValue(0)
      if (peek(canvasHeight$) > maxPrintedPx)
        Object.assign(canvas.style, { maxHeight: `${maxPrintedPx}px`, overflowY: 'clip' })
      viewportHeight$.setValue(Math.min(peek(canvasHeight$), maxPrintedPx))
    })
    life.listen(window, 'afterprint', () => {
      Object.assign(canvas.style, { maxHeight: '', overflowY: '' })
      viewportHeight$.setValue(element.clientHeight)
      scrollTop$.setValue(topBefore)
    })
    return () => life.end()
  }
