/**
 * What a dashboard costs: how much more its figures weigh on their way from the store to the page when there are a
 * hundred times as many entries, and how much the default one fetches.
 */
import { chromium } from 'playwright'
import type { List } from '#contract/lists'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { findChromium } from '../scripts/chromium.mjs'
import { readElements } from '../server/elements/elements'
import type { Figure } from './measure'
import { openApp } from './reads/app'
import { measureBytes } from './start/bytes'

/** What the page knows and node.js does not. */
interface StorePort {
  port: { addEventListener(name: 'message', listener: (event: { data: unknown }) => void): void }
}
/**
 * Typed by hand because weighMessages and the callback given to page.evaluate run in the browser
 * but are compiled here. The property received exists once weighMessages has run.
 */
declare const window: { received: number; SharedWorker: new (...given: unknown[]) => StorePort }

/** Runs in the page before its scripts: adds up what the store sends. */
function weighMessages(): void {
  // An init script runs anew in each document that loads, so a reload starts the sum at zero
  // again.
  window.received = 0
  // The subclass takes the place of the constructor before the page's own scripts can reach it, so
  // a worker they open through window.SharedWorker is counted from its first message.
  window.SharedWorker = class extends window.SharedWorker {
    constructor(...given: unknown[]) {
      super(...given)
      // A listener added this way leaves the page's own handler alone. It does not start the port
      // either: that remains with the page.
      this.port.addEventListener('message', ({ data }) => {
        // Counts the characters of the message as JSON. JSON.stringify gives undefined for data it
        // cannot write, such as undefined itself, and that adds zero instead of turning the sum
        // into NaN.
        window.received += JSON.stringify(data)?.length ?? 0
      })
    }
  }
}

const makeWidgets = () => {
  const ofAll = { sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] } }
  const counts = { ...ofAll, aggregateByKey: 'count', virtualFilterTree: {} }
  // The null stands for charts that group by one level. The first chart below names its second
  // level after the spread, so its value wins.
  const chart = { ...counts, groupByLevel2ElementKey: null, chartTypeKey: 'bar' }
  const widgets = [
    { type: 'aggregation', settings: { ...ofAll, aggregateBy: 'count', virtualFilterTree: {} } },
    { type: 'progressRing', settings: ofAll },
    { type: 'chart', settings: { ...chart, groupByLevel1ElementKey: 'listId', groupByLevel2ElementKey: 'taskStatus' } },
    { type: 'chart', settings: { ...chart, groupByLevel1ElementKey: 'taskStatus' } },
    { type: 'monthOverview', settings: { ...ofAll, virtualFilterTree: {} } },
  ]
  // Three widgets to a row, each 4 columns wide and 300 high: index 4 gets offsetColumns 4 and
  // offsetTop 300. The titles carry the index because weighFigures finds the widgets by them.
  return widgets.map((widget, index) => ({
    ...widget,
    uuid: createUUID(),
    title: `Widget ${index}`,
    columns: 4,
    height: 300,
    offsetColumns: (index % 3) * 4,
    offsetTop: Math.floor(index / 3) * 300,
  }))
}

/**
 * Opens an app of its own for each call, so the two counts do not share data. The count has to be
 * a multiple of 500, since entries are written in whole batches and the page is then searched for
 * exactly this number.
 */
async function weighFigures(count: number): Promise<number> {
  const app = await openApp()
  const { id: workspaceId } = await app.act('CREATE_WORKSPACE', {}, { name: 'Studio' })
  const given = { name: 'Launch', resourceType: 'taskList', workspaceId: workspaceId as number }
  const listId = ((await app.act('CREATE_LIST', {}, given)) as List).id
  const uuidOf = (role: string) =>
    readElements(app.runtime.database, listId).find(({ resourceRole }) => resourceRole === role)?.uuid
  const title = uuidOf('title')
  const dueDate = uuidOf('dueDate')
  // Spreads the dates from 30 days ago (index 0) to 29 days ahead (index 59), then begins again.
  // The index is that within the batch, so the batches have the same spread however many there
  // are.
  const dayOf = (index: number) => new Date(Date.now() + ((index % 60) - 30) * 86_400_000).toISOString().slice(0, 10)
  for (let start = 0; start < count; start += 500) {
    const entries = Array.from({ length: 500 }, (_, index) => ({
      uuid: createUUID(),
      ...toValue(`${title}_text`, `Task ${start + index}`),
      ...toValue(`${dueDate}_date`, dayOf(index)),
    }))
    await app.act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries })
  }
  const projectsDashboardWidgets = makeWidgets()
  // Stored before the browser opens, so that the first load already shows these widgets and no
  // earlier dashboard adds to the sum.
  await app.act('UPDATE_CURRENT_USER_SETTINGS', {}, { useClassicHomeScreen: false, projectsDashboardWidgets })

  const browser = await chromium.launch({ executablePath: findChromium() })
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 }, serviceWorkers: 'block' })
  const address = `http://localhost:${app.port}`
  await context.addCookies([{ name: 'access_token', value: app.token, url: address }])
  // Has to be registered before the page goes to the address, or the worker would be open before
  // its messages are counted.
  await context.addInitScript(weighMessages)
  const page = await context.newPage()
  await page.goto(address)
  const figure = page.getByRole('region', { name: 'Widget 0' })
  // The first widget shows the plain count, written as in English: 50000 is looked for as 50,000.
  // Its appearance tells that the figures have come from the full list.
  await figure.getByText(count.toLocaleString('en')).waitFor({ timeout: 120_000 })
  // The two charts, by their index in makeWidgets. A chart counts as drawn once it has a button
  // whose name ends in a colon and a number.
  for (const name of ['Widget 2', 'Widget 3'])
    await page
      .getByRole('region', { name })
      .getByRole('button', { name: /: [\d,.]+$/ })
      .first()
      .waitFor()
  const received = await page.evaluate(() => window.received)
  await browser.close()
  await app.close()
  return received
}

/** With `each`: every file of the default one, measured once. */
export default async function dashboards(args: string[]): Promise<Figure[]> {
  // Leaves before the two weighings, which need many entries and say nothing about single files.
  if (args.includes('each')) return measureBytes(true, 'dashboard')
  const few = await weighFigures(500)
  const many = await weighFigures(50_000)
  // A ratio, so 1 means that a hundred times the entries send no more to the page.
  return [
    { name: 'dashboard-bytes', value: many / few, note: `${many} against ${few} bytes` },
    ...(await measureBytes(false, 'dashboard')),
  ]
}
