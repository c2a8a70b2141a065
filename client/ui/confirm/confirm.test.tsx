/*
 * Opens real dialogs in a browser and answers them by mouse and keyboard, as people would. Each
 * test makes its own service with `start`, keeps the promise of a question without awaiting it,
 * lets the page settle, and then reads the box from the document. Only after a press or a key is
 * the promise awaited, since until then it would not end.
 */
import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, setTexts } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { texts } from '../../catalogue/testing'
import { drawn, pageServices, painted } from '../../core/testing'
import { withDialogs } from '../dialog/testing'
import { type ConfirmService, isConfirmed, makeConfirmService } from './confirm-service'

/**
 * The texts are set first, because the service looks up its words as soon as a question is asked.
 */
function start(): ConfirmService {
  setTexts(texts)
  const application = withDialogs(pageServices())
  application.get('TavrikGlobalEventService').userPrefersReducedMotion = () => true
  return makeConfirmService({ Injector: application, TavrikUiDialogService: application.get('TavrikUiDialogService') })
}
/**
 * Belongs between whatever changes the box and the lines that read it.
 */
const settled = async () => {
  await painted()
  await drawn()
}
/**
 * Searches the whole document and is null when no question is open.
 */
const box = () => document.querySelector<HTMLElement>('[role=alertdialog]')
const buttons = () => [...document.querySelectorAll('[role=alertdialog] button')].map(({ textContent }) => textContent)
/**
 * Takes the first button of the page whose text is exactly `name`.
 */
const press = async (name: string) => {
  await userEvent.click(
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name) as HTMLElement,
  )
  await settled()
}

const list = { name: 'Rebrand', resourceType: 'taskList', itemName: null, itemNamePlural: null }
// Each row has a name, the question, the title expected and the labels from first to last. Two
// rows pass a `showCancelButton` that has no effect: `alert` and `confirmDelete` set their own
// after the options of the caller, while `confirm` sets it before them and lets the caller win.
test.each<[string, (questions: ConfirmService) => Promise<unknown>, string | undefined, string[]]>([
  ['confirm', questions => questions.confirm({ title: 'Go?' }), 'Go?', ['Cancel', 'OK']],
  [
    'confirm, as its caller wants it',
    questions => questions.confirm({ title: 'Go?', showCancelButton: false, okButtonText: 'Go' }),
    'Go?',
    ['Go'],
  ],
  ['alert', questions => questions.alert({ title: 'Look', showCancelButton: true }), 'Look', ['OK']],
  [
    'confirmDelete',
    questions => questions.confirmDelete({ title: 'Sure?', showCancelButton: false }),
    'Sure?',
    ['Cancel', 'Delete'],
  ],
  ['a form with changes', questions => questions.confirmUnsavedChanges(), 'Save your changes?', ['Discard', 'Save']],
  [
    'a workspace',
    questions => questions.confirmDeprecateWorkspace({ name: 'Studio', resourceType: 'folder' }),
    'Archive “Studio”?',
    ['Cancel', 'Archive'],
  ],
  ['a list', questions => questions.confirmDeprecateList(list), 'Archive “Rebrand”?', ['Cancel', 'Archive']],
  [
    'a field',
    questions => questions.confirmDeleteElement({ name: 'Due' }),
    'Delete the field “Due”?',
    ['Cancel', 'Delete'],
  ],
  [
    'entries',
    questions => questions.confirmDeprecateListEntries({ entryNamePlural: 'Cars' }),
    'Archive Cars',
    ['Cancel', 'Archive Cars'],
  ],
])('%s: the right words, and true for the last button', async (_, ask, title, labels) => {
  const answer = ask(start())
  await settled()
  expect(box()?.ariaLabel).toBe(title)
  expect(buttons()).toEqual(labels)
  await press(labels.at(-1) as string)
  expect(await answer).toBe(true)
})

test('the names that a list has for its entries stand small inside the sentence', async () => {
  // The name is given as "Flavours" and expected as "flavours" in the text.
  const ices = { ...list, resourceType: 'database', itemName: 'Flavour', itemNamePlural: 'Flavours' }
  const answer = start().confirmDeprecateList(ices)
  await settled()
  expect(box()?.textContent).toContain('Its flavours leave all views')
  await press('Archive')
  await answer
})

test('a question waits for its answer, whatever happens beside it; Escape says no', async () => {
  const questions = start()
  const dialog = questions.getConfirmDialog({ title: 'Archive?' })
  const answer = dialog.open()
  await settled()
  // The close handler returns on both reasons without an answer, so the promise stays open and the
  // box in place.
  for (const reason of [reasonsToCloseDialog.clickOutside, reasonsToCloseDialog.stateChange])
    await dialog.cancel(reason)
  await settled()
  expect(box()).not.toBe(null)
  await userEvent.keyboard('{Escape}')
  // The question rejects with the reason for closing, which is plain text and no `Error`. That is
  // how `isConfirmed` tells a no from a failure.
  await expect(answer).rejects.toBe('escape key press')

  const asBoolean = questions.confirmAsBoolean({ title: 'Archive?' })
  await settled()
  await press('Cancel')
  expect(await asBoolean).toBe(false)
  // An `Error` must not pass for a no.
  await expect(isConfirmed(Promise.reject(new Error('broken')))).rejects.toThrow('broken')
})

// One row for each key that is held back: Escape where turning down loses something, Enter where
// the button is red.
test.each<[string, string, (questions: ConfirmService) => Promise<unknown>, unknown]>([
  ['discards', '{Escape}', questions => questions.confirmUnsavedChanges(), false],
  ['deletes', '{Enter}', questions => questions.confirmDelete({ title: 'Delete?' }), true],
])('who presses a key twice in a hurry %s nothing', async (_, key, ask, answer) => {
  const questions = start()
  const beganAt = performance.now()
  // With the clock held still, the key comes 0 ms after the opening, however slow the machine is.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(beganAt)
  const answered = isConfirmed(ask(questions))
  await settled()
  await userEvent.keyboard(key)
  await settled()
  expect(box()).not.toBe(null)
  // The clock has to run again before the wait, or the poll would see no time pass.
  clock.mockRestore()
  await expect.poll(() => performance.now()).toBeGreaterThan(beganAt + 500)
  await userEvent.keyboard(key)
  expect(await answered).toBe(answer)
})

// 15 + 4 = 19 letters make a row, 17 + 4 = 21 a column. The ten families count as 10 letters, with
// "Cancel" 16, though each has a `length` of 11. An empty second label stands for a question
// without Cancel, which is a row at any length.
test.each([
  ['OK', 'Cancel', 'row'],
  ['Delete for ever', 'Keep', 'row'],
  ['Delete it for all', 'Keep', 'column'],
  ['👩‍👩‍👧‍👦'.repeat(10), 'Cancel', 'row'],
  ['Everything that was typed so far is lost', '', 'row'],
])('the buttons %s and %s stand in a %s', async (okButtonText, cancelButtonText, layout) => {
  const questions = start()
  void isConfirmed(
    cancelButtonText ? questions.confirm({ okButtonText, cancelButtonText }) : questions.alert({ okButtonText }),
  )
  await settled()
  expect(box()?.querySelector('footer')?.className).toContain(`tavrik-ui-confirm-dialog__footer--${layout}`)
})

test('what is typed is the answer; a number has to be large enough', async () => {
  const questions = start()
  const name = questions.prompt({ title: 'Name', inputValue: 'Due' })
  await settled()
  // The field starts with its text selected, so typing replaces "Due" and is not added to it.
  await userEvent.keyboard('This week{Enter}')
  expect(await name).toBe('This week')
  await settled()

  const columns = questions.prompt({ title: 'Columns', inputType: 'number', inputValue: 5, inputMinValue: 2 })
  // The number field is loaded on demand, so the test waits until it has the focus. Keys sent
  // earlier would miss it.
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  // The 1 replaces the selected 5. It is less than 2, so Enter shows the problem and leaves the
  // question open.
  await userEvent.keyboard('1{Enter}')
  await settled()
  expect(box()?.querySelector('[role=alert]')?.textContent).toBe('Minimum: 2')
  // The 2 is added to the 1 that still stands there, which makes 12.
  await userEvent.keyboard('2{Enter}')
  expect(await columns).toBe(12)
})

test('the words follow what they tell of', async () => {
  const text$ = ObservableValue('0:01')
  void isConfirmed(start().alert({ title: 'Recording', text$ }))
  await settled()
  text$.setValue('0:02')
  await settled()
  expect(box()?.querySelector('p')?.textContent).toBe('0:02')
})

test('people see long work only, may stop waiting for it, and hear how it ended', async () => {
  const questions = start()
  // Work that ends before `minTime` opens no dialog, and its result or its reason comes through
  // unchanged.
  expect(await questions.cancelableSpinner({ promise: Promise.resolve(1), minTime: 60_000 })).toBe(1)
  await expect(questions.cancelableSpinner({ promise: Promise.reject('lost'), minTime: 60_000 })).rejects.toBe('lost')

  // `finish` is already the real one when it is returned, since a promise runs its function at
  // once.
  const begin = () => {
    let finish = (_: number) => {}
    const promise = new Promise<number>(resolve => (finish = resolve))
    return { finish, outcome: questions.cancelableSpinner({ title: 'Exporting', promise }) }
  }
  const long = begin()
  await expect.poll(() => buttons()).toEqual(['Cancel'])
  // The end of the work submits the dialog, and the caller gets the 2, not the true of the dialog.
  long.finish(2)
  expect(await long.outcome).toBe(2)
  await expect.poll(() => box()).toBe(null)

  const tooLong = begin()
  await expect.poll(() => buttons()).toEqual(['Cancel'])
  // Listens before the press, so that the rejection has a handler when it comes. The reason is
  // wrapped in an `Error`, hence `toThrow`.
  const heard = expect(tooLong.outcome).rejects.toThrow('cancel button clicked')
  await press('Cancel')
  await heard
  // Work that ends after people stopped waiting must not bring the box back.
  tooLong.finish(3)
  await settled()
  expect(box()).toBe(null)
})
