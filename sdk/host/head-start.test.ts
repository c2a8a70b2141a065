import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeHeadStart } from './head-start'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Answers with the milliseconds after which the store turned to what nobody has asked for. */
async function waitBehind(answerTimes: readonly number[], screenTime = 0): Promise<number> {
  const { answering, noteScreen, afterHeadStart } = makeHeadStart(new AbortController().signal)
  let after = Number.NaN
  const begin = performance.now()
  void afterHeadStart().then(() => {
    after = performance.now() - begin
  })
  for (const time of answerTimes) void answering(new Promise(resolve => setTimeout(resolve, time)))
  noteScreen({ isLoading: screenTime > 0 })
  setTimeout(() => noteScreen({ isLoading: false }), screenTime)
  // Some always look at what the device has.
  const looking = setInterval(() => void answering(Promise.resolve()), 200)
  await vi.advanceTimersByTimeAsync(20_000)
  clearInterval(looking)
  return after
}

test.each([
  ['no page asks for anything', [], 1500, 1500],
  ['all answers were there soon', [100, 900], 1500, 1500],
  ['the last answer took long', [100, 4000], 6000, 6200],
  ['the files of the screen came after all answers', [100], 4000, 4200, 4000],
  ['one is never answered', [1_000_000], 10_000, 10_200],
])(
  'copies begin once the first screen has its answers: %s',
  async (_case, answerTimes, earliest, latest, screenTime?: number) => {
    const after = await waitBehind(answerTimes, screenTime)
    expect(after).toBeGreaterThanOrEqual(earliest)
    expect(after).toBeLessThanOrEqual(latest)
  },
)
