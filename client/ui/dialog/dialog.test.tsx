/*
 * Checks in a browser how dialogs open, close, take over focus and early typing, and answer
 * whoever asked for them. A test builds its own application with start(), opens dialogs through
 * the service or a toggle, waits until focus and closing have taken effect, and then looks at the
 * boxes in the document and at the promises. Presses are partly made by hand, because their click
 * count and time stamp decide whether they belong to the press before. The window size and the
 * device flag outlive a test, so one that changes them registers the way back before it goes on.
 */
import '../styles/layers.css'
import { memoryLocationPlugin } from '@uirouter/core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import {
  applicationScope,
  component,
  createRouter,
  device,
  MissingFileError,
  ObservableValue,
  pressKey,
} from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { MenuDialog, MenuToggle } from '../action-sheet/menu'
import { Button } from '../button/button'
import { ConfirmDialog } from '../confirm/confirm-dialog'
import { TextField } from '../field'
import { holdTypingForNextDialog, holdTypingForNextMenu } from '../input/early-typing'
import shortcuts from '../keys/tavrik.shortcut.module'
import { ListRow } from '../rows/list-row'
import { ListSection } from '../rows/list-section'
import { type DialogOptions, defineDialog } from './dialog'
import { DialogContent, DialogHeader } from './page-parts'
import { withDialogs } from './testing'
import { DialogToggle } from './toggle'

/**
 * The plain form of many tests: one field labelled Name, which name() finds, and a Save button in
 * the header. What is typed goes into a copy, so the props of the dialog stay as they were given.
 */
const Rename = defineDialog<{ name: string }, string>('Rename', ({ name$ }, _, $dialog) => {
  const typed$ = ObservableValue(name$.getValue())
  // An empty text never reaches resolve, so a submit leaves the dialog open instead of answering
  // with nothing.
  $dialog.onSubmit(resolve => typed$.getValue() && resolve(typed$.getValue()))
  return () => (
    <>
      <DialogHeader title="Rename" submit="Save" />
      <DialogContent>
        <input
          aria-label="Name"
          value={typed$.getValue()}
          onInput={event => typed$.setValue(event.currentTarget.value)}
        />
      </DialogContent>
    </>
  )
})

/**
 * Each call builds an application from the given services, so a test can pass in another router or
 * a failing area. Reduced motion is set before a dialog opens, so that it holds for all that the
 * test opens.
 */
function start(services = pageServices()) {
  const application = withDialogs(services)
  const events = application.get('TavrikGlobalEventService')
  events.userPrefersReducedMotion = () => true
  return { scope: applicationScope(application), dialogs: application.get('TavrikUiDialogService') }
}

/**
 * Searches the document anew at each call and answers in document order, so with two boxes open
 * the tests find the later one at index 1.
 */
const boxes = () => [...document.querySelectorAll<HTMLElement>('.tavrik-ui-dialog')]
/**
 * Compares the whole text or the label, and the first match in the document wins. The cast hides
 * that there may be none yet, which is why some tests poll until the button is defined.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    each => each.textContent === name || each.ariaLabel === name,
  ) as HTMLElement
/**
 * With several Rename dialogs open this is the first field in the document. Before a dialog is
 * drawn it is null in spite of the cast.
 */
const name = () => document.querySelector('[aria-label=Name]') as HTMLInputElement
/** The keyboard changes hands, and what is closed goes, only after the present event. */
const settled = async () => {
  await painted()
  await drawn()
}
/**
 * Time of the last press made by pressWithMouse, kept between calls so that a second press can be
 * dated from the first.
 */
let pressedAt = 0
/**
 * The events of a mouse, of which the second press comes soon after the first, however long the page takes to show what
 * that one does. Answers whether they were free.
 */
const pressWithMouse = (element: Element | null | undefined, detail: number): boolean[] => {
  // A detail of 1 starts a new series at the present time; higher ones are dated 100 ms after the
  // press before. A first press at 5000 is followed by 5100 and 5200, even if drawing took a whole
  // second in between.
  pressedAt = detail > 1 ? pressedAt + 100 : performance.now()
  const options = { bubbles: true, cancelable: true, detail }
  // All three events are sent, even when an earlier one was prevented. Each answer is false if a
  // listener called preventDefault, and also if there is no element to press, so the result reads
  // in the order pointerdown, mousedown, click.
  return ['pointerdown', 'mousedown', 'click'].map(type => {
    const event = new PointerEvent(type, options)
    // An event's time stamp can not be set through its constructor and is read-only, so a property
    // on the event itself has to cover it.
    Object.defineProperty(event, 'timeStamp', { value: pressedAt })
    return element?.dispatchEvent(event) === true
  })
}
/**
 * The keys go to whatever has the focus. The wait comes after the whole string, so keys that need
 * the focus to have moved in between belong in separate calls.
 */
const press = async (keys: string) => {
  await userEvent.keyboard(keys)
  await settled()
}

test('a dialog answers with what was typed, or with nothing when it is left, and stays open over nothing typed', async () => {
  const { dialogs } = start()
  const answer = dialogs.show(Rename, { name: 'Rebrand' })
  await settled()
  expect(document.activeElement).toBe(name())
  await userEvent.fill(name(), '')
  await userEvent.click(button('Save'))
  await settled()
  // The empty text was refused, so the first answer is still pending and can be given by the
  // second Save.
  expect(boxes()).toHaveLength(1)
  await userEvent.fill(name(), 'Fresh')
  await userEvent.click(button('Save'))
  expect(await answer).toBe('Fresh')

  // Opened by hand this time, because open() rejects with the reason for leaving, where show()
  // answers undefined.
  const dialog = dialogs.createDialog(Rename, { name: 'Rebrand' })
  const left = dialog.open()
  await settled()
  await press('{Escape}')
  await expect(left).rejects.toBe('escape key press')
  expect(boxes()).toHaveLength(0)
})

test('what is typed while a dialog is on its way stands in its first field', async () => {
  const { dialogs } = start()
  // Starts as a function that does nothing, so that it can be called as far as the types know. The
  // promise passed to show() replaces it at once with its own resolve.
  let arrive = (_: { name: string }) => {}
  // Its button may be there before its code.
  holdTypingForNextDialog()
  // Without the way through the browser, which takes long on a busy machine: soon nobody expects a field any more.
  for (const letter of 'My ') pressKey(document.activeElement as Element, letter)
  // The props come as a promise that is still pending, so the dialog counts as opening and has no
  // field that could take the keys.
  const answer = dialogs.show(
    Rename,
    new Promise<{ name: string }>(resolve => {
      arrive = resolve
    }),
  )
  await settled()
  expect(dialogs.isOpening$.getValue()).toBe(true)
  // The x is taken back by the Backspace, so early typing has to be edited like a text and not
  // merely collected. “My ” and “Errands ” wait for the field, and the 2 follows once it is there.
  await userEvent.keyboard('Errx{Backspace}ands ')
  // The name arrives empty, so whatever the field holds afterwards was typed.
  arrive({ name: '' })
  await settled()
  await userEvent.keyboard('2')
  expect(name().value).toBe('My Errands 2')
  await userEvent.click(button('Save'))
  expect(await answer).toBe('My Errands 2')
  expect(dialogs.isOpening$.getValue()).toBe(false)
})

test('a dialog that somebody has typed for and left by Escape does not come any more', async () => {
  const { dialogs } = start()
  let arrive = (_: { name: string }) => {}
  const answer = dialogs.show(Rename, new Promise<{ name: string }>(resolve => (arrive = resolve)))
  // The Escape comes before arrive(), at a time when there is no box yet that could receive it.
  await userEvent.keyboard('Err{Escape}')
  arrive({ name: '' })
  expect(await answer).toBeUndefined()
  expect(boxes()).toHaveLength(0)
})

test('Escape closes the front piece only, Tab stays inside it, and the focus returns to what opened it', async () => {
  const { scope, dialogs } = start()
  show(<Button onPress={() => void dialogs.show(Rename, { name: 'Rebrand' })}>Open</Button>, scope)
  await userEvent.click(button('Open'))
  await settled()
  // Put into the page by hand, so that the outer dialog has a control from which the inner one
  // opens and to which the focus can return.
  name().insertAdjacentHTML('afterend', '<button>More</button>')
  button('More').onclick = () => void dialogs.show(Rename, { name: 'Inner' }, { mode: 'alert' })
  await userEvent.click(button('More'))
  await settled()
  // Pressed several times, so that Tab is also checked where it would leave the last control of
  // the inner dialog.
  for (const _ of [1, 2, 3, 4]) {
    await press('{Tab}')
    expect(boxes()[1]?.contains(document.activeElement)).toBe(true)
  }
  await press('{Escape}')
  // With repeat set this is an Escape from a key still held down. It arrives when the inner dialog
  // has just closed and must not take the outer one with it.
  const held = new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, repeat: true, bubbles: true })
  document.activeElement?.dispatchEvent(held)
  await settled()
  expect(boxes()).toHaveLength(1)
  expect(document.activeElement).toBe(button('More'))
  await press('{Escape}')
  expect(boxes()).toHaveLength(0)
  expect(document.activeElement).toBe(button('Open'))
})

test('back from the next page of a dialog the focus is where it was', async () => {
  const { dialogs } = start()
  // Both dialogs get the same container key, so the second becomes a page in the box of the first.
  void dialogs.show(Rename, { name: 'Outer' }, { containerKey: 'both' })
  await settled()
  const before = document.activeElement
  void dialogs.show(Rename, { name: 'Inner' }, { containerKey: 'both' })
  await settled()
  expect(document.activeElement).not.toBe(before)
  await press('{Escape}')
  expect(boxes()).toHaveLength(1)
  // Compares the element itself, so a field drawn anew with the same text would not do.
  expect(document.activeElement).toBe(before)
})

test('a press on other details wins over the first ones, which come by themselves and later', async () => {
  // Read before the change, so that the size can be put back even if an expectation fails on the
  // way.
  const [width, height] = [innerWidth, innerHeight]
  onTestFinished(() => page.viewport(width, height))
  await page.viewport(1200, 800)
  const { dialogs } = start()
  let loadFirst = (_: object) => {}
  // Holds back the props of the initial details until loadFirst() is called, which lets the test
  // press the other toggle in the meantime.
  const first = new Promise<object>(resolve => (loadFirst = resolve))
  const First = defineDialog('First', {}, () => () => <DialogHeader title="First" />)
  const Pressed = defineDialog('Pressed', {}, () => () => <DialogHeader title="Pressed" />)
  const Settings = defineDialog('Settings', { useAsMaster: true }, (_props, _scope, $dialog) => () => (
    <>
      <DialogToggle
        isInitialDetails
        opens={() => dialogs.createDialog(First, first as never, { containerKey: $dialog.containerKey })}
      >
        <button type="button">To the first</button>
      </DialogToggle>
      <DialogToggle opens={() => dialogs.createDialog(Pressed, {}, { containerKey: $dialog.containerKey })}>
        <button type="button">To the other</button>
      </DialogToggle>
    </>
  ))
  void dialogs.show(Settings, {})
  await expect.poll(() => button('To the other')).toBeDefined()
  button('To the other').click()
  await expect.poll(() => boxes()[0]?.textContent).toContain('Pressed')
  // Only now can the initial details be drawn, when the pressed ones already stand there. If
  // arriving last were enough, the box would now show “First”.
  loadFirst({})
  await settled()
  expect(boxes()[0]?.textContent).toContain('Pressed')
})

test('beside a list of pages Tab leads on in the page that was chosen, opened from it, or lost a control', async () => {
  const [width, height] = [innerWidth, innerHeight]
  onTestFinished(() => page.viewport(width, height))
  await page.viewport(1200, 800)
  const { dialogs } = start()
  // Decides whether Theme draws its Reset button. The alert that Reset opens sets it to false
  // before closing, so the control to which the focus would return is gone.
  const hasReset$ = ObservableValue(true)
  const Sure = defineDialog('Sure', { mode: 'alert', isForm: false }, (_props, _scope, $dialog) => () => (
    <Button
      onPress={() => {
        hasReset$.setValue(false)
        $dialog.cancel()
      }}
    >
      Yes
    </Button>
  ))
  const Theme = defineDialog('Theme', { isForm: false }, () => () => (
    <DialogContent>
      {hasReset$.getValue() && <Button onPress={() => void dialogs.show(Sure, {})}>Reset</Button>}
      <Button>Dark</Button>
    </DialogContent>
  ))
  // Passes on the key it was given by Settings, so the list, Looks and Theme all belong to one
  // container.
  const Looks = defineDialog('Looks', { isForm: false }, (_props, _scope, $dialog) => () => (
    <DialogContent>
      <DialogToggle opens={() => dialogs.createDialog(Theme, {}, { containerKey: $dialog.containerKey })}>
        <Button>Theme</Button>
      </DialogToggle>
    </DialogContent>
  ))
  // Both entries open the same page. The button after Looks is Privacy, where Tab would land by
  // the order of the document if it did not lead into the chosen page.
  const Settings = defineDialog('Settings', { useAsMaster: true, isForm: false }, (_props, _scope, $dialog) => () => (
    <nav>
      {['Looks', 'Privacy'].map(title => (
        <DialogToggle key={title} opens={() => dialogs.createDialog(Looks, {}, { containerKey: $dialog.containerKey })}>
          <Button>{title}</Button>
        </DialogToggle>
      ))}
    </nav>
  ))
  void dialogs.show(Settings, {})
  await settled()
  button('Looks').focus()
  await press('{Enter}')
  await press('{Tab}')
  expect(document.activeElement?.textContent).toBe('Theme')
  await press('{Enter}')
  await press('{Tab}')
  expect(document.activeElement?.textContent).toBe('Reset')
  await press('{Enter}')
  // Tab reaches the only button in the alert's own content and Enter presses it, which removes
  // Reset and leaves the alert.
  await press('{Tab}{Enter}')
  await expect.poll(() => document.querySelector('[role=alertdialog]')).toBeNull()
  // The focus has lost its place with Reset; Tab has to go on to Dark, which stood behind it, and
  // not back to the list.
  await press('{Tab}')
  expect(document.activeElement?.textContent).toBe('Dark')
})

test('Enter submits where the dialog wants it, but on a button it presses that button', async () => {
  const { dialogs } = start()
  const Question = defineDialog('Question', { submitOnEnter: true, mode: 'alert' }, (_, __, $dialog) => () => (
    <DialogContent>
      <Button onPress={() => void $dialog.cancel()}>Keep it</Button>
    </DialogContent>
  ))
  const archived = dialogs.show(Question)
  await settled()
  await press('{Enter}')
  // The dialog sets no answer of its own, so a submit gives null while leaving gives undefined.
  // The test tells the two ways apart by this.
  expect(await archived).toBe(null)
  const kept = dialogs.show(Question)
  await settled()
  button('Keep it').focus()
  // Had Ctrl Enter submitted the question, the answer would be null. Undefined shows that it was
  // left by the button.
  await press('{Control>}{Enter}{/Control}{Enter}')
  expect(await kept, 'not even with Ctrl, where the question is the other way round').toBe(undefined)

  // Runs once with submitOnEnter and once without, as Enter on a button must not submit the form
  // in either case, and Ctrl Enter must in both.
  for (const options of [{ submitOnEnter: true }, {}]) {
    const Task = defineDialog('Task', options, () => () => (
      <>
        <DialogHeader title="Task" submit="Save" />
        <DialogContent>
          <Button>Choose a list</Button>
        </DialogContent>
      </>
    ))
    const written = dialogs.show(Task)
    await settled()
    button('Choose a list').focus()
    await press('{Enter}')
    expect(boxes(), 'a form stays for its buttons').toHaveLength(1)
    await press('{Control>}{Enter}{/Control}')
    expect(await written, 'and Ctrl Enter finishes it from everywhere').toBe(null)
  }
})

test('a dropdown opens beside its toggle, where there is room; a click outside closes the newest only', async () => {
  const { scope, dialogs } = start()
  // Stands in the bottom right corner, 10 px from both edges, so the dropdown finds room only
  // above its toggle and to the left.
  const Menus = component('menus', () => () => (
    <div style="position: fixed; inset: auto 10px 10px auto">
      <DialogToggle
        opens={() => dialogs.createDialog(Rename, { name: 'Outer' }, { mode: 'dropdown', showHeader: false })}
      >
        <Button>Outer</Button>
      </DialogToggle>
    </div>
  ))
  show(<Menus />, scope)
  await userEvent.click(button('Outer'))
  await settled()
  const [outer] = boxes()
  // A box that still moves would give the wrong rectangle, so each of its animations has to end
  // before it is measured.
  await Promise.all(outer?.getAnimations().map(({ finished }) => finished) ?? [])
  const box = outer?.getBoundingClientRect()
  const toggle = button('Outer').getBoundingClientRect()
  // The right edges are flush, and the box ends 15 px above the toggle.
  expect(box?.right).toBe(toggle.right)
  expect(box?.bottom).toBe(toggle.top - 15)
  expect(button('Outer').ariaExpanded).toBe('true')
  // A detail of 2 marks the second half of a double click. It must not count as the press that
  // closes what the first half opened.
  button('Outer').dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  await settled()
  expect(boxes(), 'a double click opens it').toEqual([outer])

  // Stops the clock, so that the click below falls at the very moment of opening, however long the
  // drawing takes.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now())
  void dialogs.show(Rename, { name: 'Inner' }, { mode: 'dropdown', toggleElement: name() })
  await settled()
  document.body.click()
  await settled()
  expect(boxes()).toHaveLength(2) // the click may still belong to what opened them
  clock.mockRestore()

  // Half a second later, by the real clock again, a click outside no longer counts as part of the
  // opening.
  await new Promise(resolve => setTimeout(resolve, 500))
  document.body.click()
  await settled()
  expect(boxes()).toEqual([outer])
  // The second half of the click that has just closed the inner dropdown; the outer one has to
  // survive it.
  document.body.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  await settled()
  expect(boxes(), 'a double click closes one').toEqual([outer])
  await userEvent.click(button('Outer'))
  await settled()
  expect(boxes()).toHaveLength(0)
})

test('whoever has pressed the wrong cell gets that of the next press, however quickly it follows', async () => {
  const { scope, dialogs } = start()
  // The wide gap leaves room for the first dropdown between the two buttons, so the second stays
  // within reach of the pointer.
  const Cells = component('cells', () => () => (
    <div style="position: fixed; inset: 10px auto auto 10px; display: grid; gap: 400px">
      {['First', 'Second'].map(name => (
        <DialogToggle key={name} opens={() => dialogs.createDialog(Rename, { name }, { mode: 'dropdown' })}>
          <Button>{name}</Button>
        </DialogToggle>
      ))}
    </div>
  ))
  show(<Cells />, scope)
  await userEvent.click(button('First'))
  await expect.poll(() => boxes()).toHaveLength(1)
  // Follows without the pause that the other tests make. A press on another toggle has to count
  // even that soon after an opening.
  await userEvent.click(button('Second'))
  await expect.poll(() => name().value).toBe('Second')
  await expect.poll(() => boxes()).toHaveLength(1)
})

test('a right click beside a menu closes it before the next one opens, and leaves other dialogs alone', async () => {
  const { dialogs } = start()
  void dialogs.show(Rename, { name: 'Window' })
  await settled()
  const [behind] = boxes()
  // The toggle is an element outside the document, so no press in this test can fall on it.
  void dialogs.show(Rename, { name: 'Menu' }, { mode: 'dropdown', toggleElement: document.createElement('i') })
  await expect.poll(() => boxes()).toHaveLength(2)
  await new Promise(resolve => setTimeout(resolve, 500))
  // Sends the contextmenu event alone, without the pointer events of a real right click, so
  // nothing but this event can close the menu.
  const pressRight = (element?: Element) =>
    element?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, composed: true }))
  pressRight(boxes()[1])
  await settled()
  expect(boxes()).toHaveLength(2)
  // The first round closes the menu. The second finds none open and must not close the window
  // behind in its stead.
  for (const _ of [1, 2]) {
    pressRight(document.body)
    await settled()
    expect(boxes()).toEqual([behind])
  }
})

test('a later page of a dropdown is no wider than it asks to be, however long its texts are', async () => {
  const { dialogs } = start()
  const Choose = defineDialog('ChooseByText', { size: 'small', maxWidthInDropdownMode: 300 }, () => () => (
    <DialogContent>{'A long summary '.repeat(40)}</DialogContent>
  ))
  // Shared by both dialogs, so Choose comes as a later page in the box that Rename has opened, and
  // has to bring its own width with it.
  const options = { mode: 'dropdown', containerKey: 'cell', toggleElement: document.body } as const
  void dialogs.show(Rename, { name: 'Cell' }, options)
  await settled()
  void dialogs.show(Choose, {}, options)
  await expect.poll(() => boxes()[0]?.textContent).toContain('A long summary')
  // The text runs to 600 characters, far more than fit into one line of 300 px, so the box grows
  // exactly to its limit.
  await expect.poll(() => boxes()[0]?.offsetWidth).toBe(300)
})

// The first entry completes the title of the test; the second says whether the button gets the
// promise of the dialog back.
test.each([
  ['', false],
  [' and waits for it', true],
])(
  'a button that opens a dropdown by itself%s opens one, also by a double click, and closes it by the next press',
  async (_, waits) => {
    const { scope, dialogs } = start()
    const opens = ({ currentTarget }: MouseEvent) => {
      const options = { mode: 'dropdown', toggleElement: currentTarget as Element } as const
      const opened = dialogs.show(Rename, { name: 'Rebrand' }, options)
      // The promise is pending as long as the dialog is open, so a button that waits for it must
      // still take the press that closes the dropdown.
      return waits ? opened : undefined
    }
    show(<Button onPress={opens}>Rename</Button>, scope)
    // Both clicks run without a pause between them, before the page can draw anything of the
    // dialog.
    for (const _ of [1, 2]) button('Rename').click()
    await settled()
    expect(boxes()).toHaveLength(1)
    await new Promise(resolve => setTimeout(resolve, 500))
    button('Rename').click()
    await settled()
    expect(boxes()).toHaveLength(0)
  },
)

test('a button that is pressed twice opens one dialog, which takes no second press that began elsewhere', async () => {
  const { scope, dialogs } = start()
  show(<Button onPress={() => void dialogs.show(Rename, { name: 'Rebrand' })}>Rename</Button>, scope)
  await userEvent.dblClick(button('Rename'))
  await settled()
  expect(boxes()).toHaveLength(1)

  // Covers the helper of the same name that types keys: this one presses an element with a given
  // click count and returns the wait for the result.
  const press = (element: Element, detail: number) => {
    pressWithMouse(element, detail)
    return settled()
  }
  // As when a choice makes the dialog smaller.
  await press(name(), 1)
  // The first half of this press went to the field, so the second half on Save must not submit,
  // although Save itself has not been pressed before.
  await press(button('Save'), 2)
  expect(boxes()).toHaveLength(1)
  // A press that begins on Save does submit, and as the name is not empty, the dialog goes.
  await press(button('Save'), 1)
  await expect.poll(boxes).toHaveLength(0)
})

test('a double press neither chooses from what its first half opens, nor presses what that has uncovered', async () => {
  const { scope, dialogs } = start()
  const Color = defineDialog<object, string>('Color', { isForm: false }, (_, __, $dialog) => () => (
    <input type="radio" aria-label="Red" onClick={() => void $dialog.finish('red')} />
  ))
  // Uses open before the line that defines it, which works because the handler runs only at a
  // press, when open has its value.
  const Kinds = defineDialog<object, string>('Kinds', { isForm: false }, () => () => (
    <input type="radio" aria-label="Kind" onClick={() => open({ containerKey: 'kinds' })} />
  ))
  const onResult = vi.fn()
  // Reports every end of a Color dialog, so one that was merely left would show up as a call with
  // undefined.
  const open = (options?: DialogOptions) => void dialogs.show(Color, {}, options).then(onResult)
  show(<input type="radio" aria-label="Colour" onClick={() => open()} />, scope)
  show(
    <input type="radio" aria-label="Kinds" onClick={() => void dialogs.show(Kinds, {}, { containerKey: 'kinds' })} />,
    scope,
  )
  // Each row gives the label, the click count and the number of boxes left afterwards. Colour
  // opens the dialog; the second half of that press on Red chooses nothing; a fresh press on Red
  // chooses and closes; its second half falls on the uncovered Colour and opens nothing.
  for (const [label, detail, dialogsLeft] of [
    ['Colour', 1, 1],
    ['Red', 2, 1],
    ['Red', 1, 0],
    ['Colour', 2, 0],
    ['Kinds', 1, 1],
    ['Kind', 1, 1],
    // The next page of the same dialog.
    ['Red', 2, 1],
  ] as const) {
    // Takes the answer of mousedown, the middle one of the three. Its default action moves the
    // focus, so false means that the press was held off before it could do even that.
    const [, movesFocus] = pressWithMouse(document.querySelector(`[aria-label=${label}]`), detail)
    await settled()
    expect([label, detail, movesFocus, boxes().length]).toEqual([label, detail, detail === 1, dialogsLeft])
  }
  // Three presses fell on Red, but only the one with a detail of 1 gave a result.
  expect(onResult.mock.calls).toEqual([['red']])
})

test('whoever leafs quickly by an arrow that each next dialog has gets as far as they press, and closes one by a double press', async () => {
  const { dialogs } = start()
  // Each entry finishes itself and opens the next one within the same press, so a row of quick
  // presses meets a new dialog every time.
  const Entry = defineDialog<{ place: number }, void>('Entry', { isForm: false }, ({ place$ }, _, $dialog) => () => {
    const goOn = () => {
      void $dialog.finish()
      void dialogs.show(Entry, { place: place$.getValue() + 1 })
    }
    // Only Next has repeats, so it goes on taking presses with a click count above 1, while Close
    // takes just the first of a series.
    return (
      <>
        <p>Entry {place$.getValue()}</p>
        <Button label="Next" repeats onPress={goOn} />
        <Button label="Close" onPress={() => void $dialog.finish()} />
      </>
    )
  })
  async function pressQuickly(label: string): Promise<void> {
    // The counts 1, 2 and 3 form one series. The button is looked up in the last box for each
    // press, since the one before may have gone with its dialog.
    for (const detail of [1, 2, 3]) {
      pressWithMouse(boxes().at(-1)?.querySelector(`[aria-label=${label}]`), detail)
      await settled()
    }
  }
  const texts = () => boxes().map(box => box.querySelector('p')?.textContent)
  void dialogs.show(Entry, { place: 1 })
  await settled()
  await pressQuickly('Next')
  // Three presses, beginning at entry 1, lead by way of 2 and 3 to entry 4.
  expect(texts()).toEqual(['Entry 4'])
  void dialogs.show(Entry, { place: 5 })
  await settled()
  await pressQuickly('Close')
  // The first press closes entry 5. The other two then reach the Close button of entry 4, now the
  // last box, and must leave it open.
  expect(texts()).toEqual(['Entry 4'])
})

test('pressing a toggle again chooses nothing', async () => {
  const { scope, dialogs } = start()
  const Color = defineDialog<object, string | null>('Color', { isForm: false }, (_, __, $dialog) => () => (
    <Button onPress={() => void $dialog.finish('red')}>Red</Button>
  ))
  const onResult = vi.fn()
  show(
    <DialogToggle opens={() => dialogs.createDialog(Color, {}, { mode: 'dropdown' })} onResult={onResult}>
      <Button>Colour</Button>
    </DialogToggle>,
    scope,
  )
  // The three presses on the toggle open, close and open again, and Red then chooses. The closing
  // in between must not call onResult, not even with undefined.
  for (const name of ['Colour', 'Colour', 'Colour', 'Red']) {
    await userEvent.click(button(name))
    await settled()
  }
  expect(onResult.mock.calls).toEqual([['red']])
  expect(boxes()).toHaveLength(0)
})

test('a dialog whose code can not be fetched counts as left, and the question that tells of it opens all the same', async () => {
  // Makes this way of loading fail as well, with the same error as the first round of the loop
  // below.
  const areas = { addAfterHome: () => Promise.reject(new TavrikError('NOT_AVAILABLE_OFFLINE')) }
  const { dialogs } = start(pageServices().provide('Areas', areas as never))
  const { files, pathOfDialog } = await import('./dialog-imports')
  const path = pathOfDialog('TavrikUiDatePickerDialog') as string
  const load = files[path] as () => Promise<never>
  // The table of loaders belongs to the module and outlives the test, so the real entry goes back
  // in whatever happens.
  onTestFinished(() => {
    files[path] = load
  })
  for (const error of [new TavrikError('NOT_AVAILABLE_OFFLINE'), new MissingFileError('/date.js')]) {
    files[path] = () => Promise.reject(error)
    // Both failures answer undefined, just as if somebody had left the dialog, so callers need no
    // handling of their own.
    expect(await dialogs.show('TavrikUiDatePickerDialog', {} as never)).toBeUndefined()
  }
  void dialogs.show(ConfirmDialog, { title: 'Not available offline' })
  await expect.poll(() => boxes().length).toBe(1)
})

test('an action of a menu runs with the focus back at the toggle, so that it returns there from the next dialog', async () => {
  const { scope, dialogs } = start()
  const rename = vi.fn(() => void dialogs.show(Rename, { name: 'Rebrand' }))
  // Holds a false entry and more lines than can be shown. The false one is skipped, one line stays
  // between Open and Rename, and the two at the end have nothing to divide, which leaves a single
  // rule.
  const items = () => [
    { title: 'Open' },
    false as const,
    'line' as const,
    { title: 'Rename', onPress: rename },
    'line' as const,
    'line' as const,
  ]
  show(
    <MenuToggle items={items}>
      <Button>More</Button>
    </MenuToggle>,
    scope,
  )
  await userEvent.click(button('More'))
  await settled()
  expect(document.querySelectorAll('[role=menu] hr')).toHaveLength(1)
  // Goes to Rename by its first letter; Enter then runs its action.
  await press('r')
  await press('{Enter}')
  expect(rename).toHaveBeenCalledOnce()
  expect(boxes()).toHaveLength(1)
  await press('{Escape}')
  // The new dialog remembers what had the focus when it opened. Had that still been the entry of
  // the menu, there would be nothing left to return to.
  expect(document.activeElement).toBe(button('More'))
})

test('what is typed behind the name of an action, before its menu is there, stands in the dialog that it opens', async () => {
  const { scope, dialogs } = start()
  show(<Button>More</Button>, scope)
  const renamed: unknown[] = []
  const rename = () => void dialogs.show(Rename, { name: 'Rebrand' }).then(name => renamed.push(name))
  const items = () => [{ title: 'Open' }, { title: 'Rename', onPress: rename }]
  // Chooses Rename once by its letters and once by an arrow. A single ArrowDown is enough, because
  // in this menu the first entry counts as focused from the start.
  for (const chosen of ['ren', '{ArrowDown}']) {
    button('More').focus()
    // Its code may have to come first.
    holdTypingForNextMenu()
    // All of this comes before the menu has even been asked for. What stands before Enter belongs
    // to the menu, and “Tea ” to the dialog that the chosen action will open.
    await userEvent.keyboard(`${chosen}{Enter}Tea `)
    void dialogs.show(MenuDialog, { items }, { toggleElement: button('More') })
    // Typed after the call but without waiting for the menu, so “shop” has to join “Tea ” on its
    // way into the field.
    await userEvent.keyboard('shop')
    await expect.poll(() => name()?.value).toBe('Tea shop')
    await userEvent.click(button('Save'))
    await settled()
  }
  expect(renamed).toEqual(['Tea shop', 'Tea shop'])
})

interface ChoiceRow {
  title: string
  onPress: () => unknown
}
/**
 * A menu made of ordinary rows. It has to treat early keys as MenuDialog does, except that no row
 * has the focus at first.
 */
const Choices = defineDialog<{ items: () => ChoiceRow[] }>(
  'Choices',
  { isForm: false, bringsField: true },
  ({ items }, _, $dialog) =>
    () => (
      <ListSection isMenu>
        {items().map(({ title, onPress }) => (
          <ListRow
            key={title}
            role="menuitem"
            title={title}
            onPress={() => {
              // The action runs before the dialog is left, and leaving gives no result, so the
              // choice is known only through this call.
              onPress()
              void $dialog.cancel()
            }}
          />
        ))}
      </ListSection>
    ),
)

// Runs four cases for each of the two menus, eight tests in all. Two arrows lead from the focused
// Rename to Delete in the menu, but only to Duplicate among the rows. The letters d and u pass
// over Delete, which shares just the first of them. Where undefined is expected, the menu stays
// open.
test.each(
  [MenuDialog, Choices].flatMap(Menu =>
    (
      [
        // Among rows none has the focus before.
        ['its first letters', ['d', 'u', 'Enter'], 'Duplicate'],
        ['arrows', ['ArrowDown', 'ArrowDown', 'Enter'], Menu === Choices ? 'Duplicate' : 'Delete'],
        ['a word that stands nowhere', ['d', 'x', 'Enter'], undefined],
        ['the same key twice', ['Enter'], undefined],
      ] as const
    ).map(given => [Menu === Choices ? 'rows' : 'a menu', ...given, Menu] as const),
  ),
)('for %s: %s, pressed before it is there, choose what they would in it', async (_, __, keys, expected, Menu) => {
  const { scope, dialogs } = start()
  const pressed = vi.fn()
  const items = ['Rename', 'Duplicate', 'Delete'].map(title => ({ title, onPress: () => pressed(title) }))
  show(<Button>More</Button>, scope)
  button('More').focus()
  void dialogs.show(Menu, { items: () => items }, { toggleElement: button('More') })
  // Sent without a pause after show(), so nothing of the dialog is drawn yet and the keys still go
  // to the button More.
  for (const key of keys) pressKey(document.activeElement as Element, key)
  await settled()
  expect(pressed.mock.calls.flat()).toEqual(expected ? [expected] : [])
  expect(boxes()).toHaveLength(expected ? 0 : 1)
})

test('arrows belong to a part of the dialog that has the focus already, and choose nothing', async () => {
  const { dialogs } = start()
  const pressed = vi.fn()
  const Size = defineDialog('Size', { bringsField: true }, () => () => (
    <DialogContent>
      <Button onKeyDown={(event: KeyboardEvent) => pressed(event.key)}>2 rows</Button>
    </DialogContent>
  ))
  void dialogs.show(Size, {})
  await settled()
  button('2 rows').focus()
  // The button with the focus gets the arrow once, through its own handler. It must neither be
  // lost to the dialog nor be sent a second time.
  pressKey(button('2 rows'), 'ArrowDown')
  expect(pressed.mock.calls).toEqual([['ArrowDown']])
})

test('a double click on an action of a menu carries it out once', async () => {
  const { scope } = start()
  const duplicate = vi.fn()
  show(
    <MenuToggle items={() => [{ title: 'Duplicate', onPress: duplicate }]}>
      <Button>More</Button>
    </MenuToggle>,
    scope,
  )
  await userEvent.click(button('More'))
  await settled()
  // Kept in a variable, because a search for the second click might no longer find the entry once
  // the first has closed the menu.
  const item = button('Duplicate')
  item.click()
  item.click()
  expect(duplicate).toHaveBeenCalledOnce()
})

test('on a phone the back button leads to the page below, and from the first one out', async () => {
  // Set before the application is built. The flag is shared by all tests, hence the way back
  // below.
  device.isPhone = true
  onTestFinished(() => {
    device.isPhone = false
  })
  const { dialogs } = start()
  const outer = dialogs.show(Rename, { name: 'Outer' }, { containerKey: 'both' })
  await settled()
  // Answers through onConfirm where Rename uses onSubmit. The difference shows on the way back:
  // this page is merely left and gives undefined, while the inner Rename hands over what stands in
  // its field.
  const Copying = defineDialog<object, string>('Copying', {}, (_, __, $dialog) => {
    $dialog.onConfirm(resolve => resolve('A copy'))
    return () => <p>Copy it?</p>
  })
  const copying = dialogs.show(Copying, {}, { containerKey: 'both' })
  await settled()
  history.back()
  // history.back() takes effect only later, so the answer is awaited before the page is looked at.
  expect(await copying).toBe(undefined)
  await settled()
  const inner = dialogs.show(Rename, { name: 'Inner' }, { containerKey: 'both' })
  await settled()
  history.back()
  expect(await inner).toBe('Inner')
  await settled()
  expect(boxes()).toHaveLength(1)
  history.back()
  // The first page has none below it, so back leads out of the dialog and gives undefined,
  // although its field holds a name.
  expect(await outer).toBe(undefined)
})

test('another screen closes what the last one opened, not what it opens itself', async () => {
  // Keeps its location in memory, so that changing the state leaves the address of the test page
  // alone.
  const router = createRouter(memoryLocationPlugin)
  onTestFinished(() => router.dispose())
  const { dialogs } = start(pageServices().provide('TavrikRouter', router))
  const ends: unknown[] = []
  // Notes the name and the reason of each dialog that is left. One that stays open adds nothing to
  // the list.
  const open = (name: string, options?: DialogOptions) =>
    void dialogs
      .createDialog(Rename, { name }, options)
      .open()
      .catch(reason => ends.push([name, reason]))
  // Opens a dialog while the change to this state is still under way, so closing has to tell it
  // from those that were there before.
  router.stateRegistry.register({ name: 'list', url: '/list', onEnter: () => open('new') })
  open('old')
  open('stays', { shouldCloseOnStateChange: () => false })
  await settled()
  await router.stateService.go('list')
  await settled()
  expect(ends).toEqual([['old', 'state change']])
  // Left are “stays”, which refuses to close, and “new”, which belongs to the new screen.
  expect(boxes()).toHaveLength(2)
})

test('a dialog does not follow its user to another screen when it is long in coming, but a failure does', async () => {
  const router = createRouter(memoryLocationPlugin)
  onTestFinished(() => router.dispose())
  const { scope, dialogs } = start(pageServices().provide('TavrikRouter', router))
  router.stateRegistry.register({ name: 'list', url: '/list' })
  let arrive = (_: { name: string }) => {}
  // Both dialogs wait for this one promise, so neither has a box when the screen changes.
  const input = new Promise<{ name: string }>(resolve => (arrive = resolve))
  const ends: unknown[] = []
  const open = (name: string) => {
    const dialog = dialogs.createDialog(Rename, input)
    void dialog.open().catch(reason => ends.push([name, reason]))
    return dialog
  }
  const asked: ReturnType<typeof open>[] = []
  show(
    <>
      <Button onPress={() => void asked.push(open('asked for'))}>Share</Button>
      <Button onPress={() => void router.stateService.go('list')}>Leave</Button>
    </>,
    scope,
  )
  await userEvent.click(button('Share'))
  await settled()
  // Opened after the press on Share has been dealt with and not by a press of its own, as a notice
  // of something gone wrong would be. This one may still appear on the next screen.
  open('failure')
  await userEvent.click(button('Leave'))
  await settled()
  // The props come after the change of screen. Only the dialog that no press had asked for is
  // drawn.
  arrive({ name: 'Rebrand' })
  await settled()
  expect(ends).toEqual([['asked for', 'state change']])
  expect(boxes()).toHaveLength(1)
  // A screen closes what it has asked for, also when that never came.
  await expect(asked[0]?.cancel()).resolves.toBe(undefined)
})

test('a hundred dialogs later nothing is left of them', async () => {
  const { dialogs } = start()
  // Waits for a drawing after the opening and another after the closing, so that each dialog has
  // really been in the page and left it before the next one comes.
  const openAndClose = async (options: DialogOptions) => {
    const dialog = dialogs.createDialog(Rename, { name: 'Rebrand' }, options)
    void dialog.open()
    await drawn()
    await dialog.cancel()
    await drawn()
  }
  // One dialog goes ahead of the count, so that whatever the first opening adds for good is
  // already part of the number before.
  await openAndClose({})
  const count = () => document.querySelectorAll('*').length
  const before = count()
  const added = vi.spyOn(EventTarget.prototype, 'addEventListener')
  const removed = vi.spyOn(EventTarget.prototype, 'removeEventListener')
  // Fifty rounds with two dialogs each make up the hundred, half of them dropdowns with a toggle.
  for (let round = 0; round < 50; round++) {
    await openAndClose({})
    await openAndClose({ mode: 'dropdown', toggleElement: document.body })
  }
  expect(count()).toBe(before)
  expect(dialogs.areThereOpenDialogs()).toBe(false)
  // The contexts hold the object on which each call was made. Only window and document are
  // counted, as they outlive the dialogs, while listeners on elements go with these.
  const onPage = ({ mock }: typeof added | typeof removed) =>
    mock.contexts.filter(target => target === window || target === document).length
  expect(onPage(added)).toBe(onPage(removed))
  // The spies sit on the prototype that every element, document and window shares, so they have to
  // go before other code runs.
  vi.restoreAllMocks()
})

test('from the click to the painted dialog it takes three frames at most', async () => {
  const { scope, dialogs } = start()
  show(<Button onPress={() => void dialogs.show(Rename, { name: 'Rebrand' })}>Open</Button>, scope)
  let frames = 0
  button('Open').click()
  // Asks whether the box can be seen, as it may stand in the document while still hidden. No box
  // at all counts as not visible either.
  while (!boxes()[0]?.checkVisibility()) {
    await new Promise(requestAnimationFrame)
    frames++
  }
  // Counts the frames waited for before the box was visible; the painting that shows it is the
  // third in the title.
  expect(frames).toBeLessThanOrEqual(2)
})

test.each([
  ['a proposal', { selectText: true }],
  ['what is there in settings', undefined],
])('what is typed before a field is there takes the place of %s', async (_case, autofocus) => {
  const { dialogs } = start()
  const value$ = ObservableValue('Rebrand')
  // The options may be left out, in which case the setup function takes their place as second
  // argument.
  const Naming = defineDialog('Naming', () => () => (
    <DialogContent>
      <TextField label="Name" value$={value$} autofocus={autofocus} />
    </DialogContent>
  ))
  void dialogs.show(Naming)
  // The field holds “Rebrand” when these letters reach it, and they replace it. The c that follows
  // must be added behind them and not replace them in turn, which gives “abc”.
  await userEvent.keyboard('ab')
  await settled()
  await userEvent.keyboard('c')
  expect(value$.getValue()).toBe('abc')
})

test('Enter typed before the field is there finishes the dialog with the text before it', async () => {
  const { dialogs } = start()
  const value$ = ObservableValue('')
  const Naming = defineDialog<object, string>('Naming', { submitOnEnter: true }, (_, __, $dialog) => {
    // Takes over how the dialog ends: leaving rejects, anything else answers with the text as it
    // stands at that moment.
    $dialog.setCloseHandler(({ isCancel, resolve, reject }) => (isCancel ? reject() : resolve(value$.getValue())))
    return () => (
      <DialogContent>
        <TextField label="Name" value$={value$} autofocus />
      </DialogContent>
    )
  })
  const named = dialogs.show(Naming, {})
  // Enter has to act on “Milk” alone. What follows it comes too late for this dialog and must not
  // change the answer.
  await userEvent.keyboard('Milk{Enter}Bread')
  expect(await named).toBe('Milk')
})

test('lines typed before the fields are there go where Enter leads: to the next field, and the next dialog', async () => {
  const { dialogs } = start()
  // Made outside the dialogs, so the texts can still be read after the first dialog has given way
  // to the second.
  const values = ['One', 'Two', 'Three'].map(() => ObservableValue(''))
  // Draws a field for each given place in values. Enter goes on to the next field, and from the
  // last one it calls finish.
  const defineStep = (places: readonly number[], finish: () => void) =>
    defineDialog('Step', () => () => (
      <DialogContent>
        {places.map((place, index) => (
          <input
            key={place}
            autofocus={index === 0}
            value={values[place]?.getValue()}
            onInput={event => values[place]?.setValue(event.currentTarget.value)}
            onKeyDown={event => {
              if (event.key !== 'Enter') return
              const next = event.currentTarget.nextElementSibling
              if (next instanceof HTMLInputElement) next.focus()
              else finish()
            }}
          />
        ))}
      </DialogContent>
    ))
  const Second = defineStep([2], () => {})
  const First = defineStep([0, 1], () => void dialogs.show(Second, {}))
  void dialogs.show(First, {})
  // The first Enter leads from place 0 to place 1, the second opens the other dialog with place 2,
  // where “Hire” waits to be joined by the rest.
  await userEvent.keyboard('Find a place{Enter}Buy an oven{Enter}Hire')
  await settled()
  await userEvent.keyboard(' a baker')
  await expect
    .poll(() => values.map(value$ => value$.getValue()))
    .toEqual(['Find a place', 'Buy an oven', 'Hire a baker'])
})

test('nothing is undone behind a question, but behind other dialogs', async () => {
  const services = pageServices()
  const { dialogs } = start(services)
  // The module has to be added before its service is asked for below.
  services.add([shortcuts])
  const undo = vi.fn()
  services.get('GlobalShortcutsService').handle('UNDO', undo)
  void dialogs.show(Rename, { name: 'Rebrand' }, { mode: 'alert' })
  await settled()
  // Moves the focus out of the field, where the browser would take Ctrl Z for the typed text.
  button('Save').focus()
  await press('{Control>}z{/Control}')
  expect(undo).not.toHaveBeenCalled()
  await press('{Escape}')
  void dialogs.show(Rename, { name: 'Rebrand' })
  await settled()
  button('Save').focus()
  await press('{Control>}z{/Control}')
  expect(undo).toHaveBeenCalledOnce()
})

test('arrows lead through the rows of what drops down, from the present choice on', async () => {
  const Choose = defineDialog('Choose', { isForm: false }, () => () => (
    <DialogContent>
      <ListRow title="By hand" onPress={() => {}} />
      <ListRow title="Due" isSelected onPress={() => {}} actions={<button type="button">More</button>} />
      <ListRow title="Title" onPress={() => {}} />
    </DialogContent>
  ))
  const { dialogs } = start()
  void dialogs.show(Choose, {}, { mode: 'dropdown', toggleElement: document.body })
  await settled()
  // For the second row this gives “Due” without “More”, so the focus has to lie on the row's own
  // control and not on an element that also holds its actions.
  const focused = () => document.activeElement?.textContent
  const passed: unknown[] = []
  // The first arrow goes to the selected row and not to the top one. The second reaches the last
  // row, the third goes back, Home leads to the first, where ArrowUp stays, and End to the last.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowUp', 'Home', 'ArrowUp', 'End']) {
    await press(`{${key}}`)
    passed.push(focused())
  }
  expect(passed).toEqual(['Due', 'Title', 'Due', 'By hand', 'By hand', 'Title'])
})

test('a press that comes slowly for the second time means the cell, not what lies over it by then', async () => {
  const { dialogs } = start()
  const chosen = vi.fn()
  const Labels = defineDialog('Labels', () => () => <Button onPress={chosen}>Done</Button>)
  const cell = document.createElement('button')
  document.body.append(cell)
  onTestFinished(() => cell.remove())
  // Gives each press a detail of 1, as a slow second press is a new one for the browser. Only
  // place and time can tell whether it was still meant for the cell.
  const pressAt = (target: Element, timeStamp: number, clientX = 5) => {
    for (const type of ['pointerdown', 'mousedown', 'click']) {
      const event = new PointerEvent(type, { bubbles: true, cancelable: true, clientX, clientY: 5, detail: 1 })
      target.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
    }
  }
  const began = performance.now()
  pressAt(cell, began)
  void dialogs.show(Labels, {}, { mode: 'dropdown', toggleElement: cell, coverUpToggleElement: true })
  await expect.poll(() => button('Done')).toBeDefined()
  // Half a second after the press on the cell and at the same spot, where the dialog has meanwhile
  // covered the cell.
  pressAt(button('Done'), began + 500)
  expect(chosen).not.toHaveBeenCalled()
  // Somebody who has moved the pointer chooses, and so does whoever has read what lies under it.
  pressAt(button('Done'), began + 900, 40)
  // The pointer is where it was for the press before, but the time is two seconds from now, long
  // after the dialog came.
  pressAt(button('Done'), performance.now() + 2000, 40)
  expect(chosen).toHaveBeenCalledTimes(2)
})
