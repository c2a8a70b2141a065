/** What it takes to open an agenda over many lists on a device that has none of them. */
import { chromium } from 'playwright'
import type { List } from '#contract/lists'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { findChromium } from '../scripts/chromium.mjs'
import { readElements } from '../server/elements/elements'
import type { Figure } from './measure'
import { openApp, until } from './reads/app'

const listCount = 50
const tasksPerList = 4

export default async function personal(): Promise<Figure[]> {
  const app = await openApp()
  const { id: workspaceId } = await app.act('CREATE_WORKSPACE', {}, { name: 'Many lists' })
  const date = new Date().toISOString().slice(0, 10)
  for (let number = 0; number < listCount; number++) {
    const given = { name: `List ${number}`, resourceType: 'taskList', workspaceId: workspaceId as number }
    const { id } = (await app.act('CREATE_LIST', {}, given)) as List
    const listId = id as number
    const uuidOf = (role: string) =>
      readElements(app.runtime.database, listId).find(({ resourceRole }) => resourceRole === role)?.uuid
    const title = uuidOf('title')
    const dueDate = uuidOf('dueDate')
    const entries = Array.from({ length: tasksPerList }, (_, task) => ({
      uuid: createUUID(),
      ...toValue(`${title}_text`, `Task ${task} of ${number}`),
      ...toValue(`${dueDate}_date`, date),
    }))
    await app.act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries })
  }
  const view = { name: 'Fifty lists', type: viewTypes.USER_AGENDA }
  await app.act('CREATE_USER_VIEW', { uuid: createUUID() }, view)
  // A home without entries of its own.
  await app.act('UPDATE_CURRENT_USER_SETTINGS', {}, { useClassicHomeScreen: true })

  // Without a shared worker, whose requests no browser tells of.
  const browser = await chromium.launch({ executablePath: findChromium() })
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } })
  const address = `http://localhost:${app.port}`
  await context.addCookies([{ name: 'access_token', value: app.token, url: address }])
  await context.addInitScript(() => Reflect.deleteProperty(window, 'SharedWorker'))
  // The device would fetch them all by itself, sooner or later.
  await context.route('**/entries/sync', route => route.abort())
  const page = await context.newPage()
  const asked: string[] = []
  const copied = new Set<string>()
  page.on('request', request => {
    const { pathname } = new URL(request.url())
    if (/\/lists\/\d+\/views$/.test(pathname)) copied.add(pathname)
    if (/^\/api\/.*\/entries(?!\/sync)/.test(pathname)) asked.push(pathname)
  })
  await page.goto(address)
  const link = page.getByRole('link', { name: view.name })
  await link.waitFor({ timeout: 120_000 })
  asked.length = 0
  await link.click()
  await page
    .getByText(/^Task 0 of/)
    .first()
    .waitFor({ timeout: 60_000 })
  // The fields and views of each list still come to the device, and none of them may set off the same question again.
  await until(() => copied.size === listCount)
  await page.waitForTimeout(2000)
  await browser.close()
  await app.close()
  return [{ name: 'agenda-requests', value: asked.length, note: [...new Set(asked)].join(', ') }]
}
