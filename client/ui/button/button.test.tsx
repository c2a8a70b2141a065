/*
 * Checks in a real browser how buttons, and the rows and boxes beside them, take presses: how
 * large they are to the touch, which of several quick presses count, when they show that they are
 * busy and which failures they report. Two things hold back a second press here: work that is
 * still going on, and the rules of the `presses` module for presses that follow each other
 * closely. Tests of the latter add the module to the page services before drawing.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, component, ObservableValue, peek } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { pageServices, painted, show } from '../../core/testing'
import { openTestPage } from '../../testing'
import { Checkbox } from '../controls/box'
import { DragHandle } from '../drag'
import { ListRow } from '../rows/list-row'
import { Button } from './button'
import presses from './tavrik.ui.module'

test('on phones a small icon is touched on 40 px, also beside a handle', async () => {
  const { show } = await openTestPage()
  document.body.classList.add('tavrik-mobile')
  try {
    show(
      <div style={{ display: 'flex', gap: '8px', padding: '20px' }}>
        <Button kind="quiet" size="s" icon="settings" label="First" />
        <DragHandle name="Row" />
        <Button kind="quiet" size="s" icon="x" label="Last" />
      </div>,
    )
    for (const label of ['First', 'Last']) {
      const find = () => document.querySelector<HTMLElement>(`[aria-label="${label}"]`)
      await expect.poll(find).not.toBeNull()
      const element = find() as HTMLElement
      const { left, right, top, height } = element.getBoundingClientRect()
      // Tries a point in the middle of each pixel column, from 20 pixels left of the button to 20
      // right of it, at half its height. Counted are those where a touch would hit the button, so
      // what a neighbour takes for itself is not.
      const touched = Array.from({ length: right - left + 40 }, (_, x) => left - 20 + x + 0.5).filter(x =>
        element.contains(document.elementFromPoint(x, top + height / 2)),
      )
      expect(touched.length, label).toBeGreaterThanOrEqual(40)
    }
  } finally {
    // The body is shared with the tests that follow, so the class must go even if an expectation
    // fails.
    document.body.classList.remove('tavrik-mobile')
  }
})

test.each([
  ['button', (save: () => unknown) => <Button onPress={save}>Save changes</Button>],
  [
    'button with an icon',
    (save: () => unknown) => (
      <Button icon="plus" onPress={save}>
        Save changes
      </Button>
    ),
  ],
  ['row', (save: () => unknown) => <ListRow title="Save changes" onPress={save} />],
])(
  'a %s that is pressed twice acts once, turns without changing its width, and then takes the next press',
  async (_, draw) => {
    // Replaced with each call of `save`, so that the test decides when the work ends.
    let finish = () => {}
    const save = vi.fn(
      () =>
        new Promise<void>(resolve => {
          finish = resolve
        }),
    )
    const around = vi.fn()
    const place = show(<div style={{ display: 'inline-block' }}>{draw(save)}</div>)
    place.addEventListener('click', around)
    const pressed = place.querySelector('button') as HTMLElement
    await painted()
    // The first line of text brings the font.
    await document.fonts.ready
    // Measured only now, because a font that arrives later would change the width by itself.
    const { width } = pressed.getBoundingClientRect()
    await userEvent.dblClick(pressed)
    await expect.poll(() => pressed.ariaBusy).toBe('true')
    expect(pressed.getBoundingClientRect().width).toBe(width)
    // The second click neither starts the work again nor reaches the listener around the button.
    expect([save.mock.calls.length, around.mock.calls.length]).toEqual([1, 1])
    finish()
    await expect.poll(() => pressed.ariaBusy).toBe(null)
    await userEvent.click(pressed)
    expect(save).toHaveBeenCalledTimes(2)
  },
)

// Here `act` is done at once, so no running work can hold back the second and third press. What
// leads on or is switched back and forth must take all three; what creates something takes one.
test.each([
  ['a button', 1, (act: () => void) => <Button onPress={act}>New checklist</Button>],
  ['a row', 1, (act: () => void) => <ListRow title="New checklist" onPress={act} />],
  [
    'an arrow that leads on',
    3,
    (act: () => void) => <Button icon="chevron-right" label="Next" repeats onPress={act} />,
  ],
  ['a box that is ticked', 3, (act: () => void) => <Checkbox label="Monthly" value={false} onChange={act} />],
])('%s that is pressed three times at once acts %i times, however soon it is done', async (_case, times, draw) => {
  const act = vi.fn()
  const services = pageServices()
  services.add([presses])
  const place = show(draw(act), applicationScope(services))
  await userEvent.tripleClick(place.querySelector('button, input') as Element)
  expect(act).toHaveBeenCalledTimes(times)
})

// With Logo gone, the button of Flyer moves up under the resting pointer, and the second click of
// the double press lands on it. Flyer must stay.
test('what a first press has moved under the pointer takes no second one', async () => {
  const services = pageServices()
  services.add([presses])
  const rows$ = ObservableValue(['Logo', 'Flyer', 'Poster'])
  const Rows = component('rows', () => () => (
    <>
      {rows$.getValue().map(row => (
        <Button key={row} onPress={() => rows$.setValue(peek(rows$).filter(each => each !== row))}>
          Archive
        </Button>
      ))}
    </>
  ))
  const place = show(<Rows />, applicationScope(services))
  await userEvent.dblClick(place.querySelector('button') as Element)
  expect(peek(rows$)).toEqual(['Flyer', 'Poster'])
})

test.each([
  ['one after the other', 300, 'remove', ['Poster']],
  ['by a double press', 200, 'remove', ['Flyer', 'Poster']],
  ['with words that stay in their place', 300, 'Next', ['Flyer', 'Poster']],
])(
  'of rows that make room for the next, each is removed that somebody means: %s, %s ms apart',
  (_case, wait, name, left) => {
    const services = pageServices()
    services.add([presses])
    const rows$ = ObservableValue(['Logo', 'Flyer', 'Poster'])
    const Rows = component('rows', () => () => {
      const remove = () => rows$.setValue(peek(rows$).slice(1))
      // The same action once as an icon with a label and once as words. After 300 ms the icon
      // takes the second press, the words do not.
      const look = name === 'remove' ? ({ icon: 'x', label: name } as const) : { children: name }
      return (
        <>
          {rows$.getValue().map(row => (
            <Button key={row} {...look} onPress={remove} />
          ))}
        </>
      )
    })
    const place = show(<Rows />, applicationScope(services))
    const [first, second] = [...place.querySelectorAll('button')]
    const began = performance.now()
    // The second press comes with a `detail` of 2 in all cases, as the browser counts it for a
    // quick pair. Only the time and the look tell them apart.
    for (const [button, detail, timeStamp] of [
      [first, 1, began],
      [second, 2, began + wait],
    ] as const)
      for (const type of ['pointerdown', 'click']) {
        const event = new PointerEvent(type, { bubbles: true, cancelable: true, detail })
        // The time stamp of an event is read-only, so a property of its own covers it. This way
        // the distance is exact and the test need not wait.
        button?.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
      }
    expect(peek(rows$)).toEqual(left)
  },
)

test('a cell that the first press scrolls into sight leaves the second one to no neighbour', async () => {
  const services = pageServices()
  services.add([presses])
  const pressed: string[] = []
  // Two cells of 100 pixels stand in a frame of 140, so 60 is as far as it scrolls. The point at
  // 80 lies on Copies before and, being 140 into the content, on Amount afterwards.
  const scroll = (place: HTMLElement) => {
    place.scrollLeft = 60
  }
  const cells = ['Copies', 'Amount'].map(name => (
    <div key={name} role="gridcell" tabIndex={-1} style={{ flex: '0 0 100px' }}>
      {name}
    </div>
  ))
  const place = show(
    <div style={{ display: 'flex', width: '140px', overflow: 'auto' }}>{cells}</div>,
    applicationScope(services),
  )
  const grid = place.firstElementChild as HTMLElement
  grid.addEventListener('click', ({ target }) => {
    pressed.push((target as Element).textContent)
    scroll(grid)
  })
  const { left, top } = grid.getBoundingClientRect()
  const press = (x: number, detail: number) => {
    // Looked up anew for each press, since the first one has scrolled another cell to this point.
    const under = document.elementFromPoint(left + x, top + 5)
    for (const type of ['pointerdown', 'click'])
      under?.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, detail }))
  }
  press(80, 1)
  press(80, 2)
  expect(pressed).toEqual(['Copies'])
  // A `detail` of 1 begins a new press, which the neighbour does take.
  press(80, 1)
  expect(pressed).toEqual(['Copies', 'Amount'])
})

// The second press must get through to a text field even though it has a popup: the browser
// selects the word with it, here all four letters of "Logo".
test('a double press selects a word in a field that opens something', async () => {
  const services = pageServices()
  services.add([presses])
  const field = show(<input aria-haspopup="dialog" value="Logo" />, applicationScope(services)).querySelector('input')
  await userEvent.dblClick(field as Element, { position: { x: 10, y: 10 } })
  expect([field?.selectionStart, field?.selectionEnd]).toEqual([0, 4])
})

// The work never ends, so the button stays at it throughout. Whether it shows as busy then depends
// on the focus alone: not while it is in the modal dialog, and again once it is back.
test('a button does not turn while its work waits for an answer in a dialog', async () => {
  const place = show(
    <>
      <Button onPress={() => new Promise(() => {})}>Delete</Button>
      <div role="dialog" aria-modal="true" aria-label="Sure?">
        <button type="button">Yes</button>
      </div>
    </>,
  )
  const [pressed, answer] = place.querySelectorAll('button')
  await userEvent.click(pressed as Element)
  await expect.poll(() => pressed?.ariaBusy).toBe('true')
  answer?.focus()
  await expect.poll(() => pressed?.ariaBusy).toBe(null)
  pressed?.focus()
  await expect.poll(() => pressed?.ariaBusy).toBe('true')
})

test('what fails behind a button is reported, unless others tell of it or somebody changed their mind', async () => {
  // Replaced so that the expected fault is recorded here and does not reach the error handling of
  // the page.
  const reported = vi.spyOn(window, 'reportError').mockImplementation(() => {})
  const fault = new TypeError('undefined is no entry')
  // Each press takes the next reason: an error of the application, two ways of calling something
  // off, and a plain programming fault. Only the fault is to be reported. It comes last, so the
  // others have had their turn by then.
  const reasons = [new TavrikError('FORBIDDEN'), 'cancelled', new DOMException('Left', 'AbortError'), fault]
  const place = show(<Button onPress={() => Promise.reject(reasons.shift())}>Save</Button>)
  // Goes by the reasons left, not by a number of clicks: a press that is not taken uses up none
  // and is simply repeated.
  while (reasons.length) {
    await userEvent.click(place.querySelector('button') as Element)
  }
  await expect.poll(() => reported.mock.calls).toEqual([[fault]])
})
