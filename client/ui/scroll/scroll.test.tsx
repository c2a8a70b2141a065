/*
 * Drives scrolling through real elements and their events. The first test lets two screens overlap
 * under one remembered name and reads what `PrimaryScrollerService` tells; the second sends mouse
 * events by hand to a board with `dragScrollable`.
 */
import { expect, test, vi } from 'vitest'
import { applicationScope, directive, Scope } from '#client/core'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { dragScrollable } from './drag-scrollable'
import { ScrollPane } from './scroll-pane'
import kit from './tavrik.ui.module'

function start() {
  const application = pageServices()
  application.add([kit])
  return { scope: applicationScope(application), primary: application.get('PrimaryScrollerService') }
}
/**
 * While two screens overlap, this takes the one that stands last in the document.
 */
const pane = () => [...document.querySelectorAll<HTMLElement>('[tavrik-ui-scrollpane]')].at(-1) as HTMLElement
const Inbox = ({ height }: { height: number }) => (
  <div style="display: grid; grid-template-rows: 100px">
    <ScrollPane isPrimary="inbox">
      <div style={{ height: `${height}px` }} />
    </ScrollPane>
  </div>
)

test('the navigation bar follows the screen on show, and a screen comes back where it was scrolled to', async () => {
  const { scope, primary } = start()
  // A scope of its own lets this screen end while the application goes on.
  const inbox = new Scope('inbox', scope)
  show(<Inbox height={500} />, inbox)
  await painted()
  pane().scrollTop = 400
  await painted()
  expect(primary.primaryScrollTop$.getValue()).toBe(400)
  // 400 + 100 in sight reaches 500 - 1.
  expect(primary.primaryScrollerReachedEnd$.getValue()).toBe(true)

  // The next screen comes before this one has gone.
  show(<Inbox height={1000} />, scope)
  // The second pane is followed by now, so the cleanup of the first must leave offset and
  // dimensions alone.
  inbox.end()
  await painted()
  expect(pane().scrollTop).toBe(400)
  expect(primary.primaryScrollTop$.getValue()).toBe(400)
  expect(primary.primaryScrollerDimensions$.getValue()).toMatchObject({ height: 100, scrollHeight: 1000 })
  // The remembered 400 + 100 falls short of 1000 - 1.
  expect(primary.primaryScrollerReachedEnd$.getValue()).toBe(false)
  scope.end()
  expect(primary.primaryScrollerDimensions$.getValue()).toBe(null)
})

test('a board is moved by its ground, and the click at the end opens nothing', async () => {
  const { scope } = start()
  const open = vi.fn()
  const moves = directive(dragScrollable(scope, { ignored: () => ['.handle'] }))
  const place = show(
    <div ref={moves} style="width: 100px; height: 100px; overflow: auto">
      <button type="button" style="width: 500px; height: 500px" onClick={open}>
        <i class="handle" />
      </button>
    </div>,
    scope,
  )
  const [board, card, handle] = [
    place.firstElementChild,
    place.querySelector('button'),
    place.querySelector('i'),
  ] as HTMLElement[]
  const mouse = (type: string, target: EventTarget | undefined, clientX: number) =>
    target?.dispatchEvent(new MouseEvent(type, { clientX, bubbles: true, cancelable: true }))
  // Dispatched presses and releases cause no click by themselves, so one is sent at the end. It
  // goes to the card even when the drag began on the handle.
  const drag = (from: HTMLElement | undefined, to: number) => {
    mouse('mousedown', from, 100)
    for (let x = 99; x >= to; x--) mouse('mousemove', document, x)
    mouse('mouseup', document, to)
    mouse('click', card, to)
  }
  drag(card, 60)
  expect(board?.scrollLeft).toBe(40)
  expect(open).not.toHaveBeenCalled()
  await drawn()
  drag(card, 98)
  // Two pixels still count as a click, though they move the board from 40 to 42.
  expect(open).toHaveBeenCalledOnce()
  drag(handle, 60)
  // Still 42: a drag that begins on an ignored element adds nothing.
  expect(board?.scrollLeft).toBe(42)
})
