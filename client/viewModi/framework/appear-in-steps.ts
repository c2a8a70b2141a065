import { type Observable, ObservableValue, peek, type Scope } from '#client/core'

/**
 * Passes items on, but only so many new ones in a frame: rendering all that a screen shows at once holds up the page for
 * a tenth of a second and more. What was passed on follows its changes at once.
 */
export function appearInSteps<Item>(
  scope: Scope,
  items$: Observable<readonly Item[]>,
  { keyOf, mostPerFrame }: { keyOf: (item: Item) => string; mostPerFrame: number },
): Observable<readonly Item[]> {
  const shown$ = ObservableValue<readonly Item[]>([])
  let shownKeys = new Set<string>()
  let frame = 0
  let room = mostPerFrame
  scope.own(() => cancelAnimationFrame(frame))

  function show(): void {
    const shown = peek(items$).filter(item => shownKeys.has(keyOf(item)) || room-- > 0)
    const hasNew = shown.some(item => !shownKeys.has(keyOf(item)))
    shownKeys = new Set(shown.map(keyOf))
    if (hasNew && !frame) frame = requestAnimationFrame(goOn)
    shown$.setValue(shown)
  }
  function goOn(): void {
    frame = 0
    room = mostPerFrame
    show()
  }
  scope.own(items$.stream(show))
  return shown$.readOnly()
}
