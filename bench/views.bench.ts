/** What the views of a list with 100,000 entries cost the page, in the real app. */

import { chunk } from 'es-toolkit'
import type { CDPSession, Page } from 'playwright'
import type { NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readElements } from '../server/elements/elements'
import { entries as manyEntries, stages } from './entries'
import { type Figure, median } from './measure'
import { openApp } from './reads/app'
import { watchFrames } from './views/frames'
import { longestTask } from './views/tasks'

type App = Awaited<ReturnType<typeof openApp>>

interface Measured {
  list: List
  views: Readonly<Record<'grouped' | 'plain' | 'cards', string>>
  number: ListElement
  first: string
}

async function makeList({ act, runtime }: App, workspaceId: number, count: number): Promise<Measured> {
  const list = (await act('CREATE_LIST', {}, { name: `${count}`, resourceType: 'database', workspaceId })) as List
  const listId = list.id
  const add = (name: string, type: 'Categories' | 'Number', elementData?: object) =>
    act(
      'CREATE_LIST_ELEMENT',
      { listId, uuid: createUUID() },
      { name, elementcategory: elementcategoriesByName[type].id, elementData },
    ) as unknown as Promise<ListElement>
  const title = readElements(runtime.database, listId).find(({ isPrimary }) => isPrimary) as ListElement
  const stage = await add('Stage', 'Categories', {
    predefinedCategories: stages.map(name => ({ name, colorHex: '#0091ff' })),
  })
  const number = await add('Hours', 'Number')
  const categories = new Map(stage.elementData?.predefinedCategories?.map(({ id, name }) => [name, id]))
  const entries = manyEntries(count).map(
    (entry): NewEntry => ({
      uuid: entry.id,
      ...toValue(`${title.uuid}_text`, entry.title),
      ...toValue(`${stage.uuid}_categories`, [categories.get(entry.stage) as number]),
      ...toValue(`${number.uuid}_number`, entry.number),
    }),
  )
  for (const some of chunk(entries, 10_000)) await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: some })
  const view = async (name: string, type: 0 | 5, settings = {}) => {
    const made = await act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { name, type, settings, isPublic: true })
    return (made as { shortId?: string }).shortId as string
  }
  return {
    list,
    number,
    first: entries[0]?.uuid as string,
    views: {
      grouped: await view('Grouped', viewTypes.TABLE, { groupBy: [stage.uuid] }),
      plain: await view('Plain', viewTypes.TABLE),
      cards: await view('Cards', viewTypes.LIST),
    },
  }
}

/** Until all entries are there. */
async function openView(page: Page, { list }: Measured, view: string, row: string): Promise<void> {
  await page.evaluate(address => {
    history.pushState(null, '', address)
    dispatchEvent(new PopStateEvent('popstate'))
  }, `/c/${list.shortId}/list?v=${view}`)
  await page.waitForSelector(row)
  // Whatever is not there yet has no height.
  await page.waitForFunction(
    count => [...document.querySelectorAll('.ui-scroll')].some(({ scrollHeight }) => scrollHeight > count * 30),
    Number(list.name),
    { timeout: 120_000 },
  )
  await page.waitForTimeout(2000)
}

const busyTime = async (devtools: CDPSession) =>
  ((await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) *
  1000

/** Milliseconds of the page's thread for one new number, without what it does anyway. */
async function timeOfChange(page: Page, { list, first, number }: Measured): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const during = async (action: () => Promise<unknown>) => {
    const before = await busyTime(devtools)
    await action()
    await page.waitForTimeout(500)
    return (await busyTime(devtools)) - before
  }
  const times: number[] = []
  for (let value = 1; value <= 9; value++) {
    const idle = await during(async () => {})
    const change = { listId: list.id, uuid: first, values: toValue(`${number.uuid}_number`, value) }
    const busy = await during(() =>
      page.evaluate(({ values, ...entry }) => tavrik.dispatch(tavrik.entry(entry).update(values)), change),
    )
    times.push(busy - idle)
  }
  return median(times)
}

async function searchTime(page: Page): Promise<number> {
  const field = page.getByPlaceholder('Search in this list')
  const times: number[] = []
  for (let run = 0; run < 3; run++) {
    times.push(
      await longestTask(page, async () => {
        await field.click()
        await page.keyboard.type('invoice', { delay: 150 })
        await page.waitForTimeout(800)
      }),
    )
    await field.fill('')
    await page.waitForTimeout(1000)
  }
  return median(times)
}

const row = '.tavrik-table-view-body-row'
const against = (own: number, other: number, unit = 'ms'): Omit<Figure, 'name'> => ({
  value: own / other,
  note: `${own.toFixed(1)} ${unit} against ${other.toFixed(1)} ${unit}`,
})

/** Each can be named, to be taken alone: `npm run bench -- views search-key`. */
const figures: Readonly<
  Record<string, (page: Page, make: (count: number) => Promise<Measured>) => Promise<Omit<Figure, 'name'>>>
> = {
  async 'grouped-change'(page, make) {
    const timeIn = async (list: Measured) => {
      await openView(page, list, list.views.grouped, row)
      return timeOfChange(page, list)
    }
    return against(await timeIn(await make(100_000)), await timeIn(await make(200)))
  },
  async 'search-key'(page, make) {
    const timeIn = async (list: Measured) => {
      await openView(page, list, list.views.plain, row)
      return searchTime(page)
    }
    return against(await timeIn(await make(100_000)), await timeIn(await make(1000)))
  },
  async 'cards-in-page'(page, make) {
    const list = await make(100_000)
    await openView(page, list, list.views.cards, '.tavrik-badge')
    return { value: (await watchFrames(page, '.tavrik-list-view .ui-virtual-scroller', '.tavrik-badge')).most }
  },
  async 'scroll-p95'(page, make) {
    const list = await make(100_000)
    await openView(page, list, list.views.plain, row)
    const ours = await watchFrames(page, '.tavrik-table-view__grid')
    const plain = await watchFrames(page, 'plain')
    return against(ours.p95, plain.p95, 'ms between frames')
  },
}

export default async function views(names: string[]): Promise<Figure[]> {
  const app = await openApp()
  const { id: workspaceId } = await app.act('CREATE_WORKSPACE', {}, { name: 'Measured' })
  const lists = new Map<number, Promise<Measured>>()
  const make = (count: number) => {
    const list = lists.get(count) ?? makeList(app, workspaceId as number, count)
    lists.set(count, list)
    return list
  }
  const taken: Figure[] = []
  for (const [name, take] of Object.entries(figures)) {
    if (names.length && !names.includes(name)) continue
    taken.push({ name, ...(await app.visit(page => take(page, make))) })
  }
  await app.close()
  return taken
}
