import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { ObservableValue } from '#client/core'
import { leaveWhenGone } from './opening'
import type { StateContext } from './states'

afterEach(() => vi.useRealTimers())

/** A list is open, and goes. */
function openList({ queue = [] as object[], at = 'list' } = {}) {
  vi.useFakeTimers()
  const create = vi.fn()
  const goToState = vi.fn(async () => {})
  const state$ = ObservableValue({ name: at })
  const services: Record<string, object> = {
    TavrikStore: { getQueue: () => queue, onQueueChange: () => () => {}, syncAllUserResources: async () => {} },
    AuthenticationService: { isAuthenticated: () => true, isInterrupted: () => false },
    TavrikUrlService: { goToState, state$ },
    ToastService: { create, toasts$: ObservableValue([]) },
  }
  const held$ = ObservableValue<{ name: string } | undefined>({ name: 'Prices' })
  onTestFinished(leaveWhenGone({ service: name => services[name] } as StateContext, () => held$.getValue()))
  held$.setValue(undefined)
  return { create, goToState, state$ }
}

test('whoever archives what is open is not told that it is gone, however long the server takes', async () => {
  const queue = [{ action: 'DEPRECATE_LIST' }]
  const { create } = openList({ queue })
  await vi.advanceTimersByTimeAsync(5000)
  expect(create).not.toHaveBeenCalled()
  queue.pop()
  await vi.advanceTimersByTimeAsync(3000)
  expect(create).not.toHaveBeenCalled()
  // Another window of theirs, which nobody leads on.
  await vi.advanceTimersByTimeAsync(2000)
  expect(create).toHaveBeenCalledOnce()
})

test('the way home waits until an entry that was open has stepped back in the history', async () => {
  const { goToState, state$ } = openList({ at: 'list.entry' })
  await vi.advanceTimersByTimeAsync(2000)
  expect(goToState).not.toHaveBeenCalled()
  state$.setValue({ name: 'list' })
  await vi.advanceTimersByTimeAsync(500)
  expect(goToState).toHaveBeenCalledOnce()
})
