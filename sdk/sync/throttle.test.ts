/*
 * Calls a throttle in steps of 50 ms on fake timers and compares the moments at which its
 * callbacks ran.
 */
import { expect, test, vi } from 'vitest'
import { makeThrottle } from './throttle'

test('a burst runs at once and once in each window, and the windows grow while it goes on', () => {
  vi.useFakeTimers()
  const callThrottled = makeThrottle()
  const [ran, other]: number[][] = [[], []]
  const began = Date.now()
  const callFor = (milliseconds: number) => {
    for (const end = Date.now() + milliseconds; Date.now() < end; vi.advanceTimersByTime(50))
      callThrottled('list-1', () => ran?.push(Date.now() - began))
  }
  callThrottled('workspace-1', () => other?.push(Date.now() - began))
  callFor(39_000)
  // The gaps are 1000, 1200, 1400, 1800, 2600, 4200 and 7400, then the cap of 10,000; the next run
  // would come at 39,600.
  expect(ran).toEqual([0, 1000, 2200, 3600, 5400, 8000, 12_200, 19_600, 29_600])
  expect(other).toEqual([0])

  vi.advanceTimersByTime(30_000)
  ran?.splice(0)
  callFor(1100)
  expect(ran).toHaveLength(2)
  vi.useRealTimers()
})
