import { giveWayToScreen, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import type { Workspace } from '#contract/lists'

/** About a screen full. Hundreds of cards in one step would hold up the page, and the first ones with it. */
const cardsAStep = Math.max(12, Math.ceil((innerWidth * innerHeight) / 50_000))
/** In milliseconds, after the first step. Whoever opens one of the first lists is not to wait for the drawing of the others. */
const pause = 100
const countCards = ({ lists = [] }: Workspace) => lists.length + 1

/** The same folders, from the top down in short steps. What is drawn already costs nothing. */
export function inPortions(scope: Scope, all$: Observable<readonly Workspace[]>): Observable<readonly Workspace[]> {
  const shown$ = ObservableValue<readonly Workspace[]>([])
  const { primaryScrollTop$ } = scope.service('PrimaryScrollerService')
  let stopWaiting: Stop | undefined
  function step(): void {
    stopWaiting?.()
    const [all, drawn] = [peek(all$), new Set(peek(shown$).map(({ uuid }) => uuid))]
    let added = 0
    const end = all.findIndex(folder => {
      if (drawn.has(folder.uuid)) return false
      const isFull = added >= cardsAStep
      added += countCards(folder)
      return isFull
    })
    shown$.setValue(end < 0 ? all : all.slice(0, end))
    if (end >= 0) stopWaiting = scope.after(drawn.size ? 0 : pause, () => (stopWaiting = giveWayToScreen(scope, step)))
  }
  scope.own(all$.stream(step))
  // Whoever scrolls, or comes back to where he had scrolled, needs what lies below.
  scope.own(primaryScrollTop$.onChange(top => top > 0 && peek(shown$) !== peek(all$) && shown$.setValue(peek(all$))))
  return shown$
}
