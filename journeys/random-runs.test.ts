import { expect, test, vi } from 'vitest'
import { run } from '../bench/chaos/run'
import { browser, client } from './testing'

/** `npm run bench -- chaos` tries new ones. */
const seeds = [1, 4, 21, 276033538, 299504971, 299504973]

test('whatever breaks while two people work, both see what the server has, and each change was carried out once', {
  // A run ends by itself when a store does not answer.
  timeout: 0,
}, async () => {
  // The server says why it failed.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const outcomes = await Promise.all(seeds.map(async seed => [seed, await run(seed, { browser, client })]))
  expect(outcomes).toEqual(seeds.map(seed => [seed, []]))
})
