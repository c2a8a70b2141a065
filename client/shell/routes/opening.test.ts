import { expect, test, vi } from 'vitest'
import { ObservableValue } from '#client/core'
import { leaveWhenGone } from './opening'
import type { StateContext } from './states'

test('whoever archives what is open is not told that it is gone, however long the server takes', async () => {
  vi.useFakeTimers()
  const create = vi.fn()
  const queue = [{ action: 'DEPRECATE_LIST' }]
  const services: Record<string, object> = {
    TavrikStore: { getQueue: () => queue, onQueueChange: () => () => {}, syncAllUserResources: async () => {} },
    AuthenticationService: { isAuthenticated: () => true, isInterrupted: () => false },
    TavrikUrlService: { goToState: async () => {} },
    ToastService: { create, toasts$: ObservableValue([]) },
  }
  const held$ = ObservableValue<{ name: string } | undefined>({ name: 'Prices' })
  const stop = leaveWhenGone({ service: name => services[name] } as StateContext, () => held$.getValue())
  held$.setValue(undefined)
  await vi.advanceTimersByTimeAsync(5000)
  expect(create).not.toHaveBeenCalled()
  queue.pop()
  await vi.advanceTimersByTimeAsync(3000)
  expect(create).not.toHaveBeenCalled()
  // Another window of theirs, which nobody leads on.
  await vi.advanceTimersByTimeAsync(2000)
  expect(create).toHaveBeenCalledOnce()
  stop()
})
