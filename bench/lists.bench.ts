/** What entry cards cost: what 200 of them ask of the store, and how many are drawn again when one entry changes. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { build, preview } from 'vite'
import { findChromium } from '../scripts/chromium.mjs'
import type { Figure } from './measure'
import type { CostOfCards } from './ui/cards'

const many = 200

export default async function lists(): Promise<Figure[]> {
  const out = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const page = {
    outDir: out,
    emptyOutDir: true,
    copyPublicDir: false,
    rolldownOptions: { input: ['bench/ui/cards.html'] },
  }
  const options = {
    logLevel: 'error',
    // The page of the tests is used outside of them here.
    resolve: { alias: { vitest: join(import.meta.dirname, 'ui/outside-of-tests.ts') } },
    build: page,
    environments: { client: { build: page } },
  } as const
  await build(options)
  const server = await preview({ ...options, preview: { port: 0, open: false } })
  const browser = await chromium.launch({ executablePath: findChromium() })
  // A new page for each count, so that nothing rendered or fetched for one card is there already
  // for the 200. The script of the page sets `measureCards` when it has loaded, and calling it
  // sooner would fail.
  async function measure(count: number): Promise<CostOfCards> {
    const page = await browser.newPage()
    await page.goto(`${server.resolvedUrls?.local[0]}bench/ui/cards.html`)
    await page.waitForFunction('window.measureCards')
    return page.evaluate(`measureCards(${count})`)
  }
  const one = await measure(1)
  const all = await measure(many)
  await browser.close()
  await server.close()
  // Comes after the server has closed, which serves its files from this folder.
  rmSync(out, { recursive: true })
  // Requests are given as a ratio to those of a single card. If one card asks twice and 200 ask
  // twice as well, the value is 1; if each asked for itself, it would be 200.
  return [
    { name: 'cards-rendered', value: all.renderedAgain, note: `of ${many} when one entry changes` },
    { name: 'card-requests', value: all.requests / one.requests, note: `${all.requests} against ${one.requests}` },
  ]
}
