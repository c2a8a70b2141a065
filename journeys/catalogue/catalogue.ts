/**
 * Every piece of the catalogue, in the built app: used with a mouse, with keys alone, and with a finger on a phone.
 * A new sample is tried by itself, by what its controls declare: that they open something, switch, slide or take a
 * text.
 * Dragging, swiping and zooming have their own tests beside them.
 */
import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'
import { openApp } from '../testing'

export type InputMethod = 'mouse' | 'keys' | 'finger'

export const frames = '.tavrik-catalogue__frame.tavrik-light-theme'
export const shown = '[role=dialog], [role=alertdialog], .ui-toast, .tavrik-floatable-modal'
/** In these samples every button opens something, though none says so. */
const opensByService = /^(Questions|Toasts|Keyboard shortcuts|Floating window)$/

export async function openCatalogue(way: InputMethod): Promise<{ page: Page; errors: string[] }> {
  const errors: string[] = []
  const page = await (await openApp()).visit('/debug', way === 'finger' ? 'phone' : {}, async page => {
    await page.emulateMedia({ reducedMotion: 'reduce' })
    page.on('pageerror', ({ message }) => errors.push(message))
    page.on('console', message => message.text().startsWith('Error in') && errors.push(message.text()))
  })
  await page.locator(frames).first().waitFor()
  return { page, errors }
}

export const nameOf = (control: Locator) =>
  control.evaluate(
    element => `${element.closest('figure')?.firstChild?.textContent}: ${element.ariaLabel ?? element.textContent}`,
  )

export const titlesOf = (page: Page) => page.locator('.tavrik-catalogue__sample > h2').allTextContents()
export const searchOf = (page: Page) => page.locator('.tavrik-catalogue__search input')
export const sampleOf = (page: Page, name: string) =>
  page.locator('.tavrik-catalogue__sample', { has: page.getByRole('heading', { level: 2, name, exact: true }) })

export const openersOf = (page: Page, title: string) =>
  sampleOf(page, title)
    .locator(`${frames} ${opensByService.test(title) ? 'button' : '[aria-haspopup]:visible:enabled'}`)
    .all()

/** With few samples on the page at a time, all is much faster. */
export async function* eachOpener(page: Page): AsyncGenerator<Locator> {
  for (const title of await titlesOf(page)) {
    await searchOf(page).fill(title)
    await sampleOf(page, title).waitFor()
    yield* await openersOf(page, title)
  }
}

/** Tab comes to it, or to the group in which arrows lead to it. */
export async function reachByKeys(control: Locator): Promise<void> {
  const isReached = await control.evaluate(element => {
    const group = element.closest('[role=tablist], [role=toolbar], [role=grid], [role=radiogroup]')
    return [element, ...(group?.querySelectorAll('*') ?? [])].some(
      each => (each as HTMLElement).tabIndex >= 0 || (each as HTMLElement).isContentEditable,
    )
  })
  expect(isReached, await nameOf(control)).toBe(true)
  await control.focus()
}

let tappedAt = 0
/**
 * A tap that follows another one at once, at the same place, counts as the same one made twice. A person's finger needs
 * longer to mean another control; here the page may have scrolled it there within a moment.
 */
export async function tap(page: Page, act: () => Promise<unknown>): Promise<void> {
  await page.waitForTimeout(Math.max(0, tappedAt + 400 - performance.now()))
  await act()
  tappedAt = performance.now()
}

export async function press(control: Locator, way: InputMethod): Promise<void> {
  if (way === 'mouse') await control.click()
  else if (way === 'finger') await tap(control.page(), () => control.tap())
  else await reachByKeys(control).then(() => control.page().keyboard.press('Space'))
}

export const ways: InputMethod[] = ['mouse', 'keys', 'finger']
