import { expect, onTestFinished, test, vi } from 'vitest'
import { makeConnectionChecker } from './connection-checker'

/** A checker whose server answers as told, and the moments at which it was asked. */
function open(settings: { pretendToBeOffline?: boolean } = {}) {
  vi.useFakeTimers()
  const answer: { status: number | 'none' | 'never'; takes?: number } = { status: 200 }
  const askedAt: number[] = []
  const begin = Date.now()
  vi.stubGlobal('fetch', (_address: string, { signal }: { signal: AbortSignal }) => {
    askedAt.push(Date.now() - begin)
    if (answer.status === 'none') return Promise.reject(new TypeError('Failed to fetch'))
    if (answer.status !== 'never') return Promise.resolve({ ok: answer.status < 300, status: answer.status })
    return new Promise((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason))
      if (answer.takes) setTimeout(() => resolve({ ok: true, status: 204 }), answer.takes)
    })
  })
  const events = vi.fn()
  const end = new AbortController()
  onTestFinished(() => {
    end.abort()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const checker = makeConnectionChecker({
    settings: { serverUrl: '', appType: 'base', clientVersion: '1', pretendToBeOffline: false, ...settings },
    emitEvent: events,
    ended: end.signal,
  })
  return { checker, answer, askedAt, events, end }
}

test('asks every 15 seconds while all is well, and at first often when it is not', async () => {
  const { answer, askedAt } = open()
  await vi.advanceTimersByTimeAsync(14_999)
  answer.status = 503
  await vi.advanceTimersByTimeAsync(45_000)
  expect(askedAt).toEqual([0, 15_000, 15_200, 15_600, 16_400, 18_000, 21_200, 27_600, 40_400, 55_400])
  answer.status = 200
  await vi.advanceTimersByTimeAsync(30_000)
  expect(askedAt.slice(-2)).toEqual([70_400, 85_400])
})

test.each([
  [204, { onLine: true, status: 204 }],
  [503, { onLine: false, status: 503 }],
  ['none', { onLine: false, status: -1 }],
  ['never', { onLine: false, status: 408 }],
] as const)('an answer of %s', async (status, state) => {
  const { checker, answer, events } = open()
  answer.status = status
  void checker.checkConnection()
  await vi.advanceTimersByTimeAsync(5000)
  expect(events).toHaveBeenLastCalledWith({ name: 'onlineStatusChanged', ...state })
  expect(checker.isOnline()).toBe(state.onLine)
})

test('a late answer is no outage while the server says other things', async () => {
  const { checker, answer } = open()
  answer.status = 'never'
  void checker.checkConnection()
  await vi.advanceTimersByTimeAsync(3000)
  checker.noteAnswer()
  await vi.advanceTimersByTimeAsync(2000)
  expect(checker.isOnline()).toBe(true)
  // The next one has ten seconds, and nothing more is heard.
  await vi.advanceTimersByTimeAsync(25_000)
  expect(checker.isOnline()).toBe(false)
})

test('a server that always takes long is found all the same', async () => {
  const { checker, answer } = open()
  Object.assign(answer, { status: 'never', takes: 12_000 })
  void checker.checkConnection()
  await vi.advanceTimersByTimeAsync(5000)
  expect(checker.isOnline()).toBe(false)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(checker.isOnline()).toBe(true)
  await vi.advanceTimersByTimeAsync(300_000)
  expect(checker.isOnline()).toBe(true)
})

test('a check that ends after a later one says nothing any more', async () => {
  const { checker, answer } = open()
  answer.status = 'never'
  void checker.checkConnection()
  await vi.advanceTimersByTimeAsync(1000)
  answer.status = 200
  await checker.checkConnection()
  await vi.advanceTimersByTimeAsync(5000)
  expect(checker.isOnline()).toBe(true)
})

test('a new check takes the place of the waiting one, and none follows the end of the store or is made up', async () => {
  const { checker, askedAt, end } = open()
  await vi.advanceTimersByTimeAsync(5000)
  await checker.checkConnection()
  await vi.advanceTimersByTimeAsync(15_000)
  expect(askedAt).toEqual([0, 5000, 20_000])
  end.abort()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(askedAt).toHaveLength(3)

  const pretending = open({ pretendToBeOffline: true })
  await pretending.checker.checkConnection()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([pretending.askedAt, pretending.events.mock.calls, pretending.checker.isOnline()]).toEqual([[], [], false])
})
