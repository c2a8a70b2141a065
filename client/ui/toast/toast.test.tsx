/*
 * Tests the toast service in a browser page, partly by its list alone and partly drawn by
 * `Toasts`: closing, timers, keyboard use and position. Each test calls `start` for a service of
 * its own, and `draw` where elements are clicked, focused or measured. The tests that count
 * milliseconds call `holdTime` before they create a toast, since a timer started earlier would run
 * in real time.
 */
import '../styles/layers.css'
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, setTexts } from '#client/core'
import texts from '#localization/en/ui.toast.json'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { Button } from '../button/button'
import { withDialogs } from '../dialog/testing'
import { keptFromToasts } from './keep-clear'
import { makeToastService, type ToastOptions } from './toast-service'
import { Toasts } from './toasts'

/**
 * The service gets the same event object that is returned as `events`, so a test can replace its
 * answer about dragging and the toasts will hear the new one.
 */
function start() {
  setTexts(texts)
  const application = withDialogs(pageServices())
  const events = application.get('TavrikGlobalEventService')
  const toasts = makeToastService({ TavrikGlobalEventService: events })
  application.provide('ToastService', toasts)
  const titles = () => toasts.toasts$.getValue().map(({ title }) => title)
  return { toasts, titles, events, scope: applicationScope(application) }
}

/**
 * Real timers come back when the test ends, even if it fails, so that later tests can wait for the
 * page again.
 */
function holdTime(): (milliseconds: number) => void {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  return milliseconds => void vi.advanceTimersByTime(milliseconds)
}

/**
 * The button beside the toasts gives the focus a place to come from and return to.
 */
function draw(scope: ReturnType<typeof start>['scope']): HTMLElement {
  return show(
    <>
      <Button>Elsewhere</Button>
      <Toasts />
    </>,
    scope,
  )
}
/**
 * Finds a button by its text or, where it shows only an icon, by its label. The last match counts.
 * The name must exist: the cast hides a missing one.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].findLast(
    each => each.textContent === name || each.ariaLabel === name,
  ) as HTMLElement

test('a key allows one toast, which stays as it is; each comes last unless it belongs on top', () => {
  const { toasts, titles } = start()
  const first = toasts.create({ title: 'Reminder', uniqueKey: 'reminder' })
  expect(toasts.create({ title: 'Another', type: 'error', uniqueKey: 'reminder' })).toBe(first)
  toasts.create({ title: 'Top', renderOnTop: true })
  toasts.create({ title: 'Last' })
  expect(titles()).toEqual(['Top', 'Reminder', 'Last'])
  // Once its toast has left the list, the key is free again, and the next toast with it is a new
  // one at the end.
  first.dismiss()
  toasts.create({ title: 'Again', uniqueKey: 'reminder' })
  expect(titles()).toEqual(['Top', 'Last', 'Again'])
})

test('what is under way becomes its result in the same place, and goes when the first of its timers ends', () => {
  const pass = holdTime()
  const { toasts, titles } = start()
  const toast = toasts.create({ title: 'Exporting', showSpinner: true, timeout: 3000 })
  toasts.create({ title: 'Other' })
  pass(1000)
  // Both updates go through the first toast object. Each builds on what the list holds by then, so
  // the second one keeps the new title.
  toast.update({ title: 'Exported', showSpinner: false })
  toast.update({ type: 'success' })
  // This timer would end at 4000 milliseconds, but the one from the creation ends at 3000 and
  // closes the toast.
  toast.setToastTimeout(3000)
  expect(toasts.toasts$.getValue()[0]).toMatchObject({
    id: toast.id,
    title: 'Exported',
    showSpinner: false,
    type: 'success',
  })
  // 1000 and 1999 make 2999, one millisecond before the first timer ends.
  pass(1999)
  expect(titles()).toEqual(['Exported', 'Other'])
  pass(1)
  expect(titles()).toEqual(['Other'])
})

test('a toast that refuses to close outlives its timer, a click and its owner, and is asked each time', async () => {
  const pass = holdTime()
  const { toasts, titles, scope } = start()
  const onClose = vi.fn((): unknown => false)
  const toast = toasts.create({ title: 'Stays', timeout: 1000, onClose })
  // Drawn after the toast was created, so its element is there to be clicked without waiting for
  // another drawing.
  draw(scope)
  pass(1000)
  ;(document.querySelector('.ui-toast') as HTMLElement).click()
  toast.dismiss()
  expect(titles()).toEqual(['Stays'])
  // Asked once each by the timer, the click and the direct call.
  expect(onClose).toHaveBeenCalledTimes(3)
  // Only the answer false keeps a toast; undefined lets it go.
  onClose.mockReturnValue(undefined)
  toast.dismiss()
  expect(titles()).toEqual([])
})

test('a spinner goes with its work, and whoever waits hears how that ended', async () => {
  const { toasts, titles } = start()
  let fail = (_: unknown) => {}
  // A promise runs its function at once, so `fail` is the real one before anybody calls it.
  const work = new Promise<never>((_, reject) => (fail = reject))
  const outcome = toasts.createSpinner(work, { title: 'Exporting' })
  expect(titles()).toEqual(['Exporting'])
  fail('disk full')
  await expect(outcome).rejects.toBe('disk full')
  // The toast is dismissed before the rejection is passed on, so whoever hears of the failure
  // finds the list empty already.
  expect(titles()).toEqual([])
})

/**
 * The three extra fields steer the test and are taken out before the rest goes to `create`. After
 * the options each case names the element to click and how many toasts are left.
 */
type Case = ToastOptions & { isDrag?: boolean; closes?: boolean; keeps?: boolean }
test.each<[string, Case, string, number]>([
  ['a click closes a plain toast', {}, '.ui-toast', 0],
  ['one that ends a drag does not', { isDrag: true }, '.ui-toast', 1],
  ['some toasts ignore clicks', { onClick: false }, '.ui-toast', 1],
  ['but their buttons work, and may close them', { onClick: false, closes: true }, '.ui-toast button', 0],
  ['a button closes the others too', {}, '.ui-toast button', 0],
  ['unless it wants to keep its toast', { keeps: true }, '.ui-toast button', 1],
])('%s', async (_, { isDrag = false, closes = false, keeps = false, ...options }, clicked, left) => {
  const { toasts, titles, scope, events } = start()
  draw(scope)
  // May speak of `toast` before it is declared, because it runs only at the click further down.
  const undo = vi.fn((event: MouseEvent) => {
    if (closes) toast.dismiss()
    if (keeps) event.preventDefault()
  })
  const toast = toasts.create({
    title: 'Moved',
    showCustomButton: true,
    customButtonText: 'Undo',
    onCustomButtonClicked: undo,
    ...options,
  })
  await drawn()
  events.didCursorMoveDuringLastClick = () => isDrag
  // With a `detail` of 0 the click would count as one made by a key, and dragging would not be
  // asked about.
  document
    .querySelector(clicked)
    ?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }))
  expect(titles()).toHaveLength(left)
  expect(undo).toHaveBeenCalledTimes(clicked.endsWith('button') ? 1 : 0)
})

test('by keyboard people reach a toast from anywhere, take their time, and are back where they were', async () => {
  const { toasts, titles, scope } = start()
  draw(scope)
  const undo = vi.fn()
  const toast = toasts.success('Moved', { action: { title: 'Undo', onPress: undo } })
  await painted()
  button('Elsewhere').focus()
  // F6 goes through the buttons of the toast, then back to where the focus was, then round again.
  for (const name of ['Undo', 'Close notice', 'Elsewhere', 'Undo']) {
    await userEvent.keyboard('{F6}')
    expect(document.activeElement).toBe(button(name))
  }

  // The timer ends at once but finds the focus inside the toast, so it asks again every second
  // instead of closing it.
  toast.setToastTimeout(0)
  await painted()
  expect(titles()).toEqual(['Moved'])
  // Enter presses Undo, and the same click goes on to the toast and closes it. The focus must not
  // be lost with the button.
  await userEvent.keyboard('{Enter}')
  await painted()
  expect(undo).toHaveBeenCalledOnce()
  expect(titles()).toEqual([])
  expect(document.activeElement).toBe(button('Elsewhere'))
})

test('a hundred toasts later nothing is left of them', async () => {
  const { toasts, scope } = start()
  const page = draw(scope)
  await drawn()
  // Counted with the empty toast area already drawn, so that only what the toasts leave behind
  // makes a difference.
  const before = page.querySelectorAll('*').length
  for (let round = 0; round < 100; round++) {
    const toast = toasts.create({
      title: 'Moved',
      customDropdown: { iconClass: 'ti ti-time', title: 'Later', options: [] },
    })
    // Waiting after each change makes sure that every toast is really drawn and removed. Otherwise
    // the two changes could fall into one drawing.
    await drawn()
    toast.dismiss()
    await drawn()
  }
  await expect.poll(() => page.querySelectorAll('*')).toHaveLength(before)
})

test('an error goes when its cause is gone', () => {
  const { toasts, titles } = start()
  const isOnline$ = ObservableValue(false)
  // The second error has no `isSolved$`, so it must stay when the first one goes.
  toasts.error('You are offline', { message: 'This needs a connection.', isSolved$: isOnline$ })
  toasts.error('Not saved', { message: 'Try again later.' })
  isOnline$.setValue(true)
  expect(titles()).toEqual(['Not saved'])
})

// First a line fixed to the bottom grows and is let go, then the same line comes into sight by
// scrolling.
test('toasts stand above the line in which somebody writes, and an error has a cross that can be seen', async () => {
  const { toasts, scope } = start()
  const page = draw(scope)
  const line = document.createElement('div')
  line.style.cssText = 'position: fixed; inset: auto 0 0; height: 50px'
  page.append(line)
  const letGo = keptFromToasts(line)
  toasts.error('Not saved', { message: 'Try again later.' })
  const bottom = () => document.querySelector('.ui-toast')?.getBoundingClientRect().bottom ?? Number.NaN
  await painted()
  expect(getComputedStyle(button('Close notice')).opacity).toBe('1')
  expect(bottom()).toBeLessThanOrEqual(innerHeight - 50)
  // Nothing but the size changes here, so the toast can move only because the line's size is
  // observed.
  line.style.height = '120px'
  await expect.poll(bottom).toBeLessThanOrEqual(innerHeight - 120)
  letGo()
  await expect.poll(bottom).toBeGreaterThan(innerHeight - 50)

  const sheet = document.createElement('div')
  sheet.style.cssText = 'position: fixed; inset: 0; overflow: auto'
  // Two screen heights down, the line lies below the visible page and must not lift the toast yet.
  line.style.cssText = 'height: 50px; margin-top: 200vh'
  page.append(sheet)
  sheet.append(line)
  scope.own(keptFromToasts(line))
  await painted()
  expect(bottom()).toBeGreaterThan(innerHeight - 50)
  // Scroll events of an inner element don't bubble; the toasts hear of this one because they
  // listen in the capture phase. At the end of the sheet the line fills the lowest 50 pixels.
  sheet.scrollTop = sheet.scrollHeight
  await expect.poll(bottom).toBeLessThanOrEqual(innerHeight - 50)
})
