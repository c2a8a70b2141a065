import { expect, onTestFinished, test, vi } from 'vitest'
import { migrate, openDatabase } from '../database'
import type { Runtime } from '../runtime'
import { startServer } from '../testing'
import { limits, networkOf } from './limits'
import tables from './limits.tables'

test('what was counted drains evenly, for each alone, and outlives the server', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const database = openDatabase(':memory:')
  migrate(database, [tables])
  const start = () => limits({ database, folder: '.' } as Runtime)
  const countUntilRefused = ({ count }: ReturnType<typeof start>, who: string) => {
    for (let number = 0; ; number++) {
      try {
        count('signInToAccount', who)
      } catch {
        return number
      }
    }
  }
  const first = start()
  expect([
    countUntilRefused(first, 'anja'),
    countUntilRefused(first, 'Anja '),
    countUntilRefused(first, 'jonas'),
  ]).toEqual([10, 0, 10])
  first.giveBack('signInToAccount', 'anja')
  expect(countUntilRefused(start(), 'anja')).toBe(1)
  vi.advanceTimersByTime(3 * 60_000)
  expect(countUntilRefused(start(), 'anja')).toBe(2)
  vi.setSystemTime(0)
  expect(countUntilRefused(start(), 'anja')).toBe(10)
})

test.each([
  ['192.0.2.7', '192.0.2.7'],
  ['::ffff:192.0.2.7', '192.0.2.7'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['2001:db8::6', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
])('%s counts as %s', (address, network) => expect(networkOf(address)).toBe(network))

test('guests may write so often; people and reading are not counted', async () => {
  const server = await startServer()
  const write = async (ask = server.signIn('')) => (await ask('POST actions', { actions: [] })).error?.code
  for (let number = 0; number < 100; number++) expect(await write()).toBeUndefined()
  expect(await write()).toBe('D2')
  const refused = await fetch(`${server.url}/api/v1/actions`, { method: 'POST', body: '{"actions":[]}' })
  expect([refused.status, refused.headers.get('retry-after')]).toEqual([429, expect.stringMatching(/^[1-6]$/)])
  expect(await write(server.signIn())).toBeUndefined()
  expect(await server.signIn('')('GET auth/ip')).toEqual({ ip: expect.stringMatching(/127\.0\.0\.1|::1/) })
})
