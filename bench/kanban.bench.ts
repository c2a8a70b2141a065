/** What boards ask of the server, and how much of a large one is in the page. */
import { decode } from '@msgpack/msgpack'
import { chromium, type Page } from 'playwright'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { makeRandom } from '#shared/utils/random'
import { findChromium } from '../scripts/chromium.mjs'
import { idsOf, type MeasuredBoard, makeBoard } from './boards'
import type { Figure } from './measure'
import { openApp } from './reads/app'
import { watchTraffic } from './reads/traffic'

type App = Awaited<ReturnType<typeof openApp>>

/** Entries in an answer, wherever it holds them. */
const countEntries = (answer: unknown): number => {
  // An entry is known by a uuid together with a listId. The uuid is looked at first, so that null
  // in the list is passed over and does not reach the in operator.
  if (Array.isArray(answer)) return answer.filter(each => (each as ListEntry | null)?.uuid && 'listId' in each).length
  // Looks into the arrays directly under the object and no deeper: { entries: [a, b], total: 2 }
  // gives 2 if both are entries.
  return typeof answer === 'object' && answer
    ? Object.values(answer).reduce<number>((sum, each) => sum + (Array.isArray(each) ? countEntries(each) : 0), 0)
    : 0
}

/** Without a shared worker, whose requests no browser tells of. */
async function visit<T>(
  { port, token }: App,
  board: MeasuredBoard,
  run: (page: Page) => Promise<T>,
  before = (_: Page) => {},
) {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } })
  const address = `http://localhost:${port}`
  await context.addCookies([{ name: 'access_token', value: token, url: address }])
  // Registered before there is a page, so that the app's scripts find no SharedWorker from the
  // start.
  await context.addInitScript(() => Reflect.deleteProperty(window, 'SharedWorker'))
  const page = await context.newPage()
  // The caller's listeners are attached before the page goes anywhere, so that they hear the first
  // answers too.
  before(page)
  try {
    await page.goto(address + board.address)
    // The first card in sight is the sign that the board has opened; what is run next starts from
    // there.
    await page.waitForSelector('.tavrik-kanban-view .tavrik-badge', { timeout: 120_000 })
    return await run(page)
  } finally {
    await browser.close()
  }
}

async function countFetched(app: App, board: MeasuredBoard): Promise<number> {
  let fetched = 0
  const counting: Promise<void>[] = []
  await visit(
    app,
    board,
    page => page.waitForTimeout(5000),
    page =>
      page.on('response', response => {
        // Also matches longer paths, such as those that end in entries/filter.
        if (!/\/lists\/\w+\/entries/.test(response.url())) return
        const count = async () => {
          const body = await response.body()
          // Answers come as MessagePack or as JSON, and the header tells which.
          fetched += countEntries(
            response.headers()['content-type']?.includes('msgpack') ? decode(body) : JSON.parse(body.toString()),
          )
        }
        // Reading a body takes time and the event does not wait for it. The promises are kept so
        // that the sum is read after the last of them.
        counting.push(count())
      }),
  )
  await Promise.all(counting)
  // A board with entries must fetch some, so zero would mean that the counting missed them, and
  // would look like a perfect figure.
  if (!fetched) throw new Error('No answer with entries was seen')
  return fetched
}

async function countRequests(app: App, { list, x, uuids }: MeasuredBoard, page: Page): Promise<number> {
  const traffic = watchTraffic(app.port)
  await page.waitForTimeout(3000)
  // Throws away what opening the board has asked, so that the count begins with the changes.
  traffic.take()
  const { pick } = makeRandom(3)
  // Fifty changes, at least 20 ms apart, made on the server and not in the page: the requests are
  // those with which the board follows somebody else.
  for (let change = 0; change < 50; change++) {
    const values = toValue(`${x.uuid}_categories`, [pick(idsOf(x))])
    await app.act('UPDATE_LIST_ENTRY', { listId: list.id, uuid: pick(uuids) }, values)
    await page.waitForTimeout(20)
  }
  // Gives requests that the page puts off time to go out before they are counted.
  await page.waitForTimeout(6000)
  const asked = traffic.take().filter(({ request }) => request.includes('entries/filter'))
  traffic.stop()
  return asked.length
}

/** While somebody scrolls from corner to corner. */
const countCards = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const ground = document.querySelector('.tavrik-board-layout__ground') as HTMLElement
    let most = 0
    const steps = 60
    // Goes along the diagonal in 61 stops, both ends included. At step 30 the board is scrolled
    // half way in both directions.
    for (let step = 0; step <= steps; step++) {
      ground.scrollLeft = ((ground.scrollWidth - ground.clientWidth) * step) / steps
      ground.scrollTop = ((ground.scrollHeight - ground.clientHeight) * step) / steps
      // Lets the page draw the cards of the new place before they are counted.
      await new Promise(resolve => setTimeout(resolve, 100))
      // The highest count on the way is kept, as the number varies with the place.
      most = Math.max(most, document.querySelectorAll('.tavrik-badge').length)
    }
    return most
  })

export default async function kanban(): Promise<Figure[]> {
  const app = await openApp()
  const long = await makeBoard(app.runtime, [app.token], { columns: 6, count: 100_000 })
  const figures: Figure[] = [{ name: 'board-entries', value: await countFetched(app, long) }]
  // Uses the same board as the figure before. Its changes come after the entries have been
  // counted, so they do not disturb that count.
  figures.push({ name: 'board-requests', value: await visit(app, long, page => countRequests(app, long, page)) })
  // Thirty columns in ten sections make 300 cells, far more than a screen holds, so this board
  // shows whether cards out of sight stay out of the page.
  const wide = await makeBoard(app.runtime, [app.token], { columns: 30, sections: 10, count: 20_000 })
  figures.push({ name: 'cards-in-page', value: await visit(app, wide, countCards) })
  await app.close()
  return figures
}
