import { diffTexts } from './diff'

export interface Snippet {
  text: string
  added: boolean
  removed: boolean
}

const cut = ' [...]'
/** In letters: after so many a shortened list ends; so long may a piece be that changed, and one that stayed. */
const limits = { all: 1000, changed: 100, same: 50 }

/** The way from one text to the other in pieces. Shortened, it fits into a feed. */
export function snippetsOf(before: string, after: string, isShort = false): Snippet[] {
  const pieces = diffTexts(before, after).flatMap(({ same, removed, added }) => [
    { text: same, added: false, removed: false },
    { text: removed, added: false, removed: true },
    { text: added, added: true, removed: false },
  ])
  const snippets: Snippet[] = []
  let length = 0
  for (const piece of pieces.filter(({ text }) => text)) {
    if (isShort && length > limits.all) return [...snippets, { text: cut, added: false, removed: false }]
    const text = isShort
      ? shortened(piece.text, piece.added || piece.removed ? limits.changed : limits.same)
      : piece.text
    snippets.push({ ...piece, text })
    length += text.length
  }
  return snippets
}

/** Keeps both ends. What would save less than the mark in the middle takes stays whole. */
function shortened(text: string, limit: number): string {
  const half = Math.floor(limit / 2)
  return text.length <= limit + 3 ? text : `${text.slice(0, half)}${cut} ${text.slice(-half)}`
}
