/** How a table is arranged belongs to its saved view. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { viewTypes } from '#shared/views/view-types'
import { openList } from '../server/lists/testing'
import { browser, client, maxTestWaitMs, tokenCookieFor } from './testing'

const headerOn = (page: Page) => page.getByRole('columnheader').filter({ hasText: 'Status' })
const widthOn = async (page: Page) => Math.round((await headerOn(page).boundingBox())?.width ?? 0)

async function widen(page: Page, by: number): Promise<void> {
  // Until it stands still.
  await headerOn(page).hover()
  const { x, y, width, height } = (await headerOn(page).boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  await page.mouse.move(x + width - 1, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width - 1 + by, y + height / 2, { steps: 4 })
  await page.mouse.up()
}

test('a column that was widened stays so for everybody; who only reads widens it for himself, and is told of a view that he can’t see, not of one in the next list', async ({
  onTestFinished,
}) => {
  const { ask, list, listId, workspaceId, url, share, signInSample, field, runtime } = await openList({ client })
  const user = await ask('GET auth/currentuser')
  await runtime.actAs({ user })('CREATE_LIST_ENTRY', { listId, uuid: crypto.randomUUID() }, {})
  const { shortId } = await ask('GET lists/:listAllId', list)
  async function visit(token: string): Promise<Page> {
    const context = await browser.newContext({ locale: 'en', viewport: { width: 1600, height: 900 } })
    onTestFinished(() => context.close())
    context.setDefaultTimeout(maxTestWaitMs)
    const page = await context.newPage()
    await context.addCookies([tokenCookieFor(url, token)])
    await page.goto(`${url}/c/${shortId}/tasks`)
    await headerOn(page).waitFor()
    return page
  }
  const readSaved = async () =>
    (await ask('GET users/me/lists/:listAllId/views', list)).map(({ settings }) => settings[field('stage').uuid])
  const mara = await visit(signInSample('mara'))
  const jonas = await visit((await share('jonas', 'readOnlyListUser')).token)
  const width = (await widthOn(mara)) + 80

  await widen(mara, 80)
  await expect.poll(readSaved).toMatchObject([{ width: `${width}px` }])
  await expect.poll(() => widthOn(jonas)).toBe(width)
  await mara.reload()
  await expect.poll(() => widthOn(mara)).toBe(width)

  await jonas.evaluate(() => {
    const { dispatch } = tavrik
    tavrik.dispatch = (...given) => {
      if (given[0].action === 'UPDATE_LIST_VIEW') document.title = 'sent'
      return dispatch(...given)
    }
  })
  await widen(jonas, 50)
  await expect.poll(() => widthOn(jonas)).toBe(width + 50)
  // Its answer comes behind the one that decides whether he may save.
  await jonas.evaluate(listId => tavrik.currentUser().hasPermissions({ listId, permissions: ['getList'] }), listId)
  expect(await jonas.title()).not.toBe('sent')

  const next = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Next', resourceType: 'taskList' },
    { workspaceAllId: workspaceId },
  )
  const [view] = await ask('GET users/me/lists/:listAllId/views', { listAllId: next.id })
  await mara.evaluate(address => {
    history.pushState({}, '', address)
    dispatchEvent(new PopStateEvent('popstate'))
  }, `/c/${next.shortId}/next?v=${view?.shortId}`)
  await expect.poll(() => mara.title()).toContain('Next')
  await headerOn(mara).waitFor()
  await mara.evaluate(listId => tavrik.currentUser().hasPermissions({ listId, permissions: ['getList'] }), listId)
  expect(await mara.getByText('a view that you can’t see').count()).toBe(0)

  const own = { name: 'Mine', type: viewTypes.LIST, isPublic: false }
  const uuid = crypto.randomUUID()
  await runtime.actAs({ user })('CREATE_LIST_VIEW', { listId, uuid }, own)
  await jonas.goto(`${url}/c/${shortId}/tasks?v=${uuid}`)
  await jonas.getByText('a view that you can’t see').waitFor()
})
