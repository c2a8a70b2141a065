import type { Scope } from '#client/core'

declare module '#client/core' {
  interface ApplicationEvents {
    /** What a finger has moved or ticked. The promise ends once that is done, however it went. */
    'tavrik-changed-by-touch': [isOver: Promise<unknown>]
  }
}

/** For what a thumb does by mistake: there are no keys to take it back, so the page offers that. */
export function changeByTouch<Result>(scope: Scope, change: () => Result): Result {
  let end = (): void => {}
  scope.service('ApplicationEventBus').emit('tavrik-changed-by-touch', new Promise<void>(resolve => (end = resolve)))
  const result = change()
  void Promise.allSettled([result]).then(end)
  return result
}
