import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, component, directive, ObservableValue, setTexts, TavIf } from '#client/core'
import { texts } from '../../catalogue/testing'
import { drawn, pageServices, painted, show } from '../../core/testing'
import confirm from '../confirm/tavrik.ui.module'
import { withDialogs } from '../dialog/testing'
import {
  type InlineEdit,
  type InlineEditOptions,
  inlineEdit,
  inlineEditOf,
  TavrikInlineEditInterface,
} from './inline-edit'

const Title = component<{ options: InlineEditOptions; class?: string }>('title', ({ options$, class$ }, scope) => {
  const edits = directive(inlineEdit(scope, options$.getValue()))
  return () => (
    <h2 ref={edits} class={class$.getValue()}>
      Wordmark, round three
    </h2>
  )
})

function start(options: InlineEditOptions = {}, className?: string) {
  setTexts(texts)
  const application = withDialogs(pageServices())
  application.add([confirm])
  const events = application.get('TavrikGlobalEventService')
  events.userPrefersReducedMotion = () => true
  const isThere$ = ObservableValue(true)
  const onEditEnd = vi.fn(options.onEditEnd)
  show(
    <>
      <TavIf when$={isThere$}>{() => <Title class={className} options={{ ...options, onEditEnd }} />}</TavIf>
      <button type="button">Elsewhere</button>
      <input aria-label="New task" />
    </>,
    applicationScope(application),
  )
  const title = document.querySelector('h2') as HTMLElement
  return { events, isThere$, onEditEnd, title, edit: inlineEditOf(title) as InlineEdit }
}
const editor = () => document.querySelector<HTMLElement>('.tavrik-inline-edit-input')
const settled = async () => {
  await painted()
  await drawn()
}
const press = async (...keys: string[]) => {
  for (const key of keys) {
    await userEvent.keyboard(key)
    await settled()
  }
}
const clickOn = (name: string) =>
  userEvent.click([...document.querySelectorAll('button')].find(({ textContent }) => textContent === name) as Element)

type Ending = (given: ReturnType<typeof start>) => unknown
test.each<[string, InlineEditOptions, Ending, string, number?]>([
  ['Enter', {}, () => press('{Enter}'), 'New', 13],
  ['Escape', {}, () => press('{Escape}'), 'Wordmark, round three', 27],
  [
    'Escape, and saving after all',
    { confirmResetOnEscape: true },
    () => press('{Escape}').then(() => clickOn('Save')),
    'New',
    27,
  ],
  [
    'Escape, and discarding',
    { confirmResetOnEscape: true },
    () => press('{Escape}').then(() => clickOn('Discard')),
    'Wordmark, round three',
    27,
  ],
  ['a click elsewhere', {}, () => clickOn('Elsewhere'), 'New'],
  ['code that gives it up', {}, ({ edit }) => edit.abort(), 'Wordmark, round three'],
  ['code that knows better', {}, ({ edit }) => edit.end({ value: 'Better' }), 'Better'],
  ['its element going', {}, ({ isThere$ }) => isThere$.setValue(false), 'New'],
  [
    'its element going while a dialog keeps it open',
    {},
    ({ isThere$, edit }) => {
      edit.setKeepOpen(true)
      isThere$.setValue(false)
    },
    'New',
  ],
])('%s ends an edit, and the text is never lost', async (_, options, finish, newValue, keyCode) => {
  const given = start(options)
  given.edit.start({ selectText: true })
  await settled()
  await press('New')
  await finish(given)
  await settled()
  await settled()
  expect(given.onEditEnd.mock.calls).toEqual([
    [expect.objectContaining({ newValue, oldValue: 'Wordmark, round three', keyCode })],
  ])
  expect(editor()).toBe(null)
  expect(given.title.hidden).toBe(false)
  expect(given.events.isExclusiveKeyListenerAccessRequested()).toBe(false)
  expect(window.dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(true)
})

test('a click puts the caret where it was made, unless it ends a drag', async () => {
  const { title, events } = start()
  const isDrag = vi.spyOn(events, 'didCursorMoveDuringLastClick').mockReturnValue(true)
  await userEvent.click(title)
  expect(editor()).toBe(null)
  isDrag.mockReturnValue(false)
  await userEvent.click(title, { position: { x: 1, y: 8 } })
  await settled()
  await press('My ')
  expect(editor()?.textContent).toBe('My Wordmark, round three')
})

test('whoever presses a field after a title that they have not changed types in that field', async () => {
  const { title } = start()
  await userEvent.click(title)
  await userEvent.click(document.querySelector('input') as Element)
  await press('Call Ana')
  expect(document.querySelector('input')?.value).toBe('Call Ana')
})

test.each<[string, InlineEditOptions, string | undefined, string | undefined]>([
  ['words that stand for an empty text', {}, TavrikInlineEditInterface.placeholder, ''],
  [
    'a text that is shown in another form',
    { onEditStart: () => ({ value: '**Wordmark**' }) },
    undefined,
    '**Wordmark**',
  ],
  ['what nobody may edit', { onEditStart: () => false }, undefined, undefined],
])('the editor for %s', (_, options, className, text) => {
  start(options, className).edit.start()
  expect(editor()?.textContent).toBe(text)
})

test('while a text is saved it stays in sight, and what could not be saved can be tried again', async () => {
  let answer = { done: () => {}, failed: (_: Error) => {} }
  const { edit, onEditEnd } = start({
    onEditEnd: () =>
      new Promise<void>((done, failed) => {
        answer = { done, failed }
      }),
  })
  edit.start({ selectText: true })
  await settled()
  await press('New', '{Enter}', '{Enter}')
  expect(onEditEnd).toHaveBeenCalledOnce()
  expect(editor()?.textContent).toBe('New')

  answer.failed(new Error('offline'))
  await settled()
  expect(window.dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(false)
  await clickOn('Try again')
  expect(onEditEnd).toHaveBeenCalledTimes(2)
  expect(onEditEnd.mock.lastCall).toEqual([expect.objectContaining({ newValue: 'New' })])
  answer.done()
  await settled()
  expect(editor()).toBe(null)
})

test.each([
  ['a line', false, '', '&lt;b&gt;\n  two', '&lt;b&gt; two'],
  ['the end of a line', false, 'one', ' two\n', 'one two'],
  ['several lines', true, '', 'one\ntwo', 'one\ntwo'],
])('pasted into %s, text stays text', async (_, multiline, typed, pasted, expected) => {
  const { edit } = start({ multiline })
  edit.start({ selectText: true })
  await settled()
  if (typed) await press(typed)
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', pasted)
  clipboardData.setData('text/html', '<b>one</b>')
  editor()?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  expect(edit.getValue()).toBe(expected)
})

test('Enter that only ends a composition, or breaks a line, does not end the edit', async () => {
  const { edit, onEditEnd } = start({ multiline: true })
  edit.start({ selectText: true })
  await settled()
  editor()?.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, isComposing: true, bubbles: true }),
  )
  await press('one', '{Shift>}{Enter}{/Shift}', 'two')
  expect(edit.getValue()).toBe('one\ntwo')
  expect(onEditEnd).not.toHaveBeenCalled()
})
