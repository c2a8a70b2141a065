import { expect, test, vi } from 'vitest'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { Application } from '../module'
import { Scope, ServicesContext } from '../reactive/scope'
import { findOut } from './find-out'
import { keepTrying } from './keep-trying'
import { fakeConnection } from './testing'

const settled = () => new Promise(resolve => setTimeout(resolve))

test.each<[ErrorKey, number]>([
  ['NOT_AVAILABLE_OFFLINE', 2],
  ['UNKNOWN_ERROR', 2],
  ['FORBIDDEN', 1],
])('after %s work and derived values are asked for %i times, and then rest', async (key, expected) => {
  const { connected, checkConnection } = fakeConnection()
  const scope = new Scope('screen')
  scope.offer(ServicesContext, new Application().provide('TavrikStore', connected as never))
  const answerAtSecond = () => vi.fn(async () => 'there').mockRejectedValueOnce(new TavrikError(key))
  const [work, compute] = [answerAtSecond(), answerAtSecond()]
  keepTrying(scope, work)()
  const value$ = scope.AsyncComputedObservableValue([], compute, 'unknown')
  await settled()
  for (let check = 0; check < 3; check++) {
    checkConnection()
    await settled()
  }
  expect([work, compute].map(({ mock }) => mock.calls.length)).toEqual([expected, expected])
  expect(value$.getValue()).toBe(expected > 1 ? 'there' : 'unknown')
})

test('a question waits two seconds at most, and tells what nobody may know from what is not known', async () => {
  const fail = (key: ErrorKey) => Promise.reject(new TavrikError(key))
  expect(await findOut(Promise.resolve(['Clara']), [])).toEqual(['Clara'])
  expect(await findOut(fail('FORBIDDEN'), [])).toEqual([])
  expect(await findOut(fail('NOT_AVAILABLE_OFFLINE'), [])).toBeUndefined()
  vi.useFakeTimers()
  const late = findOut(new Promise(() => {}), [])
  await vi.advanceTimersByTimeAsync(2000)
  expect(await late).toBeUndefined()
})
