/**
 * How well an entry answers what somebody searched for. The title decides; only without a word in it do the other texts
 * count.
 */
import { memoize } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { replaceDiacriticsWithAsciiCharacters } from '../text/ascii'
import { spendLetters } from '../utils/effort'
import { makeTextReader } from './readable-values'

export interface SearchQuery {
  lowerQuery: string
  lowerQueryWords: readonly string[]
}
export function readSearchQuery(query: string): SearchQuery {
  const lowerQuery = query.toLowerCase()
  return { lowerQuery, lowerQueryWords: lowerQuery.split(/\s+/).filter(Boolean) }
}

const decorated = /[\u00c0-\u024f\u1e00-\u1eff]/
const everyDecorated = new RegExp(decorated, 'g')
const toPlainLetter = memoize(replaceDiacriticsWithAsciiCharacters)

/** The text in which a word is looked for: one that is typed without accents is also found where it has some. */
export function readSearchedText(text: string): (lowerWord: string) => string {
  const lowerText = text.toLowerCase()
  const plainText = lowerText.replace(everyDecorated, letter => toPlainLetter(letter))
  return lowerWord => (decorated.test(lowerWord) ? lowerText : plainText)
}

function scoreText({ lowerQuery, lowerQueryWords }: SearchQuery, text: string | null | undefined): number {
  if (!text) return 0
  const textFor = readSearchedText(text)
  const whole = textFor(lowerQuery)
  if (whole === lowerQuery) return 50
  if (lowerQueryWords.length > 1 && whole.includes(lowerQuery)) return 10
  let score = 0
  for (const word of lowerQueryWords) {
    spendLetters(text)
    if (textFor(word).includes(word)) score++
  }
  return score
}

export const getScoreForText = ({ text, ...query }: SearchQuery & { text: string | null | undefined }): number =>
  scoreText(query, text)

/** Makes what scores many entries of one list. */
export function compileScore(query: SearchQuery, elements: readonly ListElement[]): (entry: ListEntry) => number {
  const readers = elements.flatMap(element => (element.isPrimary ? [] : (makeTextReader(element, 'initials') ?? [])))
  return entry => {
    const titleScore = scoreText(query, entry.displayString)
    if (titleScore > 0) return 100 * titleScore
    let score = 0
    for (const read of readers) for (const text of read(entry)) score += scoreText(query, text)
    for (const { items } of entry.checklists ?? []) for (const { text } of items) score += scoreText(query, text)
    return score
  }
}

export const getScoreForEntry = ({
  entry,
  elements,
  ...query
}: SearchQuery & { entry: ListEntry; elements: readonly ListElement[] }): number => compileScore(query, elements)(entry)
