/**
 * Caret and selection in fields and in editable elements, as places in plain text.
 * A place that was read from an element can be set there again.
 */
import { tavrikIsOnMobile } from '../device'
import { isSomeKindOfInput } from './inputs'

/** The character, and where it stands. A line break stands for the element that causes it. */
interface CaretOffset {
  character: string
  node: Text | Element
  offset: number
}

/** Walks through the text as people see it. Elements with these names begin a line, except where one has just begun. */
function* placesIn(root: Node, lineNames: readonly string[]): Generator<CaretOffset> {
  let last = '\n'
  function* walk(parent: Node): Generator<CaretOffset> {
    for (const node of parent.childNodes) {
      if (node instanceof Text) {
        for (let offset = 0; offset < node.length; offset++) {
          last = node.data[offset] as string
          yield { character: last, node, offset }
        }
      } else if (node instanceof Element) {
        if (node.localName === 'br' || (lineNames.includes(node.localName) && last !== '\n')) {
          last = '\n'
          yield { character: last, node, offset: 0 }
        }
        yield* walk(node)
      }
    }
  }
  yield* walk(root)
}

const linesRead = ['div', 'p']
const plainText = (root: Node): string => Array.from(placesIn(root, linesRead), ({ character }) => character).join('')

export const getPlainTextValueOfContentEditableElement = ({
  element,
  trim = false,
}: {
  element: Node
  trim?: boolean
}): string => (trim ? plainText(element).trim() : plainText(element))

export type TextField = HTMLInputElement | HTMLTextAreaElement
const isTextField = (element: Element): element is TextField =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement

/** The other kinds of inputs keep it to themselves. */
const typesWithCaret = ['text', 'search', 'password', 'tel', 'url']

export const canGetCaretPositionOfElement = (element: Element): boolean =>
  !(element instanceof HTMLInputElement) || typesWithCaret.includes(element.getAttribute('type') ?? '')

const selectedRange = (): Range | undefined => {
  const selection = getSelection()
  return selection?.rangeCount ? selection.getRangeAt(0) : undefined
}

export function getCaretPositionInElement(element: Element): number {
  if (!canGetCaretPositionOfElement(element)) {
    console.warn(`Getting the caret position is not supported for inputs of type ${element.getAttribute('type')}.`)
  }
  return (isTextField(element) ? element.selectionStart : null) ?? getCaretPositionInContentEditableElement(element)
}

export function getCaretPositionInContentEditableElement(element: Element): number {
  const before = selectedRange()?.cloneRange()
  if (!before) return 0
  before.setStart(element, 0)
  return plainText(before.cloneContents()).length
}

/** Where the caret stands in the text from which the shown text was rendered, `**bold** text` for instance. */
export function getCaretPositionInRawTextForElement({
  element,
  rawText,
}: {
  element: Element
  rawText: string
}): number {
  const caret = getCaretPositionInElement(element)
  const shown = plainText(element)
  let [rawPosition, shownPosition] = [0, 0]
  while (shownPosition < Math.min(caret, shown.length) && rawPosition < rawText.length) {
    if (rawText[rawPosition] === shown[shownPosition]) shownPosition++
    rawPosition++
  }
  return rawPosition
}

interface ScreenPlace {
  left: number
  top: number
}

/** In the window, for what opens at the caret. */
export function getCaretPositionOnScreen(): ScreenPlace | undefined {
  const range = selectedRange()
  if (!range) return undefined
  const { startContainer: node, startOffset: offset } = range
  const rectOf = (from: number, to: number) => {
    const part = document.createRange()
    part.setStart(node, from)
    part.setEnd(node, to)
    return part.getBoundingClientRect()
  }
  if (offset > 0) {
    const before = rectOf(offset - 1, offset)
    return { left: before.right, top: before.top }
  }
  if (node instanceof Text && node.length > 0) {
    const { left, top } = rectOf(0, 1)
    return { left, top }
  }
  const element = node instanceof Element ? node : (node.parentElement as Element)
  const { left, top } = element.getBoundingClientRect()
  const { lineHeight, fontSize } = getComputedStyle(element)
  const spaceAboveText = (Number.parseFloat(lineHeight) - Number.parseFloat(fontSize)) / 2
  return { left, top: top + (spaceAboveText || 0) }
}

type Point = [node: Node, offset: number]

const besideElement = (element: Element, shift: 0 | 1): Point => {
  const parent = element.parentNode as ParentNode
  return [parent, [...parent.childNodes].indexOf(element) + shift]
}

function pointBefore({ node, offset }: CaretOffset): Point {
  if (node instanceof Text) return [node, offset]
  // The break between two lines belongs to the second one, but people see the caret at the end of the first.
  const isBehindLine = linesRead.includes(node.previousElementSibling?.localName ?? '')
  const endOfLine = isBehindLine && node.previousSibling?.lastChild
  return endOfLine instanceof Text ? [endOfLine, endOfLine.length] : besideElement(node, 0)
}

function pointBehind({ node, offset }: CaretOffset): Point {
  if (node instanceof Text) return [node, offset + 1]
  return node.localName === 'br' ? besideElement(node, 1) : [node, 0]
}

interface TextSelection {
  element: Element
  fromIndex: number
  toIndex: number
  /** The places are those of the text that was read, in which a paragraph begins a line, too. */
  asRead?: boolean
}

/** Selects the characters up to, not including, `toIndex`. What lies beyond the text counts as its end. */
export function setTextSelection({ element, fromIndex, toIndex, asRead }: TextSelection): void {
  const places = [...placesIn(element, asRead ? linesRead : ['div'])]
  const first = places[fromIndex]
  const last = places.at(-1)
  const start = first ? pointBefore(first) : last ? pointBehind(last) : ([element, 0] satisfies Point)
  const lastSelected = toIndex > fromIndex ? (places[toIndex - 1] ?? last) : undefined
  const end = lastSelected ? pointBehind(lastSelected) : start
  getSelection()?.setBaseAndExtent(...start, ...end)
}

export const setCaretPositionInContentEditableElement = (element: Element, position: number): void =>
  setTextSelection({ element, fromIndex: position, toIndex: position })

export const selectTextOfContentEditableElement = (element: Element): void => getSelection()?.selectAllChildren(element)

export function placeCaretAtEndOfContentEditableElement(element: HTMLElement): void {
  element.focus()
  selectTextOfContentEditableElement(element)
  getSelection()?.collapseToEnd()
}

export function placeCaretInField(field: TextField, offset: number): void {
  field.focus()
  if (canGetCaretPositionOfElement(field)) field.setSelectionRange(offset, offset)
}
export const placeCaretAtEndOfInputElement = (field: TextField): void => placeCaretInField(field, field.value.length)

export const getTextSelection = (): string => getSelection()?.toString() ?? ''
export const clearTextSelection = (): void => getSelection()?.removeAllRanges()

/** Takes the place of what is selected, with the caret behind it. */
export function insertElementAtCaretPosition(element: Element): void {
  const range = selectedRange()
  range?.deleteContents()
  range?.insertNode(element)
  range?.collapse(false)
}

/** On a phone a long press on text is meant for the text, not for the menu of what lies around it. */
export function isTextContextMenuEvent(event: Event, isOnMobile = tavrikIsOnMobile): boolean {
  const selection = getSelection()
  if (!isOnMobile || !selection?.anchorNode) return false
  if (!selection.isCollapsed) return true
  const { target } = event
  return target instanceof Element && isSomeKindOfInput(target) && target.contains(selection.anchorNode)
}
