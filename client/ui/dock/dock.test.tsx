/*
 * Tries docking in a browser page. The first test takes a dialog through its whole round:
 * floating, docked, gone with its screen, back again and closed. The second makes the docks alone,
 * over `localStorage` and with fake time, and needs that storage empty at its start. The third
 * drags a single edge with pointer events of its own making.
 */
import '../styles/layers.css'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, Scope } from '#client/core'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { Button } from '../button/button'
import { defineDialog } from '../dialog/dialog'
import { DialogContent } from '../dialog/page-parts'
import { withDialogs } from '../dialog/testing'
import { DialogToggle } from '../dialog/toggle'
import { DockColumn } from './dock-column'
import { makeDocks } from './docks'
import { DraggableEdge } from './draggable-edge'

const Notes = defineDialog('Notes', { title: 'Notes', mode: 'dropdown', preferredDockMode: 'outerRight' }, () => () => (
  <DialogContent>
    <textarea aria-label="Notes" />
  </DialogContent>
))

beforeEach(() => localStorage.clear())

const column = () => document.querySelector('[dock-mode=outerRight]') as HTMLElement
const text = () => document.querySelector('textarea') as HTMLTextAreaElement
const button = (name: string) => document.querySelector(`[aria-label="${name}"], #${name}`) as HTMLElement

test('a dialog docks with what was typed, hides its toggle, and is back with it after a navigation, but not when people closed it', async () => {
  await page.viewport(1200, 800)
  const application = withDialogs(pageServices())
  const dialogs = application.get('TavrikUiDialogService')
  const scope = applicationScope(application)
  const opens = () => dialogs.createDialog(Notes)
  const Screen = () => (
    <DialogToggle dockableAs="wikiNavigation" opens={opens}>
      <Button id="notes">Notes</Button>
    </DialogToggle>
  )
  // By default this key is open at `innerLeft`. Floating and closed is the state from which the
  // click below opens the dialog.
  dialogs.updateDockSettings({ key: 'wikiNavigation', dockMode: 'none', isOpen: false })
  show(<DockColumn mode="outerRight" />, scope)
  // The toggle gets a scope of its own, so that `screen.end()` takes it away while the column
  // stays.
  const screen = new Scope('screen', scope)
  show(<Screen />, screen)
  expect(column().offsetWidth).toBe(0)

  await userEvent.click(button('notes'))
  await painted()
  await userEvent.fill(text(), 'typed')
  await userEvent.click(button('UI.DIALOG.DOCK'))
  await painted()
  expect(column().contains(text())).toBe(true)
  expect(column().offsetWidth).toBe(400)
  await page.viewport(700, 800)
  await expect.poll(() => column().offsetWidth, { message: 'leaves room in a smaller window' }).toBe(350)
  // No code gives the textarea a value, so one drawn anew would be empty: the text shows that the
  // element itself was moved.
  expect(text().value).toBe('typed')
  expect(button('notes').checkVisibility()).toBe(false)

  screen.end()
  await drawn()
  await drawn()
  expect(text()).toBe(null)
  show(<Screen />, scope)
  await painted()
  expect(column().contains(text())).toBe(true)
  await userEvent.click(button('UI.DIALOG.CLOSE'))
  await painted()
  expect(dialogs.getDockSettingsForKey('wikiNavigation')).toMatchObject({ dockMode: 'outerRight', isOpen: false })
})

test('what people choose is stored once they rest, widths only where they differ; what can not be read is replaced', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // Each call stands for another visit: new docks that read what earlier ones left in the same
  // `localStorage`.
  const start = (isFramed = false) => {
    const onResized = vi.fn()
    return {
      docks: makeDocks({ scope: new Scope('test'), storage: localStorage, isFramed, countDocked: () => 0, onResized }),
      onResized,
    }
  }
  const stored = (key: string) => JSON.parse(localStorage.getItem(key) ?? 'null')

  const { docks, onResized } = start()
  docks.setWidthForDockMode('outerRight', 480)
  docks.setWidthForDockMode('outerRight', 500)
  docks.updateDockSettings({ key: 'entryDetails', dockMode: 'outerLeft' })
  // Both widths and the new place fall into one burst. At 499 ms nothing may be written yet; at
  // 500 ms the last width is, and `onResized` has been called once for the two.
  vi.advanceTimersByTime(499)
  expect(localStorage).toHaveLength(0)
  vi.advanceTimersByTime(1)
  expect(stored('tavrikWidthPerDockMode')).toEqual({ outerRight: 500 })
  expect(stored('tavrikDockSettings').entryDetails.dockMode).toBe('outerLeft')
  expect(onResized).toHaveBeenCalledOnce()
  expect(start().docks.getWidthForDockMode('outerRight')).toBe(500)
  expect(start().docks.getDockSettingsForKey('entryDetails').dockMode).toBe('outerLeft')
  expect(start(true).docks.getDockSettingsForKey('entryDetails').dockMode).toBe('outerRight')

  // 400 is the default of this column, so nothing differs any more and an empty object replaces
  // the stored 500.
  docks.setWidthForDockMode('outerRight', 400)
  vi.advanceTimersByTime(500)
  expect(stored('tavrikWidthPerDockMode')).toEqual({})
  // Whoever opens a list by its link may sign in later.
  docks.setDockSettings({ wikiNavigation: { dockMode: 'none', sortOrder: 0, isSetByLink: true } })
  // The table stored earlier still says `innerLeft`, as one entry set by a link keeps the whole
  // new table from being written.
  vi.advanceTimersByTime(500)
  expect(start().docks.getDockSettingsForKey('wikiNavigation').dockMode).toBe('innerLeft')
  localStorage.setItem('tavrikDockSettings', 'no table')
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  expect(start().docks.getDockSettingsForKey('entryDetails').dockMode).toBe('outerRight')
})

test('an edge follows the pointer within its bounds, and the arrows', async () => {
  const size$ = ObservableValue(320)
  const end = vi.fn()
  const edge = (
    <DraggableEdge
      position="left"
      getCurrentSize={() => size$.getValue()}
      getMinSize={() => 300}
      getMaxSize={() => 500}
      onSizeChanged={size => size$.setValue(size)}
      onResizeEnd={end}
    />
  )
  const place = show(edge, applicationScope(pageServices()))
  const handle = place.firstElementChild as HTMLElement
  const move = (type: string, clientX: number, target: EventTarget = document) =>
    target.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true }))
  move('pointerdown', 200, handle)
  // The drag begins at 200 with a size of 320, and going left enlarges. At 160 that makes 360; at
  // 10 it would be 510 and stops at 500; at 400 it would be 120 and stops at 300.
  for (const [clientX, size] of [
    [160, 360],
    [10, 500],
    [400, 300],
  ] as const) {
    move('pointermove', clientX)
    expect(size$.getValue()).toBe(size)
  }
  move('pointerup', 400)
  expect(end).toHaveBeenCalledOnce()
  move('pointermove', 100)
  handle.focus()
  // The move to 100 came after the release and changed nothing, so the arrows begin at 300. Left
  // adds a step of 20, and up means nothing to a left edge.
  await userEvent.keyboard('{ArrowLeft}{ArrowUp}')
  expect(size$.getValue()).toBe(320)
})
