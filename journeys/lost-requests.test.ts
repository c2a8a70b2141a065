/** The screens of the sample workspace on bad lines: one request in five gets no answer. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page, Request } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { makeRandom } from '#shared/utils/random'
import { openApp } from './testing'

const shareButton = '[data-onboarding-anchor-id="tavrik-navigation-bar:list-users"]'

/** The scripts that are on their way to each page. Until then their parts show nothing, not even that they load. */
const awaited = new WeakMap<Page, Set<Request>>()
async function noteScripts(page: Page): Promise<void> {
  const requests = new Set<Request>()
  awaited.set(page, requests)
  // Nobody is told when the one of the store's thread has come.
  const isOfPage = (request: Request) => request.resourceType() === 'script' && !request.url().includes('worker')
  page.on('request', request => isOfPage(request) && requests.add(request))
  page.on('requestfinished', request => requests.delete(request))
  page.on('requestfailed', request => requests.delete(request))
}

/** Without the time of day, which goes on: a calendar leaves out the hour that the line of the present stands on. */
const withoutTimes = (text: string) => text.replace(/\b\d+(:\d+)?\s[AP]M\b|\d+:\d+/g, '')

/** The way to share a list comes last. */
async function readScreen(page: Page): Promise<{ text: string; isWaiting: boolean }> {
  const texts = await page.locator('main').allInnerTexts()
  const waiting = await page.locator('[aria-busy=true], .ui-skeleton, .ui-skeleton-row').count()
  const beside = new URL(page.url()).pathname.startsWith('/c/') ? [shareButton] : []
  const areBesideThere = await Promise.all(beside.map(each => page.locator(each).first().isVisible()))
  const isWaiting = waiting > 0 || areBesideThere.includes(false) || awaited.get(page)?.size !== 0
  return { text: withoutTimes(texts.join(' ')).replace(/\s+/g, ' ').trim(), isWaiting }
}
const tellsOfGaps = (text: string) => /could not be loaded|Not available offline|Try again/.test(text)

/** Once nothing moves for a moment. */
async function settle(page: Page): Promise<string> {
  let last = ''
  await expect
    .poll(async () => {
      await page.waitForTimeout(700)
      // On a busy machine that is no time at all.
      await page.evaluate(() => new Promise(resolve => requestIdleCallback(resolve)))
      const { text, isWaiting } = await readScreen(page)
      const isSettled = text !== '' && text === last && !isWaiting
      last = text
      return isSettled
    })
    .toBe(true)
  return last
}

/**
 * One in five is lost: always the same ones for a seed, in whichever order they arrive. Requests of a kind differ by
 * their count.
 */
function loseSome(seed: number): (request: string) => boolean {
  const counts = new Map<string, number>()
  return request => {
    const count = counts.get(request) ?? 0
    counts.set(request, count + 1)
    const number = Array.from(request).reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 1_000_003, seed)
    return makeRandom(number + 7919 * count).next() < 0.2
  }
}

/** With the sample workspace. */
async function openSample() {
  const data = await mkdtemp(join(tmpdir(), 'tavrik-lost-'))
  onTestFinished(() => rm(data, { recursive: true }))
  return openApp({ data })
}

test('after a short outage on the first visit all that was on its way comes, and every screen and dialog opens', async () => {
  const app = await openSample()
  const page = await app.visit('/home')
  await page.getByRole('heading', { name: 'Kestrel Coffee' }).waitFor()
  app.faults.cut(true)
  const create = page.getByRole('main').getByRole('button', { name: 'Create' }).first()
  await create.click()
  await page.getByText('Not available offline').first().waitFor()
  app.faults.cut(false)

  await create.click()
  await page.getByRole('dialog').getByText('Task list', { exact: true }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('link', { name: 'Rebrand' }).first().click()
  await page.getByText('Wordmark, round three').waitFor()
  await page.locator(shareButton).waitFor()
})

test.each([
  ['all requests', /^(?!PUT users\/me\/settings)/],
  ['the question who is there', /auth\/currentuser/],
  ['the question for organizations', /users\/me\/organizations/],
])(
  'a new device that loses %s for its first seconds never says that there is nothing, and then shows all',
  async (_case, lost) => {
    const app = await openSample()
    const screens = { '/home': 'Harbour Street café', '/my-team': 'Typeface licence for print and web' }
    for (const [path, shown] of Object.entries(screens)) {
      app.faults.loseEach(request => lost.test(request))
      const page = await app.visit(path)
      for (const end = Date.now() + 8000; Date.now() < end; await page.waitForTimeout(200))
        expect((await readScreen(page)).text).not.toMatch(/No (folders|projects|lists|open assignments)/)
      app.faults.loseEach(() => false)
      await page.getByRole('main').getByText(shown).first().waitFor()
      await page.context().close()
    }
  },
)

test('each screen shows all, or names what is missing, and heals by itself', async () => {
  const app = await openSample()
  const ask = app.signIn()
  const lists = (await ask('GET users/me/workspacesWithLists')).flatMap(({ lists }) => lists ?? [])
  const personal = await ask('GET users/me/views')
  const paths = [
    ...['/dashboard', '/my-team', '/forms'],
    ...personal.map(({ shortId }) => `/u/${shortId}`),
    ...lists.slice(0, 2).map(({ shortId }) => `/c/${shortId}`),
  ]
  // The first visit of all tells when this person's weeks begin: "Done this week" counts anew then, maybe between two looks.
  const first = await app.visit('/home')
  await expect.poll(async () => (await ask('GET auth/currentuser')).settings?.startOfTheWeek).toBeTruthy()
  await first.context().close()

  const problems: string[] = []
  for (const [seed, path] of paths.entries()) {
    const good = await app.visit(path, {}, noteScripts)
    const whole = await settle(good)
    await good.context().close()

    app.faults.loseEach(loseSome(seed))
    const bad = await app.visit(path, {}, noteScripts)
    const shown = await settle(bad)
    if (shown !== whole && !tellsOfGaps(shown))
      problems.push(`${path} shows a part as the whole: ${shown}\ninstead of: ${whole}`)
    app.faults.loseEach(() => false)
    await expect
      .poll(async () => (await readScreen(bad)).text)
      .toBe(whole)
      .catch(error => problems.push(`${path} does not heal: ${error}`))
    await bad.context().close()
  }
  expect(problems).toEqual([])
})

test('a question whose requests get lost names what it could not find out, and finds out once they arrive', async () => {
  const app = await openSample()
  const page = await app.visit('/home', { viewport: { width: 1400, height: 900 } })
  const main = page.getByRole('main')
  const dialog = page.getByRole('dialog')
  await main.getByRole('link', { name: 'Rebrand' }).first().waitFor()

  app.faults.loseEach(request => /dependents|GET users$/.test(request))
  await main.getByRole('button', { name: 'More about Rebrand' }).first().click()
  await page.getByRole('menuitem', { name: 'Archive', exact: true }).click()
  await page.getByText('It could not be found out what else depends on it.').waitFor()
  await page.keyboard.press('Escape')

  await main.getByRole('link', { name: 'Rebrand' }).first().click()
  await page.locator(shareButton).click()
  await page.getByRole('button', { name: 'Add member' }).click()
  await page.getByRole('combobox').pressSequentially('Amira')
  await dialog.getByText('This could not be loaded').waitFor()
  expect(await dialog.getByText('Invite Amira').count()).toBe(0)
  app.faults.loseEach(() => false)
  await dialog.getByRole('option', { name: /^Amira Haddad/ }).waitFor()
})
