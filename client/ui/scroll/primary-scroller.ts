/** `PrimaryScrollerService`: the one part of each screen that the navigation bar follows while it scrolls. */
import { type Needs, type Observable, ObservableValue, peek, Scope, type Stop } from '#client/core'
import { type ScrollDimensions, scrollDimensions } from './scroll-dimensions'

type Dimensions = Pick<ScrollDimensions, 'height' | 'scrollHeight'>

export interface PrimaryScrollerService {
  /** These two are written by screens that scroll by other means. */
  readonly primaryScrollTop$: ObservableValue<number>
  readonly primaryScrollerDimensions$: ObservableValue<Dimensions | null>
  readonly primaryScrollerReachedEnd$: Observable<boolean>
  /** The navigation bar looks as if something had been scrolled under it, until the returned end. */
  pretendPrimaryScrollerIsActive(): Stop
  readonly pretendPrimaryScrollerIsActive$: Observable<boolean>
  /** Until `scope` ends or another one follows. Under its name it is scrolled to the same place the next time. */
  follow(scope: Scope, element: HTMLElement, rememberAs?: string): void
}

declare module '#client/core' {
  interface Services {
    PrimaryScrollerService: PrimaryScrollerService
  }
}

export function makePrimaryScrollerService({
  DeviceShell,
  Injector,
}: Needs<'DeviceShell' | 'Injector'>): PrimaryScrollerService {
  const scope = new Scope('PrimaryScrollerService')
  const scrollTop$ = ObservableValue(0)
  const dimensions$ = ObservableValue<Dimensions | null>(null)
  const pretences$ = ObservableValue(0)
  const remembered = new Map<string, number>()
  let present: HTMLElement | undefined

  return {
    primaryScrollTop$: scrollTop$,
    primaryScrollerDimensions$: dimensions$,
    // Zoomed pages scroll by parts of a pixel.
    primaryScrollerReachedEnd$: scope.ComputedObservableValue(
      [scrollTop$, dimensions$],
      (top, size) => size !== null && top + size.height >= size.scrollHeight - 1,
    ),
    pretendPrimaryScrollerIsActive() {
      pretences$.setValue(peek(pretences$) + 1)
      let isOver = false
      return () => {
        if (!isOver) pretences$.setValue(peek(pretences$) - 1)
        isOver = true
      }
    },
    pretendPrimaryScrollerIsActive$: scope.ComputedObservableValue([pretences$], count => count > 0),

    follow(owner, element, rememberAs = '') {
      present = element
      const top = remembered.get(rememberAs) ?? 0
      scrollTop$.setValue(top)
      element.scrollTop = top
      // The content may be laid out only now.
      owner.after(0, () => {
        if (top > 0) element.scrollTop = top
      })
      owner.listen(element, 'scroll', () => {
        if (present === element) scrollTop$.setValue(element.scrollTop)
        if (rememberAs) remembered.set(rememberAs, element.scrollTop)
      })
      owner.own(
        scrollDimensions(owner, element).stream(dimensions => present === element && dimensions$.setValue(dimensions)),
      )
      // People tap the status bar of a phone to get back up.
      if (DeviceShell) {
        owner.listen(window, 'statusTap', () => {
          if (!Injector.get('TavrikUiDialogService').areThereOpenDialogs())
            element.scrollTo({ top: 0, behavior: 'smooth' })
        })
      }
      owner.own(() => {
        // The next screen may have come before this one has gone.
        if (present !== element) return
        present = undefined
        scrollTop$.setValue(0)
        dimensions$.setValue(null)
      })
    },
  }
}
