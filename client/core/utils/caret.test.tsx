import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { show } from '../testing'
import {
  canGetCaretPositionOfElement,
  getCaretPositionInElement,
  getCaretPositionInRawTextForElement,
  getCaretPositionOnScreen,
  getPlainTextValueOfContentEditableElement,
  getTextSelection,
  insertElementAtCaretPosition,
  isTextContextMenuEvent,
  placeCaretAtEndOfContentEditableElement,
  placeCaretAtEndOfInputElement,
  setCaretPositionInContentEditableElement,
  setTextSelection,
} from './caret'

function editable(html: string): HTMLElement {
  const element = show(<div contentEditable />).firstElementChild as HTMLElement
  element.innerHTML = html
  return element
}

test.each([
  ['a line each', 'a<div>b</div><div>c</div>', 'a\nb\nc'],
  ['the first line begins by itself', '<div>a</div><div>b</div>', 'a\nb'],
  ['an empty line', 'a<div><br></div>', 'a\n\n'],
  ['markup inside a line', '<b>a</b><i>b<br></i>c', 'ab\nc'],
])('an editable element as text: %s', (_case, html, text) => {
  const element = editable(html)
  expect(getPlainTextValueOfContentEditableElement({ element })).toBe(text)
  // Every place that can be read can be set again.
  const places = Array.from({ length: text.length + 1 }, (_, place) => place)
  const read = places.map(place => {
    setCaretPositionInContentEditableElement(element, place)
    return getCaretPositionInElement(element)
  })
  expect(read).toEqual(places)
})

test.each([
  [0, 2, 'ab'],
  [1, 4, 'bcd'],
  [3, 99, 'd'],
  [99, 99, ''],
])('selects from %i to %i', (fromIndex, toIndex, expected) => {
  setTextSelection({ element: editable('a<b>bc</b>d'), fromIndex, toIndex })
  expect(getTextSelection()).toBe(expected)
})

test('a place in a paragraph is found where it was read', () => {
  const element = editable('<p>hi</p><p>to @yu</p><p>now</p>')
  const at = getPlainTextValueOfContentEditableElement({ element }).indexOf('@')
  setTextSelection({ element, fromIndex: at, toIndex: at + 3, asRead: true })
  expect(getTextSelection()).toBe('@yu')
})

test('an element takes the place of what is selected, and typing goes on behind it', async () => {
  const element = editable('Hello <div>there Ana</div>')
  placeCaretAtEndOfContentEditableElement(element)
  setTextSelection({ element, fromIndex: 7, toIndex: 12 })
  insertElementAtCaretPosition(Object.assign(document.createElement('img'), { alt: 'wave' }))
  await userEvent.keyboard('!')
  expect(element.innerHTML).toBe('Hello <div><img alt="wave">! Ana</div>')
})

test('the caret in rendered text is found in its source', () => {
  const element = editable('<b>bold</b> text')
  setCaretPositionInContentEditableElement(element, 4)
  expect(getCaretPositionInRawTextForElement({ element, rawText: '**bold** text' })).toBe(6)
})

test('what opens at the caret knows where it is, in an empty line too', () => {
  const element = editable('ab')
  element.style.font = '16px/32px monospace'
  const { left, top } = element.getBoundingClientRect()
  const at = (place: number) => {
    setCaretPositionInContentEditableElement(element, place)
    return getCaretPositionOnScreen()
  }
  const start = at(0)
  const end = at(2)
  expect(start?.left).toBe(left)
  expect(end?.left).toBeGreaterThan(left + 10)
  expect(end?.top).toBe(start?.top)
  element.textContent = ''
  expect(at(0)).toEqual({ left, top: top + 8 })
})

test.each([
  ['text', true],
  ['number', false],
  [undefined, false],
])('an input of type %s tells its caret: %s', (type, can) => {
  const field = show(<input defaultValue="12" />).firstElementChild as HTMLInputElement
  if (type) field.type = type
  placeCaretAtEndOfInputElement(field)
  expect([document.activeElement, canGetCaretPositionOfElement(field)]).toEqual([field, can])
  if (can) expect(getCaretPositionInElement(field)).toBe(2)
})

test('a long press on a phone is about text when text is selected or the caret is in it', () => {
  const element = editable('text')
  const outside = document.body
  const press = (target: Element, isOnMobile = true) => {
    const event = new Event('contextmenu')
    target.dispatchEvent(event)
    return isTextContextMenuEvent(event, isOnMobile)
  }
  setTextSelection({ element, fromIndex: 0, toIndex: 2 })
  expect([press(outside), press(element, false)]).toEqual([true, false])
  setCaretPositionInContentEditableElement(element, 1)
  expect([press(element), press(outside)]).toEqual([true, false])
})
