import type { Transition } from '@uirouter/core'
import { component, ObservableValue, peek, type Stop, text } from '#client/core'

/** Answers a click while the next screen or dialog is on its way. What is there within a moment needs no answer. */
export const OpeningBar = component('tavrikOpeningBar', (_, scope) => {
  const { isOpening$ } = scope.service('TavrikUiDialogService')
  const { transitionService, globals } = scope.service('TavrikRouter')
  const steps$ = ObservableValue(0)
  const follow = (step: Promise<unknown>) => {
    steps$.setValue(peek(steps$) + 1)
    const end = () => steps$.setValue(peek(steps$) - 1)
    step.then(end, end)
  }
  // Before the first screen there is another sign of it.
  const followStep = ({ promise }: Transition) => (globals.current.name ? follow(promise) : undefined)
  // Ahead of what a step waits for: the rest of the page may still be on its way.
  scope.own(transitionService.onStart({}, followStep, { priority: 3000 }) as Stop)
  return () =>
    (steps$.getValue() > 0 || isOpening$.getValue()) && (
      <div class="tavrik-opening-bar" role="progressbar" aria-label={text('SHELL.OPENING')} />
    )
})
