/** A list that is too long to be kept on a device unasked. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sumBy } from 'es-toolkit'
import { expect, onTestFinished, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { makeList } from '../bench/lists'
import { keepOffline } from '../bench/reads/app'
import { watchTraffic } from '../bench/reads/traffic'
import { accounts } from '../server/accounts'
import { start } from '../server/server'
import { browser, client, maxTestWaitMs, tokenCookieFor } from './testing'

test('12,000 entries are all there without the server, and once it is back only what has changed is fetched', {
  timeout: 600_000,
}, async () => {
  const data = await mkdtemp(join(tmpdir(), 'tavrik-long-list-'))
  let server = await start({ port: 0, data, client })
  const { port } = server
  const traffic = watchTraffic(port)
  const context = await browser.newContext({ locale: 'en' })
  context.setDefaultTimeout(maxTestWaitMs)
  onTestFinished(async () => {
    traffic.stop()
    await context.close()
    await server.stop()
    await rm(data, { recursive: true })
  })
  const token = accounts(server.runtime).signInSample('mara')
  const actNow = () => server.runtime.actAs({ user: accounts(server.runtime).findCaller(token)?.user })
  const { listId, key, uuids } = await makeList(server.runtime, [token], 12_000)
  const [first, second, last] = [uuids[0], uuids[1], uuids.at(-1)] as [string, string, string]
  const rename = (uuid: string, title: string) => actNow()('UPDATE_LIST_ENTRY', { listId, uuid }, toValue(key, title))
  for (const [uuid, title] of Object.entries({ [first]: 'The first', [second]: 'The second', [last]: 'The very last' }))
    await rename(uuid, title)
  await actNow()('UPDATE_LIST', { id: listId }, { name: 'Whole archive' })

  const page = await context.newPage()
  const row = (title: string) => page.getByRole('row').filter({ hasText: title })
  const countHeld = () => page.evaluate(async listId => (await tavrik.entries({ listId }).loadAll()).length, listId)
  await context.addCookies([tokenCookieFor(`http://localhost:${port}`, token)])
  await page.goto(`http://localhost:${port}/`)
  await page.waitForFunction(() => 'tavrik' in window)
  // Not in the question above, which is asked once only where its answer takes time.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  await page.getByRole('link', { name: 'Whole archive' }).first().click()
  await row('The first').waitFor()

  // As long as it is not kept here, the open list asks what has changed.
  // The first question reaches back to before the list was opened, when all entries were new.
  // On a busy machine what the list opens with may come later still.
  let count = 0
  async function askAboutNextChange(): Promise<string[]> {
    await expect.poll(() => traffic.isQuietFor(3000)).toBe(true)
    traffic.take()
    const title = `The second, ${++count}`
    await rename(second, title)
    await row(title).waitFor()
    // The chat of the list asks for its last word, too.
    return traffic.take().flatMap(({ request }) => (request === `GET lists/${listId}/activities` ? [] : request))
  }
  await askAboutNextChange()
  await expect.poll(askAboutNextChange).toEqual([`GET lists/${listId}/recently-changed-resources`])

  await keepOffline(page, [listId])
  const bytesOfAll = sumBy(traffic.take(), ({ request, bytes }) =>
    request === `POST lists/${listId}/entries/sync` ? bytes : 0,
  )

  await server.stop()
  await page.reload()
  await row('The first').waitFor()
  expect(await countHeld()).toBe(12_000)
  // The store has never needed the code for this before.
  const found = await page.evaluate(() =>
    tavrik.globalEntries().search({ query: 'the very last', loadFromCache: true, limit: 1 }),
  )
  expect(found.listEntries.map(({ uuid }) => uuid)).toEqual([last])
  await page.getByRole('searchbox').fill('very last')
  await row('The very last').waitFor()
  await page.getByRole('searchbox').fill('')

  // Others go on working, where this browser does not get to.
  server = await start({ port: 0, data })
  await rename(first, 'Still the first')
  await actNow()('DEPRECATE_LIST_ENTRY', { listId, uuid: second }, {})
  await actNow()('DELETE_LIST_ENTRY', { listId, uuid: second }, {})
  await server.stop()
  traffic.take()
  server = await start({ port, data, client })

  await row('Still the first').waitFor()
  await row('The second').waitFor({ state: 'detached' })
  expect(await countHeld()).toBe(11_999)
  const ofEntries = traffic.take().filter(({ request }) => request.includes('entries'))
  expect(new Set(ofEntries.map(({ request }) => request))).toEqual(
    new Set([`POST lists/${listId}/entries/sync`, `POST lists/${listId}/deleted-entries/sync`]),
  )
  expect(sumBy(ofEntries, ({ bytes }) => bytes)).toBeLessThan(bytesOfAll / 100)
})
