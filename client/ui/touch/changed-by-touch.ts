import type { Scope } from '#client/core'

declare module '#client/core' {
  interface ApplicationEvents {
    /**
     * What a finger has moved or ticked. The promise ends once that is done, however it went. `title`: what has become of
     * it, where that says more than the name of the change.
     */
    'tavrik-changed-by-touch': [isOver: Promise<unknown>, title?: string]
  }
}

/** For what a thumb does by mistake: there are no keys to take it back, so the page offers that. */
export function changeByTouch<Result>(scope: Scope, change: () => Result, title?: string): Result {
  let end = (): void => {}
  const isOver = new Promise<void>(resolve => (end = resolve))
  scope.service('ApplicationEventBus').emit('tavrik-changed-by-touch', isOver, title)
  const result = change()
  void Promise.allSettled([result]).then(end)
  return result
}
