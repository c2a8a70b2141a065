import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, placeCaretAtEndOfContentEditableElement, setTexts } from '#client/core'
import { texts } from '../../catalogue/testing'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { defineDialog } from '../dialog/dialog'
import { withDialogs } from '../dialog/testing'
import { type AutocompleteOptions, besideCaret, makeAutocomplete, overKeyboard } from './autocomplete'
import type { Suggestion } from './suggestion-menu'

const people = ['Elif', 'Elias', 'Tom']

async function start(options: Partial<AutocompleteOptions> = {}) {
  setTexts(texts)
  const application = withDialogs(pageServices())
  const scope = applicationScope(application)
  const chosen = vi.fn()
  const place = show(null, scope)
  const element = document.createElement('div')
  element.contentEditable = 'plaintext-only'
  place.append(element)
  const find = ({ text }: { text: string }): Suggestion[] => {
    const query = /@(\w*)$/.exec(text)
    if (!query) return []
    const names = people.filter(name => name.toLowerCase().startsWith((query[1] ?? '').toLowerCase()))
    return names.map(title => ({
      key: title,
      title,
      characterIndexForPositioning: query.index,
      onSelect() {
        chosen(title, autocomplete.isOpen$.getValue())
        element.textContent = `${text.slice(0, query.index)}${title} `
        placeCaretAtEndOfContentEditableElement(element)
      },
    }))
  }
  const autocomplete = makeAutocomplete(scope, { element, getSuggestions: find, ...options })
  placeCaretAtEndOfContentEditableElement(element)
  await drawn()
  return {
    autocomplete,
    element,
    chosen,
    events: application.get('TavrikGlobalEventService'),
    dialogs: application.get('TavrikUiDialogService'),
  }
}
const press = async (...keys: string[]) => {
  for (const key of keys) {
    await userEvent.keyboard(key)
    await painted()
    await drawn()
  }
}
const menu = () => document.querySelector<HTMLElement>('.tavrik-ui-autocomplete')
const titles = () => [...(menu()?.querySelectorAll('[role=option]') ?? [])].map(({ textContent }) => textContent)
const selected = () => menu()?.querySelector('[aria-selected=true]')?.textContent

test.each([
  ['Enter', ['@', '{Enter}'], 'Elif '],
  ['Tab, and only one is left', ['@t', '{Tab}'], 'Tom '],
  ['an arrow down', ['@', '{ArrowDown}', '{Enter}'], 'Elias '],
  ['an arrow up, round the end', ['@', '{ArrowUp}', '{Enter}'], 'Tom '],
  ['arrows, but another letter begins anew', ['@', '{ArrowDown}', 'e', '{Enter}'], 'Elif '],
  ['Escape, and the next letter', ['@e', '{Escape}', 'l', '{Enter}'], 'Elif '],
])('choosing by %s', async (_, keys, text) => {
  const { element, chosen, events } = await start()
  await press(...keys)
  expect(element.textContent).toBe(text)
  expect(chosen).toHaveBeenCalledExactlyOnceWith(text.trim(), false)
  expect(menu()).toBe(null)
  expect(events.isExclusiveKeyListenerAccessRequested()).toBe(false)
})

test('Escape and leaving the text close the menu, and take nothing', async () => {
  const { autocomplete, element, chosen } = await start()
  await press('@', '{Escape}')
  expect(menu()).toBe(null)
  await press('e')
  expect(autocomplete.isOpen$.getValue()).toBe(true)
  expect(element.getAttribute('aria-activedescendant')).toBe(menu()?.querySelector('[aria-selected=true]')?.id)
  element.blur()
  await drawn()
  expect(menu()).toBe(null)
  expect(chosen).not.toHaveBeenCalled()
})

test('the menu goes with the text when that is taken away, as by sending it, and the focus stays', async () => {
  const { element } = await start()
  await press('@')
  expect(menu()).toBeTruthy()
  element.textContent = ''
  await drawn()
  expect(menu()).toBe(null)
  expect(document.activeElement).toBe(element)
})

const Comment = defineDialog<object, null>('Comment', () => () => <p>Comment</p>)

test('a click chooses, the text keeps its focus, and the dialog around it stays open', async () => {
  const { element, chosen, dialogs } = await start()
  const closed = vi.fn()
  dialogs.createDialog(Comment, {}).open().catch(closed)
  const findDialog = () => document.querySelector('.tavrik-ui-dialog')
  await expect.poll(findDialog).toBeTruthy()
  // Clicks belong to what opened a dialog until it has arrived.
  await new Promise(resolve => setTimeout(resolve, 600))
  findDialog()?.append(element)
  element.focus()
  await press('@')
  await userEvent.click(
    [...document.querySelectorAll('[role=option]')].find(({ textContent }) => textContent === 'Tom') as Element,
  )
  expect(chosen).toHaveBeenCalledWith('Tom', false)
  expect(document.activeElement).toBe(element)
  await drawn()
  expect(closed).not.toHaveBeenCalled()
})

test('the first suggestions are shown, markup made safe, and the menu scrolls with the text', async () => {
  const many = Array.from(
    { length: 30 },
    (_, key): Suggestion => ({ key, titleHtml: `<b>${key}</b><img src="x:" onerror="alert(1)">`, onSelect() {} }),
  )
  const scrollTop$ = ObservableValue(40)
  await start({ getSuggestions: ({ text }) => (text ? many : []), scrollTop$ })
  await press('a')
  await expect.poll(() => titles()).toEqual(['0', '1', '2', '3', '4', '5', '6', '7', '8', '9'])
  expect(menu()?.querySelector('[onerror]')).toBe(null)
  expect(selected()).toBe('0')
  scrollTop$.setValue(100)
  await drawn()
  expect(menu()?.style.transform).toBe('translateY(-60px)')
})

test.each([
  ['below the caret', { left: 100, top: 100 }, { left: '100px', top: '120px' }],
  ['above it at the lower end', { left: 100, top: 700 }, { left: '100px', bottom: '105px' }],
  ['inside the app at its side', { left: 900, top: 100 }, { left: '685px', top: '120px' }],
])('the menu stands %s', (_, caret, place) => expect(besideCaret(caret, { width: 1000, height: 800 })).toEqual(place))

test.each([
  ['above the tools', 200, 462, { bottom: '44px' }],
  ['above a line that it would cover there', 400, 462, { bottom: '124px', maxHeight: 'min(260px, 377px)' }],
  ['above a line at the lower edge', 462, undefined, { bottom: '62px', maxHeight: 'min(260px, 439px)' }],
  ['below a line at the upper edge', 60, undefined, { top: '84px' }],
])('on a phone the menu stands %s', (_, caretTop, toolsTop, place) =>
  expect(overKeyboard(caretTop, 506, toolsTop)).toEqual(place),
)
