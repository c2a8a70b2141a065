/*
 * Decides whether an arrow key may leave the element it is pressed in, and which way, by comparing
 * the caret with the end of the text that the arrow points to.
 */
import {
  canGetCaretPositionOfElement,
  getCaretPositionInElement,
  getPlainTextValueOfContentEditableElement,
  isSomeKindOfInput,
} from '#client/core'

/** To the neighbour before or behind, for an arrow that a field does not need itself. */
export function arrowStepOf(event: KeyboardEvent, target: HTMLElement): 1 | -1 | undefined {
  if (event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return undefined
  const isBack = event.key === 'ArrowUp' || event.key === 'ArrowLeft'
  if (!isBack && event.key !== 'ArrowDown' && event.key !== 'ArrowRight') return undefined
  const end = isBack ? 0 : textOf(target).length
  // With `ab` in a field, ArrowRight gives 1 at caret 2 and undefined at caret 1. A field whose
  // caret cannot be read keeps its arrows.
  const isFree =
    !isSomeKindOfInput(target) || (canGetCaretPositionOfElement(target) && getCaretPositionInElement(target) === end)
  const by = isBack ? -1 : 1
  return isFree ? by : undefined
}

const textOf = (field: HTMLElement): string =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? field.value
    : getPlainTextValueOfContentEditableElement({ element: field })
