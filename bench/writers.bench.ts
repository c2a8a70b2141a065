/**
 * Random runs of people who write in one document. Nothing may be lost, doubled or torn apart, and where nobody moves, removes or
 * takes back anything, the words stay in order. What is mended joins `client/documents/writers.test.ts`.
 *
 * About one in 2,000 fails today: of a word that somebody is typing, somebody else has cut or taken back the first letters, and the
 * rest stands alone. Whether they will paste these nobody knows.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Figure } from './measure'
import { run } from './writers/run'

/**
 * `npm run bench -- writers`, with how many runs, and with what they do besides typing: `npm run bench -- writers 5000 split
 * heading`. Or with the seeds, which then tell what happens: `npm run bench -- writers seeds 7 8 split`.
 */
export default async function writers([first = '1000', ...given]: string[]): Promise<Figure[]> {
  const isTold = first === 'seeds'
  const begin = Date.now() % 1_000_000_000
  const acts = given.filter(word => Number.isNaN(Number(word)))
  const seeds = isTold
    ? given.flatMap(word => Number(word) || [])
    : Array.from({ length: Number(first) }, (_, index) => begin + index)
  let failed = 0
  const only = acts.length ? ['type', ...acts] : undefined
  for (const seed of seeds) {
    const faults = run(seed, { isTold, only })
    // What a run leaves to a timer would keep its documents in memory until the last one.
    await nextTurn()
    if (!faults.length) continue
    failed++
    console.log(`seed ${seed}\n  ${faults.join('\n  ')}`)
  }
  return [
    { name: 'runs', value: seeds.length },
    { name: 'failed', value: failed },
  ]
}
