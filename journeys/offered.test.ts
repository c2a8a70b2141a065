/*
 * Lets every person press a few of the things offered to them, each on a server of their own and
 * four people at a time, and expects that nothing was refused and that each reached the full
 * number of presses.
 */
import { chunk } from 'es-toolkit'
import { expect, test } from 'vitest'
import { people } from './offered/people'
import { type PressResult, pressAll } from './offered/press'
import { browser, client } from './testing'

/** `npm run bench -- offered` presses all of it. */
const presses = 4
const atOnce = 4

test('whatever the screens offer to somebody, the server lets them do', { timeout: 0 }, async () => {
  const runs: PressResult[] = []
  for (const some of chunk([...people], atOnce))
    runs.push(...(await Promise.all(some.map(person => pressAll(browser, client, person, { most: presses })))))
  expect(runs.flatMap(({ refusals }) => refusals)).toEqual([])
  // Nobody finds nothing to press.
  expect(runs.map(({ pressed }) => pressed)).toEqual(people.map(() => presses))
})
