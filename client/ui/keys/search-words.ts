/**
 * Looks for the words of a search one after the other, each behind the last: "add entry" is found in "Add a new entry".
 */
export interface Piece {
  string: string
  matches: boolean
}

const wordsOf = (search: string): string[] => search.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

/** The text in pieces, to show what was found; one that does not match stays whole. */
export function findWords(search: string, text: string): Piece[] {
  const lower = text.toLowerCase()
  const pieces: Piece[] = []
  let end = 0
  for (const word of wordsOf(search)) {
    const start = lower.indexOf(word, end)
    if (start < 0) return [{ string: text, matches: false }]
    pieces.push(
      { string: text.slice(end, start), matches: false },
      { string: text.slice(start, start + word.length), matches: true },
    )
    end = start + word.length
  }
  return [...pieces, { string: text.slice(end), matches: false }].filter(({ string }) => string)
}

export const hasWords = (search: string, text: string): boolean =>
  findWords(search, text).some(({ matches }) => matches)
