/*
 * Uses the first usable control of each kind in each light frame, once per input method, and
 * expects its state to change. A table pairs a selector with the gesture for it, and a snapshot
 * taken before the gesture is compared with new ones until they differ. The control in hand is
 * followed by a mark on its element. In the end the selectors that found something must make up
 * the whole table, and the collected errors must be empty.
 */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { frames, type InputMethod, nameOf, openCatalogue, press, reachByKeys, tap, ways } from './catalogue'

const stateOf = (control: Locator) =>
  control.evaluate(element => {
    // The value covers text fields and native sliders, ariaValueNow the sliders built from other
    // elements.
    const { checked, value, ariaSelected, ariaPressed, ariaExpanded, ariaValueNow, textContent } =
      element as HTMLInputElement
    return JSON.stringify([
      checked,
      value,
      ariaSelected ?? element.parentElement?.ariaSelected,
      ariaPressed,
      ariaExpanded,
      ariaValueNow,
      textContent,
    ])
  })

/** The first of each kind in each state of a sample. */
const kinds: [selector: string, use: (control: Locator, way: InputMethod) => Promise<unknown>][] = [
  ['[type=checkbox]:not([role=switch])', press],
  ['[role=switch]', press],
  ['[type=radio]:not(:checked)', press],
  ['[role=tab][aria-selected=false]', press],
  ['[aria-pressed=false]', press],
  ['[aria-expanded]:is(button):not([aria-haspopup])', press],
  [
    '[type=range], [role=slider]',
    async (control, way) => {
      if (way === 'keys') return reachByKeys(control).then(() => control.page().keyboard.press('ArrowRight'))
      // Has to precede the measuring, as scrolling moves the box.
      await control.scrollIntoViewIfNeeded()
      const { x, y, width, height } = (await control.boundingBox()) as {
        x: number
        y: number
        width: number
        height: number
      }
      const at = [x + Math.max(width * 0.3, 50), y + height / 2] as const
      const page = control.page()
      // A tap by coordinates goes through the same helper as press, so it also keeps its distance
      // from the tap before.
      return way === 'mouse' ? page.mouse.click(...at) : tap(page, () => page.touchscreen.tap(...at))
    },
  ],
  [
    'input:is([type=text], [type=password]), textarea, [contenteditable]',
    async (control, way) => {
      await (way === 'keys' ? reachByKeys(control) : press(control, way))
      await control.page().keyboard.type('1')
    },
  ],
  [
    '.ui-bar__title[tavrik-inline-edit]',
    async (control, way) => {
      await (way === 'keys' ? reachByKeys(control).then(() => control.press('Enter')) : press(control, way))
      for (const key of ['1', 'Enter']) await control.page().keyboard.press(key)
    },
  ],
]

test.each(ways)('by %s, every kind of control changes', async way => {
  const { page, errors } = await openCatalogue(way)
  const tried = new Set<string>()
  const samples = page.locator('.tavrik-catalogue__sample', {
    hasNot: page.getByRole('heading', { level: 2, name: /^(Buttons|Floating window)$/ }),
  })
  for (const frame of await samples.locator(frames).all()) {
    for (const [selector, use] of kinds) {
      const usable = frame
        .locator(`:is(${selector}):visible:not(:disabled, [readonly], [aria-disabled=true], [aria-readonly=true])`)
        .first()
      if (!(await usable.count())) continue
      // It may no longer match once it has changed.
      await usable.evaluate(element => {
        // Clears earlier marks first, so that the locator below matches one element.
        for (const tried of document.querySelectorAll('[data-tried]')) tried.removeAttribute('data-tried')
        element.setAttribute('data-tried', '')
      })
      const control = page.locator('[data-tried]')
      const name = await nameOf(control)
      const before = await stateOf(control)
      await use(control, way)
      // Runs anew with each poll, so a change that comes late still counts.
      const hasChanged = async () => !(await control.count()) || (await stateOf(control)) !== before
      await expect.poll(hasChanged, { message: `${name} (${selector})` }).toBe(true)
      if (await page.locator('[data-tried]:is(input, textarea, [contenteditable]):focus').count())
        await page.keyboard.press('Backspace')
      tried.add(selector)
    }
  }
  // Fails when a kind has vanished from the samples, which the loop would skip in silence.
  expect([...tried].sort()).toEqual(kinds.map(([selector]) => selector).sort())
  expect(errors).toEqual([])
})
