import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openCatalogue, openersOf, sampleOf, searchOf, shown, titlesOf } from './catalogue'

async function counterOf(page: Page): Promise<() => Promise<{ nodes: number; listeners: number }>> {
  const devtools = await page.context().newCDPSession(page)
  return async () => {
    // What one collection sets free may hold more.
    for (const _ of [1, 2]) await devtools.send('HeapProfiler.collectGarbage')
    const { nodes, jsEventListeners } = await devtools.send('Memory.getDOMCounters')
    return { nodes, listeners: jsEventListeners }
  }
}

/** Runs in the page. Toasts pile up and go together, since some of them take their time. */
async function openAndClose(opener: HTMLElement, { shown, times }: { shown: string; times: number }): Promise<void> {
  const pause = () => new Promise(resolve => setTimeout(resolve))
  for (let time = 0; time < times; time++) {
    opener.click()
    while (!document.querySelector(shown)) await pause()
    await pause()
    if (document.querySelector('.ui-toast')) continue
    for (let piece = document.querySelector(shown); piece; piece = document.querySelector(shown)) {
      if (piece.role)
        piece.dispatchEvent(
          new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, bubbles: true, cancelable: true }),
        )
      else piece.querySelector<HTMLElement>('[aria-label=Close]')?.click()
      await pause()
    }
  }
  while (document.querySelector(shown)) {
    for (const toast of document.querySelectorAll<HTMLElement>('.ui-toast')) toast.click()
    await pause()
  }
}

/** Runs in the page. */
async function showAndHide(
  search: HTMLInputElement,
  { title, times }: { title: string; times: number },
): Promise<void> {
  for (let time = 0; time < times * 2; time++) {
    search.value = time % 2 ? title : 'nothing is called so'
    search.dispatchEvent(new Event('input', { bubbles: true }))
    await new Promise(resolve => setTimeout(resolve))
  }
}

/**
 * The browser itself keeps a few, such as the element that had the focus last. One that stays each time would be a
 * hundred.
 */
const slack = 50

test('nothing stays behind of a piece that was there a hundred times', { timeout: 1_800_000 }, async () => {
  const { page, errors } = await openCatalogue('mouse')
  const count = await counterOf(page)
  async function use(title: string, times: number): Promise<void> {
    await searchOf(page).evaluate(showAndHide, { title, times })
    await sampleOf(page, title).waitFor()
    for (const opener of await openersOf(page, title)) await opener.evaluate(openAndClose, { shown, times })
  }
  async function leavesNothing(title: string): Promise<void> {
    const before = await count()
    await use(title, 100)
    const growth = () =>
      count().then(({ nodes, listeners }) => Math.max(nodes - before.nodes, listeners - before.listeners))
    // Work that a piece showed may still be under way, and hold it until then.
    await expect.poll(growth, { message: title, timeout: 20_000 }).toBeLessThanOrEqual(slack)
  }
  for (const title of await titlesOf(page)) {
    await use(title, 2)
    // What the page itself fetches in the meantime comes once; what a piece leaves behind comes each time.
    await leavesNothing(title).catch(() => leavesNothing(title))
  }
  expect(errors).toEqual([])
})
