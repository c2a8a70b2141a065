/** What an empty browser fetches until somebody can sign in, and until the sample's home can be used, or its dashboard. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sortBy, sumBy } from 'es-toolkit'
import { chromium, type Page } from 'playwright'
import { findChromium } from '../../scripts/chromium.mjs'
import { build } from '../../scripts/prepare.mjs'
import { accounts } from '../../server/accounts'
import { start } from '../../server/server'
import type { Figure } from '../measure'
import { watchWire } from './wire'

/**
 * Runs in the page before its scripts. What it fetches ahead waits for an idle moment: a dashboard takes long enough to
 * be overtaken by it on a slow machine, and the figure would say how slow that was.
 */
function neverBeIdle(): void {
  Object.assign(globalThis, { requestIdleCallback: () => 0 })
}
/** Copies of lists for times without a connection. The store begins with them after a fixed time, whatever is shown. */
const isCopy = (path: string) => /\/sync$/.test(path.replace(/\?.*/, ''))

export async function measureBytes(isEach: boolean, home: 'folders' | 'dashboard' = 'folders'): Promise<Figure[]> {
  const runs = isEach ? 1 : 5
  // Data in memory gets no sample.
  const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  // As for a team: what is sent to other machines is packed.
  const server = await start({ port: 0, data, client: join(build(), 'client'), isOpen: true })
  const origin = `http://localhost:${server.port}`
  const people = accounts(server.runtime)
  const token = people.signInSample('mara')
  const act = server.runtime.actAs({ user: people.findCaller(token)?.user })
  await act('UPDATE_CURRENT_USER_SETTINGS', {}, { useClassicHomeScreen: home === 'folders' })
  const browser = await chromium.launch({ executablePath: findChromium() })

  async function weigh(
    name: string,
    path: string,
    token: string,
    canBeUsed: (page: Page) => Promise<unknown>,
  ): Promise<Figure & { requests: number }> {
    const figures: (Figure & { requests: number })[] = []
    for (let run = 0; run < runs; run++) {
      // What the service worker fetches ahead does not count.
      const context = await browser.newContext({ serviceWorkers: 'block', locale: 'en' })
      if (token) await context.addCookies([{ name: 'access_token', value: token, url: origin }])
      if (home === 'dashboard') await context.addInitScript(neverBeIdle)
      const page = await context.newPage()
      const wire = watchWire(server.port)
      await page.goto(origin + path)
      await canBeUsed(page)
      const copies = home === 'dashboard' ? wire.answers.filter(({ path }) => isCopy(path)) : []
      const value = wire.getKilobytes() - sumBy(copies, ({ bytes }) => bytes) / 1000
      const files = sortBy(wire.answers, [({ bytes }) => -bytes]).filter(
        answer => !answer.path.endsWith('.woff2') && !copies.includes(answer),
      )
      const largest = files
        .slice(0, isEach ? undefined : 6)
        .map(({ path, bytes }) => `${path.replace(/^.*\/|-[\w-]{8}(?=\.)/g, '')} ${(bytes / 1000).toFixed(1)}`)
      const note = `${files.length} requests: ${largest.join(', ')}`
      figures.push({ name, value, note, requests: files.length })
      wire.stop()
      await context.close()
    }
    return sortBy(figures, ['value'])[Math.floor(runs / 2)] as (typeof figures)[number]
  }

  try {
    if (home === 'dashboard') {
      const weight = await weigh('dashboard-kb', '/', token, page =>
        Promise.all([
          page
            .getByRole('region', { name: 'Task status by list' })
            .getByRole('button', { name: /^Rebrand/ })
            .first()
            .waitFor(),
          page.getByRole('treeitem').first().waitFor(),
        ]),
      )
      return [weight, { name: 'dashboard-requests', value: weight.requests }]
    }
    return [
      await weigh('sign-in-kb', '/login', '', page => page.getByLabel('Password', { exact: true }).click()),
      await weigh('home-kb', '/', token, page =>
        Promise.all([
          page.getByRole('main').getByRole('link', { name: 'Rebrand' }).first().waitFor(),
          page.getByRole('treeitem').first().waitFor(),
        ]),
      ),
    ]
  } finally {
    await browser.close()
    await server.stop()
    rmSync(data, { recursive: true })
  }
}
