/** What keys and buttons do to the text of one block. Each answers with the new text and what is selected in it. */
import type { TypedText } from './text-history'

const closing: Readonly<Record<string, string>> = { '(': ')', '[': ']' }

export const replaceRange = ({ text }: TypedText, from: number, to: number, words: string): TypedText => {
  const caret = from + words.length
  return { text: text.slice(0, from) + words + text.slice(to), start: caret, end: caret }
}

/** Brackets come in pairs, and are typed over. Nothing: the key does what it always does. */
export function editBrackets(writing: TypedText, key: string): TypedText | undefined {
  const { text, start, end } = writing
  if (closing[key]) {
    const wrapped = replaceRange(writing, start, end, key + text.slice(start, end) + closing[key])
    return { ...wrapped, start: start + 1, end: end + 1 }
  }
  if (start !== end) return undefined
  if (Object.values(closing).includes(key) && text[start] === key) return { ...writing, start: start + 1, end: end + 1 }
  const isBetweenPair = start > 0 && closing[text[start - 1] ?? ''] === text[start]
  return key === 'Backspace' && isBetweenPair && text[start]
    ? replaceRange(writing, start - 1, start + 1, '')
    : undefined
}

/** Without a selection the caret stands between the two marks. */
export function wrapSelection(writing: TypedText, prefix: string, postfix = prefix): TypedText {
  const { text, start, end } = writing
  const wrapped = replaceRange(writing, start, end, prefix + text.slice(start, end) + postfix)
  const caret = wrapped.end - (start === end ? postfix.length : 0)
  return { ...wrapped, start: caret, end: caret }
}

interface Markup {
  prefix: string
  postfix: string
  /** References are set off from words beside them. */
  addTrailingAndLeadingSpace?: boolean
}
/** For the buttons over selected text: blanks at its ends stay outside, and the caret stands before the last mark. */
export function insertMarkup(writing: TypedText, { prefix, postfix, addTrailingAndLeadingSpace }: Markup): TypedText {
  const { text, start, end } = writing
  const before = addTrailingAndLeadingSpace && start > 0 && !/\s/.test(text[start - 1] ?? '') ? ' ' : ''
  const behind = addTrailingAndLeadingSpace && end < text.length && !/\s/.test(text[end] ?? '') ? ' ' : ''
  const words = text.slice(start, end).trim()
  const marked = replaceRange(writing, start, end, before + prefix + words + postfix + behind)
  const caret = start + before.length + prefix.length + words.length
  return { ...marked, start: caret, end: caret }
}
