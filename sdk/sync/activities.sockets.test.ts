import { expect, test, vi } from 'vitest'
import makeHandlers from './activities.sockets'

test('pages look for what they have missed each time the connection was lost, however short, and not when it begins', () => {
  const emitEvent = vi.fn()
  const { joined, offline } = makeHandlers({ emitEvent } as never)
  joined?.(undefined)
  expect(emitEvent).not.toHaveBeenCalled()
  for (let times = 1; times < 3; times++) {
    offline?.(undefined)
    joined?.(undefined)
    joined?.(undefined)
    expect(emitEvent).toHaveBeenCalledTimes(times)
  }
  expect(emitEvent).toHaveBeenLastCalledWith({ name: 'legacyEvent', args: ['tavrik-activities-might-be-missing'] })
})
