/**
 * What people wait for whose lists are long: the first rows of a list that is opened while others are still being copied
 * to a new device, against those of a short one alone; and all entries of a list of 100,000, against fetching and parsing
 * the same rows alone.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import { chromium, type Page } from 'playwright'
import { rowsType } from '#shared/entries/rows'
import { firstPageOf } from '#shared/queries/first-page'
import { findChromium } from '../scripts/chromium.mjs'
import { build } from '../scripts/prepare.mjs'
import { accounts } from '../server/accounts'
import type { SampleName } from '../server/accounts/samples'
import { start } from '../server/server'
import { makeList } from './lists'
import { type Figure, median } from './measure'

const runs = 5
const allEntries = 100_000
const pageLength = 5000

interface Api {
  router: { goToState(name: string, params: object): void }
}

export default async function longLists(): Promise<Figure[]> {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const server = await start({ port: 0, data, client: join(build(), 'client') })
  const url = `http://localhost:${server.port}`
  const browser = await chromium.launch({ executablePath: findChromium() })

  /** On a device that has never been here. */
  async function visit<T>(token: string, run: (page: Page) => Promise<T>): Promise<T> {
    // A new context has no storage of earlier visits, so each run copies everything anew. The
    // cookie signs the page in before it first loads.
    const context = await browser.newContext()
    await context.addCookies([{ name: 'access_token', value: token, url }])
    const page = await context.newPage()
    await page.goto(url)
    await page.waitForFunction(() => 'tavrik' in window && 'tavrikApi' in window)
    const result = await run(page)
    await context.close()
    return result
  }
  const signIn = (name: SampleName) => accounts(server.runtime).signInSample(name)
  // Goes through the router of the loaded app, so that loading the page is not part of what is
  // timed.
  const openList = (page: Page, listId: number) =>
    page.evaluate(
      id => (window as unknown as { tavrikApi: Api }).tavrikApi.router.goToState('list', { listShortId: id }),
      String(listId),
    )
  let copied = 0
  // Serves only to count here. The counter is shared by all visits, which is why they must run one
  // after another and why `timeFirstRows` sets it back to 0 first.
  server.faults.loseEach(request => {
    if (request === 'POST lists/:listAllId/entries/sync') copied++
    return false
  })
  const timeFirstRows = (token: string, listId: number, { isCopying }: { isCopying: boolean }) => {
    copied = 0
    return visit(token, async page => {
      // Before the third page is asked for, and when most lists are there, the device is at rest.
      if (!isCopying) await page.waitForTimeout(2000)
      // Holds the opening back until the third request for a page of entries has reached the
      // server, so copying is surely under way. It would wait forever for an account with too
      // little to copy.
      while (isCopying && copied < 3) await page.waitForTimeout(5)
      const began = performance.now()
      await openList(page, listId)
      // A row counts once its text has a number of one to three digits between spaces, so a row
      // without such text does not stop the clock.
      await page
        .locator('[role=grid] [role=row]')
        .filter({ hasText: / \d{1,3} / })
        .first()
        .waitFor()
      return performance.now() - began
    })
  }
  const timeAll = (token: string, listId: number) =>
    visit(token, async page => {
      await page.waitForTimeout(2000)
      const began = performance.now()
      await openList(page, listId)
      // The grid states its full number of rows here, also of those that are not in the document.
      // While there is no grid the number is NaN, which is never large enough, so the wait goes
      // on. Looking every 50 ms makes the time that much coarser.
      await page.waitForFunction(
        count => Number(document.querySelector('[role=grid]')?.getAttribute('aria-rowcount')) >= count,
        allEntries,
        { polling: 50, timeout: 600_000 },
      )
      return performance.now() - began
    })
  const timeRows = (token: string, listId: number) =>
    visit(token, async page => {
      await page.waitForTimeout(2000)
      const asked = { address: `${url}/api/v1/lists/${listId}/entries/filter`, token, rowsType, allEntries, pageLength }
      // This function runs in the page and sees nothing of the scope around it, so all it needs is
      // handed over as an argument.
      return page.evaluate(
        async ({ address, token, rowsType, allEntries, pageLength, orderBy }) => {
          const headers = { authorization: `Bearer ${token}`, accept: rowsType, 'content-type': 'application/json' }
          const began = performance.now()
          let count = 0
          // One request after another: 100,000 rows in pages of 5000 are 20 requests.
          for (let skip = 0; skip < allEntries; skip += pageLength) {
            const body = JSON.stringify({ orderBy, skip, limit: pageLength })
            const { packed } = await (await fetch(address, { method: 'POST', headers, body })).json()
            for (const { rows } of packed) count += rows.length
          }
          // Fewer rows would make this side look faster than it is, and the ratio worse.
          if (count !== allEntries) throw new Error(`${count} rows came instead of ${allEntries}`)
          return performance.now() - began
        },
        { ...asked, orderBy: firstPageOf(null).orderBy },
      )
    })

  const busy = signIn('mara')
  // Together with the long list this account has 11 lists and 40,000 entries, which keeps its
  // device copying while the list is opened.
  for (const _ of range(10)) await makeList(server.runtime, [busy], 3000)
  const long = await makeList(server.runtime, [busy], 10_000)
  const calm = signIn('jonas')
  const short = await makeList(server.runtime, [calm], 1000)
  const times: [number, number][] = []
  // Both sides take turns, so that a machine that slows down meanwhile slows both.
  for (const _ of range(runs))
    times.push([
      await timeFirstRows(busy, long.listId, { isCopying: true }),
      await timeFirstRows(calm, short.listId, { isCopying: false }),
    ])
  const first = compareTimes('first-rows-10000', times)

  // Belongs to somebody who has no other list, so that nothing else is copied meanwhile.
  const patient = signIn('kenji')
  // Made only after the first rows were timed, so those times are taken without its 100,000
  // entries in the database.
  const longest = await makeList(server.runtime, [patient], allEntries)
  const timesOfAll: [number, number][] = []
  for (const _ of range(3))
    timesOfAll.push([await timeAll(patient, longest.listId), await timeRows(patient, longest.listId)])

  await browser.close()
  // The server has its data in this folder, so it stops before the folder is removed.
  await server.stop()
  rmSync(data, { recursive: true })
  return [first, compareTimes('all-100000', timesOfAll)]
}

/**
 * Divides the medians of both sides instead of taking the median of each pair's ratio: 300 ms
 * against 200 ms gives 1.5.
 */
function compareTimes(name: string, times: readonly [number, number][]): Figure {
  const ours = median(times.map(([own]) => own))
  const plain = median(times.map(([, other]) => other))
  return { name, value: ours / plain, note: `${ours.toFixed(0)} ms against ${plain.toFixed(0)} ms` }
}
