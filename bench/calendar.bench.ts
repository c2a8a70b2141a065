/** What the endless month of a calendar asks for and holds while somebody scrolls two years back and forth. */
import type { Page } from 'playwright'
import type { NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { dayLength } from '#shared/dates/zones'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readElements } from '../server/elements/elements'
import type { Figure } from './measure'
import { keepOffline, openApp } from './reads/app'

const weeks = 104

/** One a week, so that whoever scrolls past sees whether they came. */
async function makeList({
  act,
  runtime,
}: Awaited<ReturnType<typeof openApp>>): Promise<{ listId: number; address: string }> {
  const { id: workspaceId } = await act('CREATE_WORKSPACE', {}, { name: 'Measured' })
  const payload = { name: 'Calendar', resourceType: 'database', workspaceId }
  const { id, shortId } = (await act('CREATE_LIST', {}, payload as never)) as List
  const listId = id as number
  const field = { name: 'Date', elementcategory: elementcategoriesByName.Date.id }
  const date = (await act('CREATE_LIST_ELEMENT', { listId, uuid: createUUID() }, field)) as ListElement
  const title = readElements(runtime.database, listId).find(({ isPrimary }) => isPrimary) as ListElement
  const entries = Array.from(
    { length: weeks + 60 },
    (_, week): NewEntry => ({
      uuid: createUUID(),
      ...toValue(`${title.uuid}_text`, `Week ${week}`),
      ...toValue(`${date.uuid}_date`, new Date(Date.now() - week * 7 * dayLength).toISOString().slice(0, 10)),
    }),
  )
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries })
  const view = { name: 'Month', type: viewTypes.CALENDAR, settings: { view: 'month' }, isPublic: true }
  const made = await act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, view)
  return { listId, address: `/c/${shortId}/calendar?v=${(made as { shortId?: string }).shortId}` }
}

/** The month of each question, and the most weeks that were in the page at once. */
async function scrollAndWatch(page: Page, address: string): Promise<{ asked: number[]; most: number }> {
  const asked: number[] = []
  await page.exposeFunction('noteMonth', (start: number) => asked.push(start))
  await page.evaluate(path => {
    let { globalEntries } = tavrik
    const noting: typeof globalEntries = () => {
      const loaders = globalEntries()
      return {
        ...loaders,
        loadForCalendarView(question) {
          Reflect.get(window, 'noteMonth')(Reflect.get(question.range, 'start'))
          return loaders.loadForCalendarView(question)
        },
      }
    }
    // The calendar brings code with which the store is put together anew.
    Object.defineProperty(tavrik, 'globalEntries', { get: () => noting, set: made => (globalEntries = made) })
    history.pushState(null, '', path)
    dispatchEvent(new PopStateEvent('popstate'))
  }, address)
  const title = page.locator('.tavrik-calendar__title')
  const seen = (week: number) => page.getByText(`Week ${week}`, { exact: true })
  await seen(0).waitFor()
  const box = await page.locator('.tavrik-calendar-month').boundingBox()
  await page.mouse.move((box?.x ?? 0) + 300, (box?.y ?? 0) + 300)
  const began = await title.innerText()
  let most = 0
  const scroll = async (way: 1 | -1, week: number) => {
    while (!(await seen(week).isVisible())) {
      await page.mouse.wheel(0, way * 240)
      await page.waitForTimeout(50)
      most = Math.max(most, await page.locator('.tavrik-calendar-month .tavrik-calendar-week').count())
    }
  }
  await scroll(-1, weeks)
  if ((await title.innerText()) === began) throw new Error('The title did not follow')
  await scroll(1, 0)
  return { asked, most }
}

export default async function calendar(): Promise<Figure[]> {
  const app = await openApp()
  const { listId, address } = await makeList(app)
  const { asked, most } = await app.visit(async page => {
    // While a list arrives on the device, what is shown of it is asked for anew.
    await keepOffline(page, [listId])
    return scrollAndWatch(page, address)
  })
  await app.close()
  const months = new Set(asked).size
  if (months < 20) throw new Error(`Only ${months} months were asked for`)
  return [
    { name: 'month-repeats', value: asked.length - months, note: `${months} months asked for` },
    { name: 'weeks-in-page', value: most },
  ]
}
