import { afterPaint, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import type { Workspace } from '#contract/lists'

/** In pixels, about as `frame.css` lays them out. A wrong guess only has some cards come a moment later. */
const about = { card: { width: 248, height: 64 }, heading: 50, widest: 1048, beside: 320, above: 140 }
function guessHeight(cards: number): number {
  const columns = Math.max(1, Math.floor(Math.min(about.widest, innerWidth - about.beside) / about.card.width))
  return cards && about.heading + Math.ceil(cards / columns) * about.card.height
}
/**
 * In milliseconds, after the first step. Whoever opens one of the first lists is not to wait for the drawing of the
 * others.
 */
const pause = 100
const countCards = ({ lists = [] }: Workspace) => lists.length + 1

/**
 * The same folders, from the top down, a screen full at a time: hundreds of cards in one step would hold up the page,
 * and the first ones with it. What is drawn already costs nothing.
 */
export function inPortions(
  scope: Scope,
  all$: Observable<readonly Workspace[]>,
  countCardsAbove: () => number,
): Observable<readonly Workspace[]> {
  const shown$ = ObservableValue<readonly Workspace[]>([])
  const { primaryScrollTop$ } = scope.service('PrimaryScrollerService')
  let stopWaiting: Stop | undefined
  function step(): void {
    stopWaiting?.()
    const all = peek(all$)
    const drawn = new Set(peek(shown$).map(({ uuid }) => uuid))
    // At least one folder, however much stands above.
    let room = drawn.size ? innerHeight : Math.max(1, innerHeight - about.above - guessHeight(countCardsAbove()))
    const end = all.findIndex(folder => {
      if (drawn.has(folder.uuid)) return false
      const isFull = room <= 0
      room -= guessHeight(countCards(folder))
      return isFull
    })
    shown$.setValue(end < 0 ? all : all.slice(0, end))
    if (end >= 0) stopWaiting = scope.after(drawn.size ? 0 : pause, () => (stopWaiting = afterPaint(scope, step)))
  }
  scope.own(all$.stream(step))
  // Whoever scrolls, or comes back to where they had scrolled, needs what lies below.
  scope.own(primaryScrollTop$.onChange(top => top > 0 && peek(shown$) !== peek(all$) && shown$.setValue(peek(all$))))
  return shown$
}
