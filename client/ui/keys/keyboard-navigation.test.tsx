/*
 * Presses real keys in a small region of two groups and checks which element has the focus
 * afterwards. `open` draws the region anew and returns the click spy of the row and a reader for
 * the focused id. The table covers single moves from a given start, the last test the first focus
 * and the pressing of items.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, directive } from '#client/core'
import { pageServices, show } from '../../core/testing'
import { keyboardNavigation } from './keyboard-navigation'

/** Two groups: a row and a text, then a number and another row. */
function open(options?: Parameters<typeof keyboardNavigation>[1]) {
  const scope = applicationScope(pageServices())
  const press = vi.fn()
  const marks = (more: object = {}) => ({ 'tvn-item': '', ...more })
  show(
    <div ref={directive(keyboardNavigation(scope, options))}>
      <section tvn-group="">
        <div id="row" {...marks()} onClick={press} />
        <label {...marks({ 'tvn-delegate-focus': '', 'tvn-focus-next-on-enter': '' })}>
          <input id="text" type="text" value="ab" />
        </label>
      </section>
      <section tvn-group="">
        <label {...marks({ 'tvn-delegate-focus': '' })}>
          <input id="number" type="number" value="1" />
        </label>
        <div id="last" {...marks({ 'tvn-autofocus': 'false' })} />
      </section>
    </div>,
    scope,
  )
  return { press, focused: () => document.activeElement?.id }
}
const focus = (id: string) => document.getElementById(id)?.focus()

// Both ends wrap: Tab from the second group leads to the first, ArrowUp from the first item to the
// last. In `ab`, two ArrowRights after Home only bring the caret to 2, so the focus stays.
test.each([
  ['row', '{Tab}', 'number'],
  ['text', '{Tab}', 'number'],
  ['number', '{Tab}', 'row'],
  ['row', '{Shift>}{Tab}{/Shift}', 'number'],
  ['row', '{ArrowUp}', 'last'],
  ['last', '{ArrowDown}', 'row'],
  ['row', '{ArrowDown}', 'text'],
  ['text', '{Home}{ArrowRight}{ArrowRight}', 'text'],
  ['text', '{End}{ArrowRight}', 'number'],
  ['text', '{Home}{ArrowLeft}', 'row'],
  ['text', '{Enter}', 'number'],
  ['number', '{ArrowDown}', 'number'],
  ['row', '{Shift>}{ArrowDown}{/Shift}', 'row'],
])('from %s %s leads to %s', async (from, keys, to) => {
  const { focused } = open({ autofocus: false })
  // The row and the last item are plain divs, which ignore `focus()` without a tabindex.
  document.getElementById(from)?.setAttribute('tabindex', '0')
  focus(from)
  await userEvent.keyboard(keys)
  expect(focused()).toBe(to)
})

test('Enter and Space press an item, and what came first gets the focus by itself', async () => {
  const { press, focused } = open({ autofocus: true })
  // Polls, since the first focus waits until no items have appeared for 100 ms.
  await expect.poll(focused).toBe('row')
  await userEvent.keyboard('{Enter} ')
  expect(press).toHaveBeenCalledTimes(2)
})
