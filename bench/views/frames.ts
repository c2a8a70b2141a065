/** Draws a scroll bar to its end and back, as a person does, and notes when the page was painted. */
import type { Page } from 'playwright'
import { pageOfRows } from '../plain/rows'
import { cellRows } from '../ui/cells'

const seconds = 3
const steps = 300

export async function watchFrames(page: Page, scrolled: string, counted = 'nothing') {
  if (scrolled === 'plain') {
    await page.goto('about:blank')
    await page.setContent(pageOfRows(cellRows(60)))
  }
  const selector = scrolled === 'plain' ? 'main' : scrolled
  const box = await page.locator(selector).first().boundingBox()
  if (!box) throw new Error(`${selector} is not on the page`)
  const handle = { x: box.x + box.width - 7, top: box.y + 22, bottom: box.y + box.height + 20 }
  await page.mouse.move(handle.x, handle.top)
  await page.mouse.down()
  await page.evaluate(
    ([selector, counted]) => {
      const seen = { times: [] as number[], most: 0, farthest: 0, isOver: false }
      Object.assign(window, { seen })
      const element = document.querySelector(selector as string) as Element
      const look = (now: number) => {
        seen.times.push(now)
        seen.most = Math.max(seen.most, document.querySelectorAll(counted as string).length)
        seen.farthest = Math.max(seen.farthest, element.scrollTop / (element.scrollHeight - element.clientHeight))
        if (!seen.isOver) requestAnimationFrame(look)
      }
      requestAnimationFrame(look)
    },
    [selector, counted],
  )
  const began = performance.now()
  for (let step = 0; step <= steps; step++) {
    await page.mouse.move(handle.x, handle.top + (handle.bottom - handle.top) * (1 - Math.abs((2 * step) / steps - 1)))
    await new Promise(resolve => setTimeout(resolve, began + (step * seconds * 1000) / steps - performance.now()))
  }
  await page.mouse.up()
  const { times, most, farthest } = await page.evaluate(() => {
    const { seen } = window as unknown as {
      seen: { times: number[]; most: number; farthest: number; isOver: boolean }
    }
    seen.isOver = true
    return seen
  })
  if (farthest < 0.95) throw new Error(`${selector} was scrolled only to ${Math.round(farthest * 100)} %`)
  const gaps = times.slice(1).map((time, index) => time - (times[index] as number))
  return { most, p95: gaps.toSorted((one, other) => one - other)[Math.floor(gaps.length * 0.95)] as number }
}
