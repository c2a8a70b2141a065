/**
 * What scrolling a table of 100,000 rows costs the page's thread, against 60 rows that are simply there; and how soon a
 * dialog is there.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright'
import { build, preview } from 'vite'
import { findChromium } from '../scripts/chromium.mjs'
import { type Figure, median } from './measure'
import { pageOfRows } from './plain/rows'
import { cellRows } from './ui/cells'
import { openDialogs } from './ui/dialog-open'

const viewport = { width: 1440, height: 900 }
const seconds = 3
/** On the scroll bar's handle at the top, and a little beyond where it can go. */
const handle = { x: viewport.width - 7, top: 22, bottom: viewport.height + 20 }

/**
 * What one drawing of the scroll bar gave; `ui` takes the median of `perFrame` over five runs, but
 * the maximum of `mostRows`.
 */
interface Scrolled {
  /** Milliseconds of the thread's own time: what others do on the machine does not count. */
  perFrame: number
  /**
   * The highest number of `.ui-virtual-rows__row` elements found in the document in any frame
   * looked at.
   */
  mostRows: number
}

/** Draws the scroll bar to the end and back, as a person does with a mouse. */
async function scroll(page: Page): Promise<Scrolled> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  // A running total in seconds, so a cost is the difference between two readings.
  const busyTime = async () =>
    (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0
  await page.mouse.move(handle.x, handle.top)
  await page.mouse.down()
  // Counts inside the page, once a frame, while the mouse is moved from outside. The counts hang
  // on `window` because the later `evaluate` shares no variables with this one.
  await page.evaluate(() => {
    const seen = { frames: 0, mostRows: 0, farthest: 0, isOver: false }
    Object.assign(window, { seen })
    const look = () => {
      seen.frames++
      seen.mostRows = Math.max(seen.mostRows, document.querySelectorAll('.ui-virtual-rows__row').length)
      seen.farthest = Math.max(seen.farthest, document.querySelector('main, .ui-table')?.scrollTop ?? 0)
      if (!seen.isOver) requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
  const began = performance.now()
  const busyBefore = await busyTime()
  // The position follows the clock and not the number of steps: a slow machine makes fewer moves,
  // but still draws the whole way in about three seconds.
  for (let part = 0; part < 1; part = (performance.now() - began) / 1000 / seconds) {
    // Down in the first half and up again in the second. With the handle from 22 to 920, `part` 0
    // gives 22, 0.25 gives 471, 0.5 gives 920 and 0.75 gives 471 again.
    await page.mouse.move(handle.x, handle.top + (handle.bottom - handle.top) * (1 - Math.abs(part * 2 - 1)))
    await new Promise(resolve => setTimeout(resolve, 8))
  }
  // Read before the page is asked for its counts, so that this last question is not charged to the
  // scrolling.
  const busy = (await busyTime()) - busyBefore
  const { frames, mostRows, reached } = await page.evaluate(() => {
    const { seen } = window as unknown as {
      seen: { frames: number; mostRows: number; farthest: number; isOver: boolean }
    }
    // Ends the loop: a look that is already requested still runs, but requests no other.
    seen.isOver = true
    const scroller = document.querySelector('main, .ui-table') as Element
    // The farthest position as a share of the way there is to scroll. The final position would not
    // do, since the handle is back near the top by now.
    return { ...seen, reached: seen.farthest / (scroller.scrollHeight - scroller.clientHeight) }
  })
  // If the mouse misses the handle, the page hardly moves and its frames cost little. Such a run
  // must fail instead of giving a good figure.
  if (reached < 0.95) throw new Error(`The scroll bar was drawn only to ${Math.round(reached * 100)} %`)
  // From seconds to milliseconds: 0.9 s of work in 180 frames is 5 ms a frame.
  return { perFrame: (busy * 1000) / frames, mostRows }
}

/**
 * Opens a new page for each measurement, so that no scroll position or counts are left from the
 * one before. The pause keeps the work of the first drawing out of the figure.
 */
async function inPage(browser: Browser, open: (page: Page) => Promise<unknown>): Promise<Scrolled> {
  const page = await browser.newPage({ viewport })
  await open(page)
  await page.waitForTimeout(500)
  const scrolled = await scroll(page)
  await page.close()
  return scrolled
}

export default async function ui(): Promise<Figure[]> {
  const out = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const page = {
    outDir: out,
    emptyOutDir: true,
    copyPublicDir: false,
    rolldownOptions: { input: ['bench/ui/rows.html', 'bench/ui/dialog.html'] },
  }
  // Building and previewing share these options, so the preview serves the directory that was just
  // built.
  const options = { logLevel: 'error', build: page, environments: { client: { build: page } } } as const
  await build(options)
  const server = await preview({ ...options, preview: { port: 0, open: false } })
  const address = server.resolvedUrls?.local[0]
  // Tests hide scroll bars unless they are asked not to.
  const browser = await chromium.launch({ executablePath: findChromium(), ignoreDefaultArgs: ['--hide-scrollbars'] })
  const plain = pageOfRows(cellRows(60))
  const sides: { ours: Scrolled; plain: Scrolled }[] = []
  // Both sides take turns, so that a machine that slows down over time burdens both and leaves
  // their ratio about the same.
  for (let run = 0; run < 5; run++) {
    sides.push({
      ours: await inPage(browser, async page => {
        await page.goto(`${address}bench/ui/rows.html`)
        await page.waitForSelector('.ui-virtual-rows__row')
      }),
      plain: await inPage(browser, page => page.setContent(plain)),
    })
  }
  // A page of its own, opened after the scrolling is done, so that neither measurement disturbs
  // the other.
  const withDialog = await browser.newPage({ viewport })
  await withDialog.goto(`${address}bench/ui/dialog.html`)
  const opened = await openDialogs(withDialog)
  await browser.close()
  await server.close()
  rmSync(out, { recursive: true })
  const own = median(sides.map(({ ours }) => ours.perFrame))
  const other = median(sides.map(({ plain }) => plain.perFrame))
  // The first figure is a ratio: 6 ms against 4 ms would give 1.5. The number of rows is the worst
  // of all runs, because a single frame with too many should show.
  return [
    { name: 'scroll-100000', value: own / other, note: `${own.toFixed(2)} ms a frame against ${other.toFixed(2)} ms` },
    { name: 'rows-in-page', value: Math.max(...sides.map(({ ours }) => ours.mostRows)) },
    {
      name: 'dialog-open',
      value: median(opened.map(({ frames }) => frames)),
      note: `frames, with ${median(opened.map(({ busy }) => busy)).toFixed(1)} ms of work`,
    },
  ]
}
