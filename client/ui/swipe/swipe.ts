/** The gesture of a row that is swiped aside: where it stands, and whether it stays there. Draws nothing. */
import { listenDuringPress, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'

export type Side = 'left' | 'right'
export type Swipe = { at: 'rest' } | { at: 'sliding' | 'open' | 'closing'; side: Side; offset: number }

interface Panels {
  has(side: Side): boolean
  /** In pixels; asked once it is drawn. */
  widthOf(side: Side): number
}

/**
 * In pixels: from where on it is a swipe, or meant for scrolling. Then the part of its panel from which on it stays
 * open.
 */
const [minDistancePx, scrollingWay, staysOpen] = [5, 10, 0.66]
/** In milliseconds: the way back, and a little more. */
const closingTime = 250

/** The touch that closes one row moves no other. */
let isOneOpen = false
const finishing = new WeakMap<Element, Promise<void>>()

export function makeSwipe(
  scope: Scope,
  panels: Panels,
): { swipe$: Observable<Swipe>; follow(element: HTMLElement): Stop } {
  const swipe$ = ObservableValue<Swipe>({ at: 'rest' })
  const bus = scope.service('ApplicationEventBus')
  let stage = scope.child('stage')
  let finish = () => {}
  const enter = (swipe: Swipe) => {
    stage.end()
    stage = scope.child(swipe.at)
    swipe$.setValue(swipe)
    if (swipe.at === 'rest') finish()
    else
      for (const name of ['tavrik-ui-drag-and-drop.drag', 'tavrik-swipe-navigation:start'] as const)
        stage.own(bus.on(name, close))
  }
  const signOf = (side: Side) => (side === 'left' ? 1 : -1)
  const hear = (type: string, listener: (event: PointerEvent) => void) =>
    listenDuringPress<PointerEvent>(stage, window, type, event => event.isPrimary && listener(event), { capture: true })

  function close(): void {
    const swipe = peek(swipe$)
    enter(swipe.at === 'rest' ? swipe : { at: 'closing', side: swipe.side, offset: 0 })
    if (swipe.at !== 'rest') stage.after(closingTime, () => enter({ at: 'rest' }))
  }

  function slide(side: Side, startX: number, from: PointerEvent): void {
    enter({ at: 'sliding', side, offset: 0 })
    let way = 0
    const move = ({ clientX }: PointerEvent) => {
      way = (clientX - startX) * signOf(side)
      swipe$.setValue({ at: 'sliding', side, offset: signOf(side) * Math.min(Math.max(way, 0), panels.widthOf(side)) })
    }
    move(from)
    hear('pointermove', move)
    hear('pointercancel', close)
    hear('pointerup', () => (way > staysOpen * panels.widthOf(side) ? open(side) : close()))
  }

  /** Until the finger has shown what it wants. */
  function awaitWay(down: PointerEvent, onSideways: (event: PointerEvent) => void, onTap: () => void): void {
    hear('pointermove', event => {
      if (Math.abs(event.clientY - down.clientY) > scrollingWay) close()
      else if (Math.abs(event.clientX - down.clientX) >= minDistancePx) onSideways(event)
    })
    hear('pointercancel', close)
    hear('pointerup', onTap)
  }

  function open(side: Side): void {
    const offset = signOf(side) * panels.widthOf(side)
    enter({ at: 'open', side, offset })
    isOneOpen = true
    stage.own(() => (isOneOpen = false))
    listenDuringPress<KeyboardEvent>(stage, window, 'keydown', ({ key }) => key === 'Escape' && close())
    hear('pointerdown', down => {
      const delay = Number(
        (down.target as Element)
          .closest('[swipe-menu-delay-deactivation]')
          ?.getAttribute('swipe-menu-delay-deactivation') ?? 0,
      )
      awaitWay(
        down,
        event => slide(side, down.clientX - offset, event),
        () => stage.after(delay, close),
      )
    })
  }

  scope.own(() => finish())
  return {
    swipe$,
    follow: element =>
      scope.listen<PointerEvent>(element, 'pointerdown', down => {
        if (down.pointerType === 'mouse' || !down.isPrimary || isOneOpen || peek(swipe$).at !== 'rest') return
        const begin = (event: PointerEvent) => {
          const side = event.clientX > down.clientX ? 'left' : 'right'
          if (!panels.has(side)) return
          finishing.set(element, new Promise(resolve => (finish = resolve)))
          slide(side, down.clientX, event)
        }
        stage.own(bus.on('tavrik-ui-drag-and-drop.drag', close))
        stage.own(bus.on('tavrik-swipe-navigation:start', close))
        awaitWay(down, begin, close)
      }),
  }
}
