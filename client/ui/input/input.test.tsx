import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, component, ObservableValue, peek, pressKey, type Scope, setTexts } from '#client/core'
import texts from '#localization/en/ui.json'
import { drawn, pageServices, show } from '../../core/testing'
import { DynamicInput } from './dynamic-input'
import { Input, type InputProps, SearchField } from './input'
import { NumberInput } from './number-input'

/** A page on which something below the fields listens too, as a dialog does. */
function pageWithListener() {
  const services = pageServices()
  services.provide('DraftStorageService', { open: () => services.get('SessionStorageService') })
  const scope = applicationScope(services)
  const events = scope.service('TavrikGlobalEventService')
  const heardBelow: string[] = []
  events.requestExclusiveKeyListenerAccess('dialog')
  scope.listen<KeyboardEvent>(window, 'keydown', event => {
    if (events.hasKeyListenerAccess('dialog', event)) heardBelow.push(event.key)
  })
  return { scope, heardBelow }
}

async function open(tsx: preact.VNode, scope: Scope) {
  const field = show(tsx, scope).querySelector('input, textarea') as HTMLInputElement
  field.focus()
  // The keyboard changes hands after the present event.
  await drawn()
  return field
}
const press = async (keys: string) => {
  await userEvent.keyboard(keys)
  await drawn()
}

test('one Escape empties a search, and only the next one reaches the dialog around', async () => {
  const { scope, heardBelow } = pageWithListener()
  const field = await open(<SearchField value="lind" />, scope)
  await press('{Escape}')
  expect([field.value, heardBelow]).toEqual(['', []])
  await press('{Escape}')
  expect(heardBelow).toEqual(['Escape'])
  await press('weber')
  // Both before the page gets to anything else.
  for (let count = 0; count < 2; count++) pressKey(field, 'Escape')
  await drawn()
  expect([field.value, heardBelow.length]).toEqual(['', 2])
})

test.each<[string, Partial<InputProps>, string, string[]]>([
  ['does nothing in a plain field', {}, 'a', ['Enter', 'Escape']],
  ['leaves the field', { blurOnEnter: true, blurOnEsc: true }, 'a', []],
  ['is heard', { onEnter: () => {}, onEsc: () => {} }, 'a', []],
  ['empties a field', { resetOnEnter: true }, '', ['Escape']],
])('who hears Enter and Escape below a field where it %s', async (_case, props, text, below) => {
  const { scope, heardBelow } = pageWithListener()
  const field = await open(<Input label="Name" value="a" {...props} />, scope)
  for (const key of ['Enter', 'Escape']) {
    field.focus()
    await drawn()
    await press(`{${key}}`)
  }
  expect([field.value, heardBelow]).toEqual([text, below])
})

test('Enter hands over what was typed, also from a field that it empties', async () => {
  const onEnter = vi.fn()
  const value$ = ObservableValue('')
  await open(<Input label="Task" value$={value$} onEnter={onEnter} resetOnEnter />, pageWithListener().scope)
  await press('Call Ana{Enter}')
  expect(onEnter.mock.calls.map(([text]) => text)).toEqual(['Call Ana'])
  expect(value$.getValue()).toBe('')
})

test('the next word may begin before Enter has emptied the field, or right after its button has', async () => {
  setTexts(texts)
  const value$ = ObservableValue('Milk')
  const field = await open(<Input label="Task" value$={value$} clearable resetOnEnter />, pageWithListener().scope)
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, bubbles: true }))
  document.execCommand('insertText', false, 'B')
  await press('read')
  expect(value$.getValue()).toBe('Bread')
  await userEvent.click(field.parentElement?.querySelector('.ui-input__clear') as Element)
  await press('Tea')
  expect(value$.getValue()).toBe('Tea')
})

test('an Enter that ends a composition does nothing', async () => {
  const onEnter = vi.fn()
  const field = await open(<Input label="Name" value="に" onEnter={onEnter} />, pageWithListener().scope)
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, isComposing: true, bubbles: true }))
  window.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', keyCode: 13 }))
  expect(onEnter).not.toHaveBeenCalled()
})

test('text that grows: Shift and Enter breaks the line, a blank at the end stays under the hands, and the tab keeps it', async () => {
  const { scope } = pageWithListener()
  const onEnter = vi.fn()
  const value$ = ObservableValue('')
  const Note = component('note', () => () => (
    <DynamicInput label="Note" value$={value$} onEnter={onEnter} resetOnEnter storageKey="note-test" />
  ))
  const field = await open(<Note />, scope)
  await press('one{Shift>}{Enter}{/Shift}two ')
  expect([field.value, value$.getValue(), onEnter.mock.calls.length]).toEqual(['one\ntwo ', 'one\ntwo', 0])

  const again = await open(<DynamicInput label="Note" value="first" storageKey="note-test" />, scope)
  expect(again.value).toBe('one\ntwo')
  field.focus()
  await drawn()
  await press('{Enter}')
  expect([onEnter.mock.calls[0]?.[0], value$.getValue(), sessionStorage.getItem('note-test')]).toEqual([
    'one\ntwo',
    '',
    '',
  ])
})

test.each([
  ['a decimal', '1.5', 1.5],
  ['thousands', '1,234.5', 1234.5],
  ['the comma of a phone from elsewhere', '8,5', 8.5],
  ['thousands, though they could be decimals elsewhere', '8,500', 8500],
  ['an amount with its sign', '€ 1.5', 1.5],
  ['nothing', '', null],
  ['pesos as Mexicans write them', '$650', 650, 'MXN'],
  ['a sign alone', '€', null],
  ['something else', '12 pieces', null],
  ['an amount of another currency', '£12.50', null],
  ['an amount where any number is meant', '£12.50', 12.5, ''],
  ['yen from where the point joins thousands', '¥1.250', 1250, 'JPY'],
])('a number field reads %s, and leaves alone what was typed', async (...[_case, typed, number, code = 'EUR']) => {
  const value$ = ObservableValue<number | null>(7)
  const field = await open(
    <NumberInput label="Hours" value$={value$} currency={code === '' ? undefined : { code }} />,
    pageWithListener().scope,
  )
  await userEvent.fill(field, typed)
  await drawn()
  expect([value$.getValue(), field.value]).toEqual([number, typed])
  value$.setValue(0)
  await drawn()
  expect(field.value).toBe('0')
})

test.each<[string, Partial<InputProps>, string[]]>([
  ['text', { autofocus: { selectText: true } }, ['References', 'Patient', 'Patients']],
  ['number', { attributes: { inputMode: 'numeric' } }, ['1', '3', '36']],
])('whoever comes to a proposed %s types over it, and to their own places the cursor', async (_case, props, steps) => {
  const [proposed = '', ...names] = steps
  const name$ = ObservableValue(proposed)
  const { scope } = pageWithListener()
  const page = show(
    <>
      <Input label="Name" value$={name$} {...props} />
      <button type="button">Type</button>
    </>,
    scope,
  )
  const field = page.querySelector('input') as HTMLInputElement
  await expect.poll(() => document.activeElement === field).toBe(Boolean(props.autofocus))
  for (const [index, name] of names.entries()) {
    await userEvent.click(page.querySelector('button') as Element)
    await userEvent.click(field)
    await press(index ? name.replace(peek(name$), '') : name)
    expect(name$.getValue()).toBe(name)
  }
})

test('a press into a sentence places the cursor: what is typed mends it', async () => {
  const question$ = ObservableValue('Which days suit you')
  const autofocus = { onDesktop: false, selectText: true }
  const page = show(<Input label="Title" value$={question$} autofocus={autofocus} />, pageWithListener().scope)
  const field = page.querySelector('input') as HTMLInputElement
  await userEvent.click(field, { position: { x: field.clientWidth - 4, y: 10 } })
  await press('?')
  expect(question$.getValue()).toBe('Which days suit you?')
})

test('the first letter stays when somebody types over a proposed text before a busy page has selected it', async () => {
  const name$ = ObservableValue('Members')
  const field = show(
    <Input label="Name" value$={name$} autofocus={{ onDesktop: false, selectText: true }} />,
    pageWithListener().scope,
  ).querySelector('input') as HTMLInputElement
  const typeAtOnce = () => {
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'D', bubbles: true }))
    document.execCommand('insertText', false, 'D')
  }
  field.addEventListener('click', typeAtOnce, { once: true })
  await userEvent.click(field)
  await press('river')
  expect(name$.getValue()).toBe('Driver')
})
