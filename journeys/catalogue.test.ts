/**
 * Every piece of the catalogue, in the built app: used with a mouse, with keys alone, and with a finger on a phone.
 * A new sample is tried by itself, by what its controls declare: that they open something, switch, slide or take a text.
 * Dragging, swiping and zooming have their own tests beside them.
 */
import axe from 'axe-core'
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { openApp } from './testing'

type Way = 'mouse' | 'keys' | 'finger'

/**
 * Both classes must sit on the same element, so changing the theme class of the body leaves this
 * match as it was.
 */
const frames = '.tavrik-catalogue__frame.tavrik-light-theme'
const shown = '[role=dialog], [role=alertdialog], .ui-toast, .tavrik-floatable-modal'
/** In these samples every button opens something, though none says so. */
const opensByService = /^(Questions|Toasts|Keyboard shortcuts|Floating window)$/

/**
 * The listeners go on filling the returned array after this function ends, so a test has to read
 * it last, once all pieces were used.
 */
async function openCatalogue(way: Way): Promise<{ page: Page; errors: string[] }> {
  const errors: string[] = []
  const page = await (await openApp()).visit('/debug', way === 'finger' ? 'phone' : {}, async page => {
    await page.emulateMedia({ reducedMotion: 'reduce' })
    page.on('pageerror', ({ message }) => errors.push(message))
    page.on('console', message => message.text().startsWith('Error in') && errors.push(message.text()))
  })
  await page.locator(frames).first().waitFor()
  return { page, errors }
}

const nameOf = (control: Locator) =>
  control.evaluate(element => `${element.closest('figure')?.firstChild?.textContent}: ${element.ariaLabel ?? element.textContent}`)

const titlesOf = (page: Page) => page.locator('.tavrik-catalogue__sample > h2').allTextContents()
const searchOf = (page: Page) => page.locator('.tavrik-catalogue__search input')
/**
 * The exact name keeps a title that is part of a longer one from matching both samples.
 */
const sampleOf = (page: Page, name: string) => page.locator('.tavrik-catalogue__sample', { has: page.getByRole('heading', { level: 2, name, exact: true }) })

/**
 * The list is taken at once, without waiting, so the sample has to be on the page before this is
 * called.
 */
const openersOf = (page: Page, title: string) =>
  sampleOf(page, title)
    .locator(`${frames} ${opensByService.test(title) ? 'button' : '[aria-haspopup]:visible:enabled'}`)
    .all()

/** With few samples on the page at a time, all is much faster. */
async function* eachOpener(page: Page): AsyncGenerator<Locator> {
  // The titles are read once, before the first search narrows the page down to fewer of them.
  for (const title of await titlesOf(page)) {
    await searchOf(page).fill(title)
    await sampleOf(page, title).waitFor()
    yield* await openersOf(page, title)
  }
}

/** Tab comes to it, or to the group in which arrows lead to it. */
async function reachByKeys(control: Locator): Promise<void> {
  // With a roving tabindex only one member of a group takes Tab. A tab with tabindex -1 passes as
  // long as another element in its tablist has 0; outside such a group the element must be
  // reachable itself.
  const isReached = await control.evaluate(element => {
    const group = element.closest('[role=tablist], [role=toolbar], [role=grid], [role=radiogroup]')
    return [element, ...(group?.querySelectorAll('*') ?? [])].some(each => (each as HTMLElement).tabIndex >= 0 || (each as HTMLElement).isContentEditable)
  })
  expect(isReached, await nameOf(control)).toBe(true)
  await control.focus()
}

async function press(control: Locator, way: Way): Promise<void> {
  if (way === 'mouse') await control.click()
  else if (way === 'finger') await control.tap()
  else await reachByKeys(control).then(() => control.page().keyboard.press('Space'))
}

async function leave(page: Page, way: Way): Promise<void> {
  // Expects something to be shown, and takes the piece that comes last in the document. A toast is
  // clicked, a dialog gets Escape when keys are used, and other cases go through a button with a
  // known name or, without one, a press outside.
  const piece = page.locator(shown).last()
  const button = piece.getByRole('button', { name: /^(Close|Cancel|Keep it|Keep them|Discard|OK)$/ }).first()
  const isToast = await piece.evaluate(({ classList }) => classList.contains('ui-toast'))
  // A floating piece without a role doesn't count as a dialog, so with keys it is left by its
  // button and not by Escape.
  const isDialog = !isToast && (await piece.getAttribute('role')) !== null
  // The shortest ones go by themselves; the way of keys to the others is tested beside them.
  if (isToast) await piece.evaluate(toast => (toast as HTMLElement).click())
  else if (way === 'keys' && isDialog) await page.keyboard.press('Escape')
  else if (await button.count()) await press(button, way)
  else {
    const pressOutside = () => (way === 'finger' ? page.touchscreen.tap(2, 2) : page.mouse.click(2, 2))
    // The press near the corner is repeated with each poll until nothing is shown.
    await expect.poll(() => pressOutside().then(() => page.locator(shown).count())).toBe(0)
  }
}

async function findSerious(page: Page): Promise<string[]> {
  // Colours are judged only after motion has ended. An endless animation has an infinite end time
  // and would never finish, so it is left out; a cancelled one rejects its promise, which
  // allSettled tolerates.
  await page.evaluate(() =>
    Promise.allSettled(document.getAnimations().flatMap(each => (Number.isFinite(each.effect?.getComputedTiming().endTime) ? each.finished : []))),
  )
  // The function runs in the page and can't see this module, so the selector is handed over as an
  // argument. It needs the axe script to have been added to the page before.
  const { violations } = await page.evaluate(shown => (window as unknown as { axe: typeof axe }).axe.run(shown, { resultTypes: ['violations'] }), shown)
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 160)}`))
}

const ways: Way[] = ['mouse', 'keys', 'finger']

test.each(ways)('by %s, whatever opens can be opened, is accessible, and can be left', { timeout: 300_000 }, async way => {
  const { page, errors } = await openCatalogue(way)
  await page.evaluate(axe.source)
  // Keys find what the mouse finds, so they look at the other theme.
  if (way === 'keys') await page.evaluate(() => document.body.classList.replace('tavrik-light-theme', 'tavrik-dark-theme'))
  let count = 0
  for await (const opener of eachOpener(page)) {
    count++
    const name = await nameOf(opener)
    await press(opener, way)
    // Exactly one: a second piece, or one left from the opener before, fails here too.
    await expect.poll(() => page.locator(shown).count(), { message: `${name} opens` }).toBe(1)
    // Findings are collected instead of thrown, so one run reports those of all openers.
    errors.push(...(await findSerious(page)).map(found => `${name}: ${found}`))
    // A toast may have gone by itself while axe was at work, and then there is nothing to leave.
    if (await page.locator(shown).count()) await leave(page, way)
    await expect.poll(() => page.locator(shown).count(), { message: `${name} closes` }).toBe(0)
    const isFocusBack = () => opener.evaluate(element => element === document.activeElement)
    if (way === 'keys') await expect.poll(isFocusBack, { message: `${name} gets the focus back` }).toBe(true)
  }
  // If the selectors ceased to match, the loop would run zero times and pass without having tried
  // anything.
  expect(count).toBeGreaterThan(30)
  expect(errors).toEqual([])
})

const stateOf = (control: Locator) =>
  control.evaluate(element => {
    // The snapshot is a string, so two of them compare with a plain !==. A checkbox might go from
    // [false,"on",null,...] to [true,"on",null,...]; what an element lacks becomes null. Where the
    // control has no aria-selected, that of its parent counts.
    const { checked, value, ariaSelected, ariaPressed, ariaExpanded, ariaValueNow, textContent } = element as HTMLInputElement
    return JSON.stringify([checked, value, ariaSelected ?? element.parentElement?.ariaSelected, ariaPressed, ariaExpanded, ariaValueNow, textContent])
  })

/** The first of each kind in each state of a sample. */
const kinds: [selector: string, use: (control: Locator, way: Way) => Promise<unknown>][] = [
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
      await control.scrollIntoViewIfNeeded()
      // The box is null for an element that isn't visible; the cast relies on the :visible filter
      // of the caller. Scrolling comes first, because the mouse and the touchscreen take viewport
      // coordinates and don't scroll by themselves.
      const { x, y, width, height } = (await control.boundingBox()) as { x: number; y: number; width: number; height: number }
      // 30% along the control, but at least 50 pixels in: a width of 300 gives 90, a width of 100
      // gives 50.
      const at = [x + Math.max(width * 0.3, 50), y + height / 2] as const
      return way === 'mouse' ? control.page().mouse.click(...at) : control.page().touchscreen.tap(...at)
    },
  ],
  [
    'input:is([type=text], [type=password]), textarea, [contenteditable]',
    async (control, way) => {
      // With keys the field is only focused, since the Space of press would be typed into it.
      await (way === 'keys' ? reachByKeys(control) : press(control, way))
      await control.page().keyboard.type('1')
    },
  ],
  [
    '.ui-bar__title[tavrik-inline-edit]',
    async (control, way) => {
      await (way === 'keys' ? reachByKeys(control).then(() => control.press('Enter')) : press(control, way))
      // These keys go to whatever has the focus by then, which need not be the title element
      // itself.
      for (const key of ['1', 'Enter']) await control.page().keyboard.press(key)
    },
  ],
]

test.each(ways)('by %s, every kind of control changes', { timeout: 300_000 }, async way => {
  const { page, errors } = await openCatalogue(way)
  const tried = new Set<string>()
  const samples = page.locator('.tavrik-catalogue__sample', { hasNot: page.getByRole('heading', { level: 2, name: /^(Buttons|Floating window)$/ }) })
  for (const frame of await samples.locator(frames).all()) {
    for (const [selector, use] of kinds) {
      // The :is() makes the conditions hold for each part of a selector with commas; without it
      // they would bind to the last part alone.
      const usable = frame.locator(`:is(${selector}):visible:not(:disabled, [readonly], [aria-disabled=true], [aria-readonly=true])`).first()
      if (!(await usable.count())) continue
      // It may no longer match once it has changed.
      await usable.evaluate(element => {
        document.querySelector('[data-tried]')?.removeAttribute('data-tried')
        element.setAttribute('data-tried', '')
      })
      // The mark stays on the same element. The selector for an unchecked radio, looked up again
      // after the press, would find the next unchecked one.
      const control = page.locator('[data-tried]')
      const [name, before] = [await nameOf(control), await stateOf(control)]
      await use(control, way)
      // A control that has left the page counts as changed. That is asked first, as reading the
      // state of a missing element would wait for it.
      const hasChanged = async () => !(await control.count()) || (await stateOf(control)) !== before
      await expect.poll(hasChanged, { message: `${name} (${selector})` }).toBe(true)
      // Takes the typed character out again, if the field still has the focus.
      if (await page.locator('[data-tried]:is(input, textarea, [contenteditable]):focus').count()) await page.keyboard.press('Backspace')
      tried.add(selector)
    }
  }
  // A frame may lack a kind, but each kind must have been found in at least one frame. Both sides
  // are sorted, as the order of discovery depends on the samples.
  expect([...tried].sort()).toEqual(kinds.map(([selector]) => selector).sort())
  expect(errors).toEqual([])
})

async function counterOf(page: Page): Promise<() => Promise<{ nodes: number; listeners: number }>> {
  const devtools = await page.context().newCDPSession(page)
  return async () => {
    // What one collection sets free may hold more.
    for (const _ of [1, 2]) await devtools.send('HeapProfiler.collectGarbage')
    // These counters include nodes that are detached from the document but still held by a script,
    // which a query of the page would miss.
    const { nodes, jsEventListeners } = await devtools.send('Memory.getDOMCounters')
    return { nodes, listeners: jsEventListeners }
  }
}

/** Runs in the page. Toasts pile up and go together, since some of them take their time. */
async function openAndClose(opener: HTMLElement, { shown, times }: { shown: string; times: number }): Promise<void> {
  // A timeout without delay lets the page's other tasks run between two steps.
  const pause = () => new Promise(resolve => setTimeout(resolve))
  for (let time = 0; time < times; time++) {
    opener.click()
    while (!document.querySelector(shown)) await pause()
    await pause()
    if (document.querySelector('.ui-toast')) continue
    // Looked up anew each time, since closing one piece may leave another.
    for (let piece = document.querySelector(shown); piece; piece = document.querySelector(shown)) {
      if (piece.role) piece.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, bubbles: true, cancelable: true }))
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
async function showAndHide(search: HTMLInputElement, { title, times }: { title: string; times: number }): Promise<void> {
  // Even turns search for the odd text, odd turns for the title. So 2 times gives four turns, and
  // the last one always leaves the sample on the page for its openers.
  for (let time = 0; time < times * 2; time++) {
    search.value = time % 2 ? title : 'nothing is called so'
    // Setting the value by script fires no event, so the search would not notice it.
    search.dispatchEvent(new Event('input', { bubbles: true }))
    await new Promise(resolve => setTimeout(resolve))
  }
}

/** The browser itself keeps a few, such as the element that had the focus last. One that stays each time would be a hundred. */
const slack = 50

test('nothing stays behind of a piece that was there a hundred times', { timeout: 900_000 }, async () => {
  const { page, errors } = await openCatalogue('mouse')
  const count = await counterOf(page)
  async function use(title: string, times: number): Promise<void> {
    await searchOf(page).evaluate(showAndHide, { title, times })
    await sampleOf(page, title).waitFor()
    for (const opener of await openersOf(page, title)) await opener.evaluate(openAndClose, { shown, times })
  }
  for (const title of await titlesOf(page)) {
    // What is created once, at first use, belongs to the baseline and must not count as growth.
    await use(title, 2)
    const before = await count()
    await use(title, 100)
    // The worse of the two counts. One listener kept per round gives 100, above the slack, even if
    // the nodes stay level. Each poll collects garbage again before it counts.
    const growth = () => count().then(({ nodes, listeners }) => Math.max(nodes - before.nodes, listeners - before.listeners))
    // Work that a piece showed may still be under way, and hold it until then.
    await expect.poll(growth, { message: title }).toBeLessThanOrEqual(slack)
  }
  expect(errors).toEqual([])
})
