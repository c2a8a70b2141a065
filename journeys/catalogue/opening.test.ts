import axe from 'axe-core'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { eachOpener, type InputMethod, nameOf, openCatalogue, press, shown, ways } from './catalogue'

async function leave(page: Page, way: InputMethod): Promise<void> {
  // The shortest toasts go by themselves, at any moment; the way of keys to the others is tested beside them.
  const wasToast = await page.locator(shown).evaluateAll(pieces => {
    const last = pieces.at(-1) as HTMLElement | undefined
    if (last && !last.classList.contains('ui-toast')) return false
    last?.click()
    return true
  })
  if (wasToast) return
  const piece = page.locator(shown).last()
  const button = piece.getByRole('button', { name: /^(Close|Cancel|Keep it|Keep them|Discard|OK)$/ }).first()
  const isDialog = (await piece.getAttribute('role')) !== null
  if (way === 'keys' && isDialog) {
    // Some questions take no answer in their first moment.
    await expect.poll(() => page.keyboard.press('Escape').then(() => page.locator(shown).count())).toBe(0)
  } else if (await button.count()) {
    // On a busy machine a tap can last so long that the browser takes it for a long press.
    const pressAgain = async () => {
      if (await button.isVisible()) await press(button, way)
      return page.locator(shown).count()
    }
    if (way === 'finger') await expect.poll(pressAgain, { interval: 1000 }).toBe(0)
    else await press(button, way)
  } else {
    const pressOutside = () => (way === 'finger' ? page.touchscreen.tap(2, 2) : page.mouse.click(2, 2))
    await expect.poll(() => pressOutside().then(() => page.locator(shown).count())).toBe(0)
  }
}

async function findSerious(page: Page): Promise<string[]> {
  await page.evaluate(() =>
    Promise.allSettled(
      document
        .getAnimations()
        .flatMap(each => (Number.isFinite(each.effect?.getComputedTiming().endTime) ? each.finished : [])),
    ),
  )
  const result = await page.evaluate(async shown => {
    // A toast may have gone by itself.
    if (!document.querySelector(shown)) return undefined
    return (window as unknown as { axe: typeof axe }).axe.run(shown, { resultTypes: ['violations'] })
  }, shown)
  return (result?.violations ?? [])
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 160)}`))
}

test.each(ways)('by %s, whatever opens can be opened, is accessible, and can be left', async way => {
  const { page, errors } = await openCatalogue(way)
  await page.evaluate(axe.source)
  // Keys find what the mouse finds, so they look at the other theme.
  if (way === 'keys')
    await page.evaluate(() => document.body.classList.replace('tavrik-light-theme', 'tavrik-dark-theme'))
  let count = 0
  for await (const opener of eachOpener(page)) {
    count++
    const name = await nameOf(opener)
    await press(opener, way)
    await expect.poll(() => page.locator(shown).count(), { message: `${name} opens` }).toBe(1)
    errors.push(...(await findSerious(page)).map(found => `${name}: ${found}`))
    await leave(page, way)
    await expect.poll(() => page.locator(shown).count(), { message: `${name} closes` }).toBe(0)
    const isFocusBack = () => opener.evaluate(element => element === document.activeElement)
    if (way === 'keys') await expect.poll(isFocusBack, { message: `${name} gets the focus back` }).toBe(true)
  }
  expect(count).toBeGreaterThan(30)
  expect(errors).toEqual([])
})
