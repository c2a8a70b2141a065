/**
 * How long it takes until a list of 100,000 that lies on the device answers with its first page, in a store that has
 * just begun.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isEqual } from 'es-toolkit'
import { chromium, type Page } from 'playwright'
import { build, preview } from 'vite'
import { findChromium } from '../../scripts/chromium.mjs'
import { virtualModules } from '../../vite.config'
import { type Figure, median } from '../measure'
import type { bench as Bench } from './start/page'

declare const bench: typeof Bench

export default async function measureStart(): Promise<Figure[]> {
  const out = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  // Not with the whole of the app's configuration: it divides the app's own files, which this page lacks.
  const options = {
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    plugins: virtualModules(),
    build: { outDir: out, emptyOutDir: true, rolldownOptions: { input: 'bench/store/start/page.html' } },
  } as const
  await build(options)
  const server = await preview({ ...options, preview: { port: 0, open: false } })
  const context = await chromium.launchPersistentContext(join(out, 'profile'), { executablePath: findChromium() })

  /** Each time in a new page, which has read nothing yet. */
  async function inPage<T>(run: (page: Page) => Promise<T>): Promise<T> {
    const opened = await context.newPage()
    await opened.goto(`${server.resolvedUrls?.local[0]}bench/store/start/page.html`)
    await opened.waitForFunction(() => 'bench' in window)
    const result = await run(opened)
    await opened.close()
    return result
  }
  await inPage(opened => opened.evaluate(() => bench.fill(100_000)))
  const ours: number[] = []
  const plain: number[] = []
  for (let run = 0; run < 5; run++) {
    const opened = await inPage(page => page.evaluate(() => bench.open()))
    const read = await inPage(page => page.evaluate(() => bench.readPlainly()))
    if (!isEqual(opened.uuids, read.uuids)) throw new Error('The two sides do not read the same entries')
    ours.push(opened.time)
    plain.push(read.time)
  }
  await context.close()
  await server.close()
  rmSync(out, { recursive: true })
  const own = median(ours)
  const other = median(plain)
  return [{ name: 'start-100000', value: own / other, note: `${own.toFixed(0)} ms against ${other.toFixed(0)} ms` }]
}
