/**
 * How well an entry answers what somebody searched for. The title decides; only without a word in it do the other texts
 * count.
 */
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { spendLetters } from '../utils/effort'
import { compileAmount } from './amounts'
import { makeTextReader } from './readable-values'
import { readSearchedText } from './searched-text'

export interface SearchQuery {
  lowerQuery: string
  lowerQueryWords: readonly string[]
}
export function readSearchQuery(query: string): SearchQuery {
  const lowerQuery = query.toLowerCase()
  return { lowerQuery, lowerQueryWords: lowerQuery.split(/\s+/).filter(Boolean) }
}

/**
 * Gives 50 for the whole text, 10 for a phrase of several words inside it, else one point for each
 * query word found, however often it occurs: "car" in "cars and cars" gives 1.
 */
function scoreText({ lowerQuery, lowerQueryWords }: SearchQuery, text: string | null | undefined): number {
  if (!text) return 0
  const textFor = readSearchedText(text)
  const whole = textFor(lowerQuery)
  if (whole === lowerQuery) return 50
  if (lowerQueryWords.length > 1 && whole.includes(lowerQuery)) return 10
  let score = 0
  for (const word of lowerQueryWords) {
    spendLetters(text)
    // The text is read anew for each word, as its form depends on what was typed: "rivière 8" gets
    // one point in "Riviere 8", for the 8.
    if (textFor(word).includes(word)) score++
  }
  return score
}

export const getScoreForText = ({ text, ...query }: SearchQuery & { text: string | null | undefined }): number =>
  scoreText(query, text)

/** Makes what scores many entries of one list. */
export function compileScore(query: SearchQuery, elements: readonly ListElement[]): (entry: ListEntry) => number {
  // The primary field is left out because `displayString` is scored in its place. Types that show
  // no text give no reader.
  const readers = elements.flatMap(element => (element.isPrimary ? [] : (makeTextReader(element, 'initials') ?? [])))
  const hasAmount = compileAmount(query.lowerQuery, elements)
  return entry => {
    const titleScore = scoreText(query, entry.displayString)
    if (titleScore > 0) return 100 * titleScore
    let score = 0
    for (const read of readers) for (const text of read(entry)) score += scoreText(query, text)
    for (const { items } of entry.checklists ?? []) for (const { text } of items) score += scoreText(query, text)
    // An amount counts only where no text scored, and then gives 1: "13,50" finds a stored 13.5
    // that reads "13.5" as text.
    return score || Number(hasAmount?.(entry) ?? false)
  }
}

/**
 * Builds the readers again on every call; for many entries of one list, call `compileScore` once
 * and reuse its result.
 */
export const getScoreForEntry = ({
  entry,
  elements,
  ...query
}: SearchQuery & { entry: ListEntry; elements: readonly ListElement[] }): number => compileScore(query, elements)(entry)
