import type { UIRouter } from '@uirouter/core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { DeviceShell } from '../device-shell'
import { ObservableValue } from '../reactive/observable'
import { component } from '../screen/component'
import { pageServices, show } from '../testing'
import { isSecondPress } from './pointer'

function open(shell?: DeviceShell) {
  const services = pageServices().provide('DeviceShell', shell)
  const events = services.get('TavrikGlobalEventService')
  onTestFinished(events.destroy)
  return { services, events }
}

const mouse = (type: string, clientX: number) =>
  document.body.dispatchEvent(new MouseEvent(type, { bubbles: true, clientX, clientY: 10 }))

const pressSpace = () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', bubbles: true }))
test.each([
  ['5 pixels', 105, false, () => mouse('mousedown', 500)],
  ['6 pixels and back', 106, true, () => mouse('mousedown', 500)],
  ['6 pixels and back before a key', 106, true, pressSpace],
])('%s while the mouse is pressed are a drag: %s, %s', (_case, furthest, isDrag, next) => {
  const { events } = open()
  mouse('mousedown', 100)
  mouse('mousemove', furthest)
  mouse('mousemove', 100)
  mouse('mouseup', 100)
  mouse('mousemove', 500)
  expect([events.didCursorMoveDuringLastClick(), events.clientX$.getValue()]).toEqual([isDrag, 500])
  next()
  expect(events.didCursorMoveDuringLastClick()).toBe(false)
})

test.each([
  ['a double click', { detail: 2 }, 200, true],
  ['two clicks of somebody who looked first', { detail: 2 }, 400, false],
  ['a click elsewhere', { detail: 1 }, 100, false],
  ['two taps', { pointerType: 'touch', detail: 1, clientX: 10 }, 200, true],
  ['a tap on what is beside', { pointerType: 'touch', detail: 1, clientX: 60 }, 200, false],
])('%s: %j after %s ms are one press: %s', (_case, next, wait, isSecond) => {
  open()
  const began = performance.now() + 1
  const heard: boolean[] = []
  const click = (init: PointerEventInit, timeStamp: number) => {
    const make = (type: string) =>
      Object.defineProperty(new PointerEvent(type, { bubbles: true, ...init }), 'timeStamp', { value: timeStamp })
    document.body.dispatchEvent(make('pointerdown'))
    document.body.dispatchEvent(make('click'))
    heard.push(isSecondPress())
  }
  click({ ...next, detail: 1, clientX: 0 }, began)
  click(next, began + wait)
  // Somebody who goes on means it.
  click({ ...next, clientX: 0 }, began + 2 * wait)
  expect(heard).toEqual([false, isSecond, false])
})

test('the pointer follows one finger, and has no place once the last one is lifted', () => {
  const { events } = open()
  const touch = (type: string, ...places: number[]) => {
    const touches = places.map(
      (clientX, identifier) => new Touch({ identifier, target: document.body, clientX, clientY: 1 }),
    )
    document.body.dispatchEvent(new TouchEvent(type, { bubbles: true, touches }))
    return events.clientX$.getValue()
  }
  expect([touch('touchstart', 10), touch('touchmove', 20), touch('touchmove', 30, 90), touch('touchend')]).toEqual([
    10,
    20,
    20,
    undefined,
  ])
})

test('focus and keys are known to whoever hears of them, also when the event goes no further', async () => {
  const { events } = open()
  const input = show(<input onKeyDown={event => event.stopPropagation()} />).querySelector('input') as HTMLInputElement
  await userEvent.click(input)
  expect(events.focusedElement$.getValue()).toBe(input)
  await userEvent.keyboard('{Shift>}{a>}')
  expect([events.isShiftKeyPressed(), events.isAltKeyPressed(), events.getCurrentKeyCode()]).toEqual([true, false, 65])
  await userEvent.keyboard('{/a}{/Shift}')
  expect([events.isShiftKeyPressed(), events.getCurrentKeyCode()]).toEqual([false, null])
  input.blur()
  expect(events.focusedElement$.getValue()).toBeNull()
})

test('several resizes in one frame are told once, and everybody may ask for another', async () => {
  const { services, events } = open()
  const heard = vi.fn()
  services.get('ApplicationEventBus').on('tavrik-resize', heard)
  window.dispatchEvent(new Event('resize'))
  window.dispatchEvent(new Event('resize'))
  await new Promise(resolve => requestAnimationFrame(resolve))
  events.triggerResize()
  expect(heard.mock.calls).toEqual([[expect.any(Event)], [null]])
})

test('leaving the page is asked about until the answer is false or the question was taken back', () => {
  const { events } = open()
  let answer: boolean | undefined
  const stop = events.confirmUnsavedChangesBeforeUnload(() => answer)
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(isAsked()).toBe(true)
  answer = false
  expect(isAsked()).toBe(false)
  answer = true
  stop()
  expect(isAsked()).toBe(false)
})

test('a wait for a transition ends with it or with its time, and passes over those of other elements', async () => {
  const { events } = open()
  const place = show(<b />)
  const ended = vi.fn()
  const element = place.firstElementChild as Element
  const wait = (maxTransitionTime?: number) =>
    events
      .awaitTransitionEnd({ element: place, eventFilter: event => event.target === place, maxTransitionTime })
      .then(ended)
  const end = (where: Element) => where.dispatchEvent(new Event('transitionend', { bubbles: true }))
  const first = wait()
  const second = wait(0)
  end(element)
  await second
  expect(ended).toHaveBeenCalledOnce()
  end(place)
  await first
  expect(ended).toHaveBeenCalledTimes(2)
})

test.each([
  ['a dialog is open', 'list', true, 'closed'],
  ['nothing is open', 'list', false, 'index'],
  ['home is shown', 'index', false, 'left'],
  ['nobody is signed in', 'login', true, 'left'],
])('the back button of the phone while %s', (_case, state, hasDialog, expected) => {
  const log: string[] = []
  const back = new Event('backbutton', { cancelable: true })
  const shell = {
    platform: 'android',
    isPaused$: ObservableValue(false),
    onBackButton: (listener: (event: Event) => void) => {
      document.addEventListener('backbutton', listener, { once: true })
      return () => document.removeEventListener('backbutton', listener)
    },
    exitApp: () => log.push('left'),
  } as Partial<DeviceShell> as DeviceShell
  const { services, events } = open(shell)
  services.provide('TavrikRouter', {
    globals: { current: { name: state } },
    stateService: { go: (name: string) => log.push(name) },
  } as unknown as UIRouter)
  events.registerAndroidBackbuttonHandler(() => log.push('asked too late') > 0)()
  events.registerAndroidBackbuttonHandler(() => hasDialog && log.push('closed') > 0)
  document.dispatchEvent(back)
  expect([log, back.defaultPrevented]).toEqual([[expected], true])
})

test('a press counts for what it began on, also when leaving a field moves that away', async () => {
  open()
  const pressed: string[] = []
  const hasLine$ = ObservableValue(false)
  const Form = component('form', () => () => (
    <div onClick={event => pressed.push(`around ${(event.target as Element).id}`)}>
      <input onBlur={() => hasLine$.setValue(true)} />
      {hasLine$.getValue() && <p style="height: 100px">a new line</p>}
      <button type="button" id="save" style="display: block" onClick={() => pressed.push('save')}>
        Save
      </button>
    </div>
  ))
  const page = show(<Form />)
  await userEvent.click(page.querySelector('input') as HTMLInputElement)
  await userEvent.click(page.querySelector('button') as HTMLButtonElement)
  expect(pressed).toEqual(['around ', 'save', 'around save'])
})

test('a field that moves away under a finger gets the caret all the same', async () => {
  open()
  const hasTools$ = ObservableValue(true)
  const Form = component('form', () => () => (
    <div>
      <input onBlur={() => hasTools$.setValue(false)} />
      {hasTools$.getValue() && <p style="height: 100px">tools</p>}
      <input id="next" style="display: block" />
    </div>
  ))
  const page = show(<Form />)
  const [field, next] = page.querySelectorAll('input')
  field?.focus()
  next?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, isPrimary: true }))
  field?.blur()
  await expect.poll(() => page.querySelector('p')).toBeNull()
  // Browsers find out where a finger was only once it is lifted.
  for (const type of ['mousedown', 'mouseup', 'click']) page.dispatchEvent(new MouseEvent(type, { bubbles: true }))
  await expect.poll(() => document.activeElement?.id).toBe('next')
})
