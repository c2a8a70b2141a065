/** `MobileStateTransitionService`: whether the screen of a phone is moving. Drags and swiped rows rest meanwhile. */
import { type Needs, ObservableValue } from '#client/core'

export type MobileStateTransitionService = ReturnType<typeof makeTransitionService>

declare module '#client/core' {
  interface Services {
    MobileStateTransitionService: MobileStateTransitionService
  }
}

/**
 * Slides and swipes have separate flags, both false at first. Callers read them through the
 * getters or the read-only observables and change them through the triggers alone. Starts are not
 * counted: one end clears the flag however often it was set.
 */
export function makeTransitionService({ ApplicationEventBus }: Needs<'ApplicationEventBus'>) {
  const isSliding$ = ObservableValue(false)
  const isSwiped$ = ObservableValue(false)
  return {
    transitionInProgress$: isSliding$.readOnly(),
    isTransitionInProgress: () => isSliding$.getValue(),
    triggerTransitionStart: () => isSliding$.setValue(true),
    triggerTransitionEnd: () => isSliding$.setValue(false),

    swipeGestureInProgress$: isSwiped$.readOnly(),
    isSwipeGestureInProgress: () => isSwiped$.getValue(),
    triggerSwipeGestureStart(): void {
      // The flag changes before the event goes out, here and at the end, so a listener that asks
      // `isSwipeGestureInProgress()` gets the new answer.
      isSwiped$.setValue(true)
      ApplicationEventBus.emit('tavrik-swipe-navigation:start')
    },
    triggerSwipeGestureEnd(): void {
      isSwiped$.setValue(false)
      ApplicationEventBus.emit('tavrik-swipe-navigation:end')
    },
  }
}
