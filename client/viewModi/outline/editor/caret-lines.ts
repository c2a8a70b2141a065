/**
 * Where the caret stands among the lines on the screen. A field does not say how its text is wrapped; the text that is
 * painted below it wraps in the same way.
 */
export interface CaretLines {
  isFirst: boolean
  isLast: boolean
  hasOneLine: boolean
}

export function rectAtCharacter(painted: Element, index: number): DOMRect | undefined {
  const texts = document.createTreeWalker(painted, NodeFilter.SHOW_TEXT)
  let left = index
  let last: Text | undefined
  while (texts.nextNode()) {
    last = texts.currentNode as Text
    if (left < last.length) return rectOf(last, left, left + 1)
    left -= last.length
  }
  if (!last?.length) return undefined
  const rect = rectOf(last, last.length - 1, last.length)
  return new DOMRect(rect.right, rect.top, 0, rect.height)
}

function rectOf(node: Text, from: number, to: number): DOMRect {
  const range = document.createRange()
  range.setStart(node, from)
  range.setEnd(node, to)
  return range.getClientRects()[0] ?? range.getBoundingClientRect()
}

export function findCaretLines(painted: Element | undefined, caret: number): CaretLines {
  const at = painted && rectAtCharacter(painted, caret)
  if (!at || !painted) return { isFirst: true, isLast: true, hasOneLine: true }
  const { top, bottom } = painted.getBoundingClientRect()
  const halfLine = at.height / 2
  const isFirst = at.top - top < halfLine
  const isLast = bottom - at.bottom < halfLine
  return { isFirst, isLast, hasOneLine: isFirst && isLast }
}
