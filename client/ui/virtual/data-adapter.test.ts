/*
 * Runs the adapter against a list in memory that a test can change or take offline between calls.
 * Each test asks for rows with show or reload, lets pending promises run out with settled, and
 * then compares what the adapter holds with the list. No timers are involved, so microtask turns
 * alone decide how far a load has come.
 */
import { expect, test, vi } from 'vitest'
import { peek, Scope } from '#client/core'
import { makeRandom } from '#shared/utils/random'
import { DataAdapter } from './data-adapter'

function open(count: number) {
  const server = { rows: Array.from({ length: count }, (_, index) => ({ name: `row ${index}` })), isDown: false }
  const loadRange = vi.fn(async ({ start, count }: { start: number; count: number }) => {
    // Cut before the wait, so a change to the list meanwhile leaves this answer stale. The rows
    // are copies: the same object after a reload can only come from the adapter keeping its own.
    const answer = { rows: server.rows.slice(start, start + count).map(row => ({ ...row })), total: server.rows.length }
    await Promise.resolve()
    if (server.isDown) throw new Error('offline')
    return answer
  })
  const adapter = DataAdapter(new Scope('test'), { loadRange, keyOf: ({ name }) => name, rangeSize: 10 })
  const shown = (first: number, last: number) =>
    Array.from({ length: last - first + 1 }, (_, index) => peek(adapter.rows$).at(first + index)?.name)
  const settled = async () => {
    for (let turn = 0; turn < 20; turn++) await Promise.resolve()
  }
  return { server, adapter, loadRange, shown, settled }
}

test('rows are loaded in ranges when they come into sight, each range once, and stay the same records', async () => {
  const { adapter, loadRange, shown, settled } = open(1000)
  for (const [first, last] of [
    [0, 5],
    [500, 525],
    [505, 512],
  ] as const) {
    adapter.show(first, last)
    await settled()
  }
  // Rows 500 to 525 touch ranges 50 to 52, hence 30 rows in one call; 505 to 512 lie within them
  // and ask for nothing.
  expect(loadRange.mock.calls.map(([range]) => range)).toEqual([
    { start: 0, count: 10 },
    { start: 500, count: 30 },
  ])
  expect([shown(499, 501), peek(adapter.rows$).total, peek(adapter.rows$).placeOf('row 529')]).toEqual([
    [undefined, 'row 500', 'row 501'],
    1000,
    529,
  ])
  const before = peek(adapter.rows$).at(510)
  adapter.reload()
  await settled()
  expect(peek(adapter.rows$).at(510)).toBe(before)
})

test('rows in sight are found again where they have gone', async () => {
  const { server, adapter, settled } = open(1000)
  adapter.show(500, 509)
  await settled()
  // The reload asks for 500 again and finds none of the rows in sight. The total grew by 250, so
  // the adapter looks from 750 on, where row 505 is at 755.
  server.rows.unshift(...Array.from({ length: 250 }, (_, index) => ({ name: `new ${index}` })))
  adapter.reload()
  await settled()
  expect(peek(adapter.rows$).placeOf('row 505')).toBe(755)
})

test('a failure keeps what is there, and the next try brings the rest', async () => {
  const { server, adapter, shown, settled } = open(100)
  adapter.show(0, 9)
  await settled()
  server.isDown = true
  adapter.show(50, 55)
  await settled()
  expect([shown(0, 0), shown(50, 50), String(peek(adapter.error$))]).toEqual([['row 0'], [undefined], 'Error: offline'])
  server.isDown = false
  // While an error stands, show loads nothing; reload clears it first.
  adapter.reload()
  await settled()
  expect([shown(50, 50), peek(adapter.error$)]).toEqual([['row 50'], undefined])
})

test('whatever happens to the list meanwhile, in the end the rows in sight are those that are there', async () => {
  const random = makeRandom(3)
  const { server, adapter, shown, settled } = open(200)
  for (let step = 0; step < 300; step++) {
    const first = random.below(220)
    if (random.below(2))
      server.rows.splice(random.below(server.rows.length + 1), random.below(4), { name: `step ${step}` })
    if (random.below(2)) adapter.reload()
    adapter.show(first, first + 12)
    // Too few turns for some loads to finish, so the next change falls in the middle of them.
    for (let turn = random.below(6); turn > 0; turn--) await Promise.resolve()
    if (step % 10) continue
    adapter.reload()
    await settled()
    // Past the end of the list both sides hold undefined.
    expect(shown(first, first + 12)).toEqual(Array.from({ length: 13 }, (_, index) => server.rows[first + index]?.name))
  }
})
