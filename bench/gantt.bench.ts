/** What a timeline costs the page while a bar is dragged and when a date changes, in a long plan and in a short one. */
import { chunk } from 'es-toolkit'
import type { CDPSession, Page } from 'playwright'
import type { NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { dayAt, writeDay } from '#shared/dates/zones'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { makeRandom } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readElements } from '../server/elements/elements'
import { type Figure, median } from './measure'
import { openApp } from './reads/app'

type App = Awaited<ReturnType<typeof openApp>>

/**
 * What makePlan leaves for the measurements: the list and view to open, the date to change, and
 * the rows to wait for.
 */
interface Plan {
  list: List
  view: string
  date: ListElement
  rows: number
  /** Of a bar that is in sight when the view opens. */
  dragged: string
}

/**
 * Rows in a branch: nine children and then their parent, which stands at places 9, 19, 29 and so
 * on.
 */
const branch = 10

/** Every tenth row is a parent of those before it, of whom five wait for another. All begin within half a year. */
async function makePlan({ act, runtime }: App, workspaceId: number, rows: number): Promise<Plan> {
  // The seed is the number of rows, so a plan of the same length has the same shape each time. Its
  // dates still move with the present day.
  const random = makeRandom(rows)
  const today = dayAt(Date.now())
  const list = (await act('CREATE_LIST', {}, { name: `${rows} rows`, resourceType: 'project', workspaceId })) as List
  const listId = list.id
  // Reads the elements anew on each call and takes the first of its category. An element must
  // therefore exist before it is asked for.
  const field = (type: FieldTypeName) =>
    readElements(runtime.database, listId).find(
      ({ elementcategory }) => elementcategory === elementcategoriesByName[type].id,
    ) as ListElement
  const date = field('Date')
  const tree = field('Subentries')
  const dependencies = field('Dependencies')
  const persons = field('Persons')
  const title = readElements(runtime.database, listId).find(({ isPrimary }) => isPrimary) as ListElement
  await act(
    'CREATE_LIST_ELEMENT',
    { listId, uuid: random.uuid() },
    {
      name: 'Hours',
      elementcategory: elementcategoriesByName.Number.id,
    },
  )
  // Asked for after the step above, which creates a Number element.
  const hours = field('Number')
  const user = runtime.database.prepare('SELECT id FROM users LIMIT 1').get() as { id: number }

  // Drawn before anything is created, so that entries can refer to others by place.
  const uuids = Array.from({ length: rows }, () => random.uuid())
  const isParent = (place: number) => place % branch === branch - 1
  const entries = uuids.flatMap((uuid, place): NewEntry[] => {
    if (isParent(place)) return []
    // The first branch begins in two days, which puts the bar that is dragged in sight. The others
    // begin up to 179 days from today.
    const first = today + (place < branch ? 2 : random.below(180))
    // For one of those before it, so that nothing waits in a circle.
    const inBranch = place % branch
    // Place 13 is the third after the start of its branch, 10, and so waits for 12, 11 or 10. The
    // reach ends at the start of the branch, so a parent is never picked.
    const waitsFor = inBranch >= 1 && inBranch <= 5 ? [uuids[place - 1 - random.below(inBranch)] as string] : []
    return [
      {
        uuid,
        ...toValue(`${title.uuid}_text`, `Task ${place + 1}`),
        ...toValue(`${date.uuid}_date`, writeDay(first)),
        ...toValue(`${date.uuid}_endDate`, writeDay(first + 1 + random.below(9))),
        ...toValue(`${tree.uuid}_connected`, true),
        ...toValue(`${dependencies.uuid}_references`, waitsFor),
        ...toValue(`${hours.uuid}_number`, 1 + random.below(30)),
        ...toValue(`${persons.uuid}_persons`, place % 3 ? [user.id] : []),
      },
    ]
  })
  // In parts of 5000: the 9000 children of the long plan take two calls.
  for (const some of chunk(entries, 5000)) await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: some })
  // Parents follow in a second pass, when the children they refer to exist.
  for (const [place, uuid] of uuids.entries()) {
    if (!isParent(place)) continue
    // The nine places before the parent: for 19 these are 10 to 18.
    const values = {
      ...toValue(`${title.uuid}_text`, `Part ${place + 1}`),
      ...toValue(`${tree.uuid}_connected`, true),
      ...toValue(`${tree.uuid}_references`, uuids.slice(place - branch + 1, place)),
    }
    await act('CREATE_LIST_ENTRY', { listId, uuid }, values)
  }
  const settings = { unit: 'week', showResourcePlanning: true }
  const view = { name: 'Plan', type: viewTypes.GANTT, settings, isPublic: true }
  const made = (await act('CREATE_LIST_VIEW', { listId, uuid: random.uuid() }, view)) as { shortId?: string }
  return { list, date, rows, view: made.shortId as string, dragged: uuids[0] as string }
}

/**
 * The browser counts this in seconds from the start, hence the factor and the need to subtract an
 * earlier reading. A missing metric reads as zero.
 */
const busyTime = async (devtools: CDPSession) =>
  ((await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) *
  1000

/**
 * Moves to the view within the running app. Since pushState tells nobody, the popstate event is
 * sent by hand for the page to notice the new address.
 */
async function open(page: Page, { list, view, rows }: Plan): Promise<CDPSession> {
  await page.evaluate(address => {
    history.pushState(null, '', address)
    dispatchEvent(new PopStateEvent('popstate'))
  }, `/c/${list.shortId}/list?v=${view}`)
  await page.waitForSelector('.tavrik-gantt-view__bar')
  // One bar in sight does not mean that the plan has arrived. The grid must be higher than 33
  // pixels for each row, which is 3300 for the short plan.
  await page.waitForFunction(
    count => (document.querySelector('.tavrik-table-view__grid')?.scrollHeight ?? 0) > count * 33,
    rows,
    { timeout: 120_000 },
  )
  // Lets the work of opening die down, so that it is not counted with what follows.
  await page.waitForTimeout(2000)
  const devtools = await page.context().newCDPSession(page)
  // With threadTicks the time is what the thread has really worked, without the time it was
  // waiting for its turn.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  return devtools
}

/** Milliseconds of the page's thread for each frame of a drag. */
async function timeOfDrag(page: Page, plan: Plan): Promise<number> {
  const devtools = await open(page, plan)
  const bar = page.locator(`.tavrik-gantt-view__bar[data-gantt-entry="${plan.dragged}"]`)
  const place = await bar.boundingBox()
  if (!place) throw new Error('The bar that is to be dragged is not in sight')
  const x = place.x + place.width / 2
  const y = place.y + place.height / 2
  await page.mouse.move(x, y)
  await page.mouse.down()
  // A first small step, before the clock is read, so that the beginning of the drag stays out of
  // the frames measured.
  await page.mouse.move(x + 12, y)
  const times: number[] = []
  // Nine runs of twenty steps, six pixels apart. Even runs go right, from x + 18 to x + 132, and
  // odd ones come back, from x + 138 to x + 24, so the bar stays near its place.
  for (let run = 0; run < 9; run++) {
    const before = await busyTime(devtools)
    for (let step = 0; step < 20; step++) {
      await page.mouse.move(x + 12 + ((run % 2 ? 20 - step : step) + 1) * 6, y)
      // Waits for a frame after each step. Otherwise several moves could fall into one frame and
      // the division by 20 would be wrong.
      await page.evaluate(() => new Promise(requestAnimationFrame))
    }
    times.push(((await busyTime(devtools)) - before) / 20)
  }
  // Without this check, a drag that never took hold would count as a very quick one.
  const moved = await bar.boundingBox()
  if (Math.abs((moved?.x ?? 0) - place.x) < 5) throw new Error('The bar has not followed the pointer')
  await page.keyboard.press('Escape')
  await page.mouse.up()
  return median(times)
}

/** Milliseconds of the page's thread for one new date, without what it does anyway. */
async function timeOfChange(page: Page, plan: Plan): Promise<number> {
  const devtools = await open(page, plan)
  await page.waitForSelector('.tavrik-workload__cell')
  // The window includes half a second after the action, since the page goes on working once the
  // call has returned.
  const during = async (action: () => Promise<unknown>) => {
    const before = await busyTime(devtools)
    await action()
    await page.waitForTimeout(500)
    return (await busyTime(devtools)) - before
  }
  const times: number[] = []
  // Odd runs set tomorrow and even ones the day after. The bar starts on the day after tomorrow,
  // so each run, the first included, really changes the date.
  for (let day = 1; day <= 9; day++) {
    // Measured anew right before each change and then taken off: 40 ms with the change and 10 ms
    // without count as 30.
    const idle = await during(async () => {})
    const values = toValue(`${plan.date.uuid}_date`, writeDay(dayAt(Date.now()) + 2 - (day % 2)))
    const change = { listId: plan.list.id, uuid: plan.dragged, values }
    // Sent through the page's own store, so that the time covers what the page does for its own
    // change.
    const busy = await during(() =>
      page.evaluate(({ values, ...entry }) => tavrik.dispatch(tavrik.entry(entry).update(values)), change),
    )
    times.push(busy - idle)
  }
  return median(times)
}

/**
 * The keys are both the names of the figures and the arguments that select them.
 */
const figures = { 'gantt-drag': timeOfDrag, 'gantt-change': timeOfChange }

export default async function gantt(names: string[]): Promise<Figure[]> {
  const app = await openApp()
  const { id: workspaceId } = await app.act('CREATE_WORKSPACE', {}, { name: 'Measured' })
  const long = await makePlan(app, workspaceId as number, 10_000)
  const short = await makePlan(app, workspaceId as number, 100)
  const taken: Figure[] = []
  for (const [name, take] of Object.entries(figures)) {
    // Without names both are measured.
    if (names.length && !names.includes(name)) continue
    // Each measurement has its own visit, so nothing of one plan lingers in the page of the other.
    // The value is the long plan's time divided by the short one's.
    const own = await app.visit(page => take(page, long))
    const other = await app.visit(page => take(page, short))
    taken.push({ name, value: own / other, note: `${own.toFixed(1)} ms against ${other.toFixed(1)} ms` })
  }
  await app.close()
  return taken
}
