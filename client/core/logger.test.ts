import { beforeEach, expect, test, vi } from 'vitest'
import { makeLogger } from './logger'

const printed: unknown[][] = []
beforeEach(() => {
  printed.length = 0
  for (const kind of ['error', 'warn', 'debug'] as const)
    vi.spyOn(console, kind).mockImplementation((...given) => printed.push([kind, ...given]))
  return () => vi.restoreAllMocks()
})
const loggerIn = (environment: 'production' | 'development') =>
  makeLogger({ globals: { environment } } as Parameters<typeof makeLogger>[0])

test('messages are printed, and kept on the device only in debug mode', () => {
  const logger = loggerIn('production')
  logger.error('a')
  expect(logger.debugLogs$.getValue()).toEqual([])
  logger.toggleDebugLogsEnabled()

  const circle: { self?: object } = {}
  circle.self = circle
  const error = new Error('no connection')
  error.stack = 'Error: no connection\n    at send (sync.js:1)\n    at run'
  logger.warn('a', 1, null, [2], { password: 'b', list: 3 }, error, circle)
  logger.debug('quiet')
  expect(printed.map(([kind]) => kind)).toEqual(['error', 'warn'])
  expect(logger.debugLogs$.getValue()).toMatchObject([
    {
      type: 'warning',
      text: 'a 1 null [2] {"password":"[hidden]","list":3} "no connection" at send (sync.js:1) [an object that refers to itself]',
    },
    { type: 'debug', text: 'quiet' },
  ])

  for (let number = 1; number <= 100; number++) logger.debug(number)
  const kept = loggerIn('development').debugLogs$.getValue()
  expect([kept.length, kept[0]?.text, kept.at(-1)?.text]).toEqual([100, '1', '100'])
})
