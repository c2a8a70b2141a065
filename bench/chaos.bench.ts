/** Random runs with new seeds. One that fails joins the fixed ones of `journeys/random-runs.test.ts`. */
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { findChromium } from '../scripts/chromium.mjs'
import { build } from '../scripts/prepare.mjs'
import { run } from './chaos/run'
import type { Figure } from './measure'

const atOnce = Math.min(6, availableParallelism())

/**
 * `npm run bench -- chaos`, with how many runs, or with the seeds: `npm run bench -- chaos 20`, `npm run bench -- chaos
 * seeds 7 8`.
 */
export default async function chaos([first = '500', ...given]: string[]): Promise<Figure[]> {
  const begin = Date.now() % 1_000_000_000
  const seeds =
    first === 'seeds' ? given.map(Number) : Array.from({ length: Number(first) }, (_, index) => begin + index)
  const waiting = [...seeds]
  const client = join(build(), 'client')
  let failed = 0
  // The server tells of each failure of its disk, and these are made on purpose.
  const { error } = console
  console.error = (...told) => String(told[1]).startsWith('Error: disk I/O error') || error(...told)
  const work = async () => {
    const browser = await chromium.launch({ executablePath: findChromium() })
    for (let seed = waiting.shift(); seed !== undefined; seed = waiting.shift()) {
      const differences = await run(seed, { browser, client, changesMany: true }).catch(error => [
        String(error?.stack ?? error),
      ])
      if (!differences.length) continue
      failed++
      console.log(`seed ${seed}\n  ${differences.join('\n  ')}`)
    }
    await browser.close()
  }
  await Promise.all(Array.from({ length: Math.min(atOnce, seeds.length) }, work))
  return [
    { name: 'runs', value: seeds.length },
    { name: 'failed', value: failed },
  ]
}
