/**
 * From a reload of home until a click on its first list has opened that, against a page that only reads the same
 * scripts.
 */
import { range } from 'es-toolkit'
import type { Page } from 'playwright'
import { type Figure, median } from '../measure'
import { keepOffline, openApp, until } from '../reads/app'
import { watchTraffic } from '../reads/traffic'

/** In milliseconds since the reload began. */
interface Times {
  click: number
  end: number
  /** The list's table and the sidebar's rows are painted too. */
  whole: number
}
declare const window: Window & { times?: Promise<Times> }

/**
 * Runs in each page before its scripts. It clicks as soon as there is a list, and both kinds of page end with a painted
 * frame.
 */
function takeTimes(): void {
  const find = (selector: string) =>
    new Promise<HTMLElement>(resolve => {
      const observer = new MutationObserver(() => {
        const found = document.querySelector<HTMLElement>(selector)
        if (!found) return
        observer.disconnect()
        resolve(found)
      })
      observer.observe(document, { childList: true, subtree: true })
    })
  const painted = () =>
    new Promise<number>(resolve => requestAnimationFrame(() => setTimeout(() => resolve(performance.now()))))
  async function take(): Promise<Times> {
    const found = await find('.tavrik-list-badge a, #has-read-its-scripts')
    const click = await painted()
    if (found.localName !== 'a') return { click, end: click, whole: click }
    const opened = find('.tavrik-list-page')
    found.click()
    await opened
    const end = await painted()
    await Promise.all(
      ['[role=grid]', '[role=treeitem]'].map(selector => document.querySelector(selector) ?? find(selector)),
    )
    return { click, end, whole: await painted() }
  }
  window.times = take()
}

/**
 * The next reload shows it: the service worker answers with the page that it keeps, and then fetches the real one anew.
 */
async function layEmptyPage(end: number): Promise<void> {
  const ofPage = performance
    .getEntriesByType('resource')
    .filter(({ startTime, duration }) => startTime + duration <= end)
    .map(({ name }) => new URL(name).pathname)
  const ofStore = [...document.querySelectorAll<HTMLMetaElement>('meta[name^=tavrik-store]')].flatMap(({ content }) =>
    content.split(' '),
  )
  const first = new URL((document.querySelector('script[src]') as HTMLScriptElement).src).pathname
  // The first one would start the app.
  const scripts = [...new Set([...ofPage, ...ofStore])].filter(path => path.endsWith('.js') && path !== first)
  const html = `<!doctype html><body>${scripts.map(path => `<link rel="modulepreload" href="${path}">`).join('')}
    <script type="module">${scripts.map(path => `import '${path}';`).join('')} document.body.innerHTML = '<p id="has-read-its-scripts">'</script>`
  for (const name of await caches.keys()) {
    const cache = await caches.open(name)
    if (await cache.match('/')) await cache.put('/', new Response(html, { headers: { 'content-type': 'text/html' } }))
  }
}

const keepsTheApp = (page: Page) =>
  page.evaluate(async () => (await (await caches.match('/'))?.text())?.includes('tavrik-globals') ?? false)

export async function measureHomeAgain(): Promise<Figure[]> {
  const app = await openApp()
  const listIds: number[] = []
  for (const team of range(50)) {
    const workspaceId = (await app.act('CREATE_WORKSPACE', {}, { name: `Team ${team}` })).id
    for (const number of range(6))
      listIds.push(
        (await app.act('CREATE_LIST', {}, { name: `Tasks ${number}`, resourceType: 'taskList', workspaceId })).id,
      )
  }
  await app.act('UPDATE_CURRENT_USER_SETTINGS', {}, { useClassicHomeScreen: true })
  const traffic = watchTraffic(app.port)
  const [ours, plain]: [Times[], Times[]] = [[], []]

  await app.visit(async page => {
    const isSettled = async () => traffic.isQuietFor(1000) && (await keepsTheApp(page))
    /** A page that is still drawing is slow to leave, so both kinds begin after the same rest. */
    const rest = () => page.waitForTimeout(1000).then(() => until(isSettled))
    async function reloadHome(): Promise<Times> {
      await page.evaluate(() => history.replaceState(null, '', '/home'))
      await page.reload({ waitUntil: 'commit' })
      return page.evaluate(() => window.times as Promise<Times>)
    }
    await keepOffline(page, listIds)
    await page.addInitScript(takeTimes)
    // Browsers keep a script compiled once it has run a few times.
    for (const run of range(-1, 5)) {
      await rest()
      const times = await reloadHome()
      await rest()
      await page.evaluate(layEmptyPage, times.end)
      const empty = await reloadHome()
      await until(isSettled)
      // A reload begins on a page that has the app open.
      await reloadHome()
      if (run < 0) continue
      ours.push(times)
      plain.push(empty)
    }
  })
  traffic.stop()
  await app.close()
  const middle = (runs: Times[], name: keyof Times) => Math.round(median(runs.map(times => times[name])))
  const own = middle(ours, 'end')
  const other = middle(plain, 'end')
  const note = `${own} ms against ${other} ms; the click at ${middle(ours, 'click')} ms, table and sidebar at ${middle(ours, 'whole')} ms`
  return [{ name: 'home-again', value: own / other, note }]
}
