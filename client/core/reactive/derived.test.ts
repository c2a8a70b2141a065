import { beforeEach, expect, test, vi } from 'vitest'
import { type Observable, ObservableValue } from './observable'
import { Scope } from './scope'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

function seenIn<T>(value$: Observable<T>): T[] {
  const seen: T[] = []
  value$.stream(value => seen.push(value))
  return seen
}

test('only the answer to the last question counts, a refusal keeps the value, and nothing arrives after the end', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const scope = new Scope('test')
  const file$ = ObservableValue('slow')
  const answers: Record<string, () => Promise<string> | string> = {
    slow: () => new Promise(resolve => setTimeout(resolve, 100, 'slow preview')),
    quick: () => 'quick preview',
    broken: () => Promise.reject('unreadable'),
    late: () => new Promise(resolve => setTimeout(resolve, 100, 'late preview')),
  }
  const seen = seenIn(scope.AsyncComputedObservableValue([file$], file => answers[file]?.() ?? '', 'no preview'))
  file$.setValue('quick')
  expect(seen).toEqual(['no preview'])
  await vi.advanceTimersByTimeAsync(200)
  file$.setValue('broken')
  await vi.advanceTimersByTimeAsync(200)
  file$.setValue('late')
  scope.end()
  await vi.advanceTimersByTimeAsync(200)
  expect(seen).toEqual(['no preview', 'quick preview'])
  expect(logged).toHaveBeenCalledExactlyOnceWith('Error in AsyncComputedObservableValue', 'unreadable')
  logged.mockRestore()
})

test.each([
  ['debounced, waits for rest', 'DebouncedObservableValue', ['250 c', '500 d']],
  [
    'throttled, tells the first at once and the last in time',
    'ThrottledObservableValue',
    ['0 a', '100 b', '200 c', '400 d'],
  ],
] as const)('a value that is %s', (_case, kind, expected) => {
  const scope = new Scope('test')
  const source$ = ObservableValue('')
  const value$ = scope[kind](source$, 100)
  const began = Date.now()
  const seen: string[] = []
  value$.onChange(value => seen.push(`${Date.now() - began} ${value}`))
  for (const [time, value] of [
    [0, 'a'],
    [50, 'x'],
    [90, 'b'],
    [150, 'c'],
    [400, 'd'],
    [600, 'after the end'],
  ] as const) {
    vi.advanceTimersByTime(began + time - Date.now())
    if (time === 600) scope.end()
    source$.setValue(value)
  }
  vi.runAllTimers()
  expect(seen).toEqual(expected)
})
