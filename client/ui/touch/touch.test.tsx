/*
 * Tests the tapped look and the custom pointer. The tests of taps build on `page()`, where events
 * are made by hand and time moves only through `wait`. The last test moves a real mouse and waits
 * for real drawing, so it does without the fake clock.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, Scope } from '#client/core'
import { drawn, pageServices, show } from '../../core/testing'
import { CustomCursor } from './custom-cursor'
import { showsTap, showTaps } from './tapped'

/**
 * A marked button inside a marked row, with different times (the default of 200 ms and 100 ms), so
 * that the time tells which of them was taken. The ignored place and the link have only the row
 * around them.
 */
function page() {
  vi.useFakeTimers()
  const scope = new Scope('taps')
  // The scope ends first, while the clock that its waits were made with is still in place.
  onTestFinished(() => {
    scope.end()
    vi.useRealTimers()
  })
  const place = show(
    <div id="row" {...showsTap(100)}>
      <button type="button" id="button" {...showsTap()}>
        <b id="word">More</b>
      </button>
      <i id="ignored" {...{ 'tavrik-ui-mobile-tapped-class-ignore': '' }} />
      <a id="link" href="#elsewhere">
        Elsewhere
      </a>
    </div>,
  )
  showTaps(scope, place)
  // The listeners sit on `place`, so the events must bubble. Plain ones will do, since only their
  // target is read.
  const send = (id: string, ...types: string[]) => {
    for (const type of types) place.querySelector(`#${id}`)?.dispatchEvent(new Event(type, { bubbles: true }))
  }
  const wait = (milliseconds: number) => vi.advanceTimersByTime(milliseconds)
  // Ids in the order of the page, with commas: both at once would give "row,button", so a single
  // id also proves that the other one is not tapped.
  const tapped = () => [...place.querySelectorAll('.tavrik-ui-mobile-tapped')].map(({ id }) => id).join()
  return { send, wait, tapped }
}

test('a quick tap shows from its click on, for as long as the element says, and only on the innermost one', () => {
  const { send, wait, tapped } = page()
  send('word', 'touchstart', 'touchend', 'click')
  expect(tapped()).toBe('button')
  wait(199)
  expect(tapped()).toBe('button')
  wait(1)
  expect(tapped()).toBe('')
  send('row', 'touchstart', 'touchend', 'click')
  expect(tapped()).toBe('row')
  wait(100)
  expect(tapped()).toBe('')
})

test('a finger that stays shows after 75 ms, until 300 ms after it went', () => {
  const { send, wait, tapped } = page()
  send('row', 'touchstart')
  wait(74)
  expect(tapped()).toBe('')
  wait(1)
  expect(tapped()).toBe('row')
  send('row', 'touchend')
  wait(299)
  expect(tapped()).toBe('row')
  wait(1)
  expect(tapped()).toBe('')
})

test('swiping shows nothing, nor do links and ignored places inside', () => {
  const { send, wait, tapped } = page()
  send('row', 'touchstart')
  wait(80)
  // At 80 ms the look is already there, as it comes at 75, so this shows that moving takes it away
  // again.
  send('row', 'touchmove')
  expect(tapped()).toBe('')
  for (const id of ['ignored', 'link']) {
    send(id, 'touchstart')
    wait(80)
    expect(tapped()).toBe('')
  }
})

test('a pointer of its own follows the mouse over an element, and goes with it', async () => {
  const place = show(
    // Known by its id: where the mouse lies over it already, the pointer may come while the test looks for it.
    <div id="area" style={{ width: '100px', height: '100px' }}>
      <CustomCursor>◯</CustomCursor>
    </div>,
    applicationScope(pageServices()),
  )
  const area = place.firstElementChild as HTMLElement
  await userEvent.hover(area, { position: { x: 30, y: 40 } })
  await drawn()
  const { left, top } = area.getBoundingClientRect()
  const cursor = place.querySelector('.tavrik-ui-custom-cursor') as HTMLElement
  // The test page may be shown smaller than it is, so a pixel may get lost.
  expect(Number.parseFloat(cursor.style.left)).toBeCloseTo(left + 30, -1)
  // With -1 digits `toBeCloseTo` lets a difference of less than 5 pixels pass.
  expect(Number.parseFloat(cursor.style.top)).toBeCloseTo(top + 40, -1)
  await userEvent.unhover(area)
  await drawn()
  expect(place.querySelector('.tavrik-ui-custom-cursor')).toBeNull()
})
