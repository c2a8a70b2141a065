/** What two people have made of one text at the same time. Words are joined, letters never: "A16" and "M12" are no "A162". */
import { partTexts } from './part-texts'

interface Change {
  /** Where in the text that it began with. */
  start: number
  end: number
  /** What stands there now. */
  words: string
}

/** Between letters of these no word ends, and none begins. Half of an emoji is no letter, but must not stand alone either. */
const isLetter = (character: string) => /[\p{L}\p{N}\p{M}\p{Cs}]/u.test(character)
/** Some scripts write their words without spaces. */
const endsWord = (character: string) =>
  /[\s<>\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}]/u.test(
    character,
  )

const isPartOfWord = (character: string) => isLetter(character) && !endsWord(character)

/** A letter, or what stands at the end of a sentence. */
const closesWords = (character: string) => isPartOfWord(character) || /[.,;:!?…)"”»]/.test(character)

/** In characters. What is longer is no word, and would take its time. */
const maxWordLength = 1000

/** The end of the word that goes on from here, over what stands between its letters, as in "1.5". Nothing: none does. */
function findEndOfWord(text: string, from: number, step: 1 | -1): number | undefined {
  let end: number | undefined
  for (let count = 0; count < maxWordLength; count++) {
    const at = step > 0 ? from + count : from - 1 - count
    const character = text[at]
    if (character === undefined || endsWord(character)) break
    if (isLetter(character)) end = step > 0 ? at + 1 : at
  }
  return end
}

/** What was written instead of which part of a text: whole words, from the first to the last that changed. */
function changeOf(began: string, written: string): Change {
  const shorter = Math.min(began.length, written.length)
  let start = 0
  while (start < shorter && began[start] === written[start]) start++
  let same = 0
  while (same < shorter - start && began.at(-1 - same) === written.at(-1 - same)) same++
  // "Fold " before "Folke", not "d Fol" inside of it.
  if (start + same === shorter) {
    const longer = began.length > shorter ? began : written
    let back = 0
    while (start > back && back < maxWordLength && !endsWord(longer[start - back - 1] as string)) {
      if (longer[start - back - 1] !== longer.at(-1 - same - back)) break
      back++
    }
    if (start === back || endsWord(longer[start - back - 1] as string)) {
      start -= back
      same += back
    }
  }
  const texts = [began, written]
  const first = findEndOfWord(began, start, -1)
  if (first !== undefined && texts.some(text => findEndOfWord(text, start, 1) !== undefined)) start = first
  const end = began.length - same
  const last = findEndOfWord(began, end, 1)
  if (last !== undefined && texts.some(text => findEndOfWord(text, text.length - same, -1) !== undefined))
    same = began.length - last
  return { start, end: began.length - same, words: written.slice(start, written.length - same) }
}

/** Nothing where they changed the same words. */
function joinChanges(began: string, theirs: Change, ours: Change, gap: string): string | undefined {
  const [first, second] = [theirs, ours].sort((a, b) => a.start - b.start || a.end - b.end) as [Change, Change]
  if (first.end > second.start) return undefined
  // "Landing page" and "Teaser of May" for "Teaser page" are no "Landing of May": what stands side by side belongs together.
  const isSideBySide = /^ *$/.test(began.slice(first.end, second.start))
  if (isSideBySide && [first, second].every(({ start, end, words }) => start < end && words.trim())) return undefined
  const before = began.slice(0, first.start) + first.words
  const after = second.words + began.slice(second.end)
  // Two words or sentences that were written into an empty text must not become one.
  const touch = first.end === second.start && closesWords(before.at(-1) ?? ' ') && isPartOfWord(after[0] ?? ' ')
  return before + (touch ? gap : began.slice(first.end, second.start)) + after
}

/** In a line such as a title, the words of two people would read like one sentence, and two phone numbers like one. */
const alternativeMark = ' / '
const gapBetween = (...texts: string[]) => (texts.some(text => /[\n<]/.test(text)) ? ' ' : alternativeMark)

/** What two people have made of one text at the same time. Nothing where they changed the same words. */
export function joinTexts(
  began: string,
  theirs: string,
  ours: string,
  gap = gapBetween(began, theirs, ours),
): string | undefined {
  if (theirs === began || theirs === ours) return ours
  if (ours === began) return theirs
  const joined = joinChanges(began, changeOf(began, theirs), changeOf(began, ours), gap)
  if (joined !== undefined) return joined
  const parts = partTexts(began, theirs, ours)
  if (parts.length < 2) return undefined
  const results = parts.map(part => joinTexts(...part, gap))
  return results.includes(undefined) ? undefined : results.join('')
}

/** Wider where it begins or ends inside an HTML tag. */
function toWholeTags(text: string, start: number, end: number): [start: number, end: number] {
  let [from, to] = [start, end]
  const opened = text.lastIndexOf('<', from - 1)
  if (from > 0 && opened > text.lastIndexOf('>', from - 1)) from = opened
  const closed = text.indexOf('>', to)
  const next = text.indexOf('<', to)
  if (closed >= 0 && (next < 0 || closed < next)) to = closed + 1
  return [from, to]
}

/** A name, a number or a code. In characters, since a sentence needs no space in some scripts. */
const isOneWord = (text: string) => /^[^\s<>]{1,20}$/.test(text)

/**
 * Takes `ours` back out of "theirs / ours", as two people wrote who had both begun with `former`: what stands there without
 * it. Nothing where the text did not come about like that.
 */
function withoutAlternative(text: string, ours: string, former: string): string | undefined {
  if (gapBetween(text, ours, former) !== alternativeMark || !text.includes(alternativeMark)) return undefined
  const { start, end } = changeOf(ours, former)
  // Theirs may have replaced more than ours did: then more of ours stands beside it.
  const parts = [ours.slice(start, end), ours.slice(0, end), ours.slice(start), ours].map(part => part.trim())
  return parts
    .flatMap(part => (part ? [`${part}${alternativeMark}`, `${alternativeMark}${part}`] : []))
    .filter(part => text.includes(part))
    .map(part => text.replace(part, ''))
    .find(theirs => [keepBothTexts(former, theirs, ours), keepBothTexts(former, ours, theirs)].includes(text))
}

/**
 * Where nobody can be asked: of words that both have changed, theirs stand before ours. Nothing written is lost. But a text
 * of one word is one value, of which the later stays. `isUndo`: ours is only what was there before. It comes back where it
 * was taken away, but never beside what they have made of the words that had replaced it.
 */
export function keepBothTexts(
  began: string,
  theirs: string,
  ours: string,
  { isUndo = false, gap = gapBetween(began, theirs, ours) } = {},
): string {
  if (theirs === began || theirs === ours) return ours
  if (ours === began) return theirs
  const alternative = isUndo ? withoutAlternative(theirs, began, ours) : undefined
  if (alternative !== undefined) return alternative
  // Whoever changes several lines leaves those between them to others.
  const parts = partTexts(began, theirs, ours)
  if (parts.length > 1) return parts.map(part => keepBothTexts(...part, { isUndo, gap })).join('')
  const their = changeOf(began, theirs)
  const our = changeOf(began, ours)
  // They have ours already: a change is laid over its own outcome until the answer to it is here.
  if (our.words.trim() && their.start <= our.start && our.end <= their.end && holds(their.words, our.words))
    return theirs
  const replaced = isUndo ? began.slice(our.start, our.end).trim() : ''
  const joined =
    replaced && replaced === began.trim() && our.words.trim() ? undefined : joinChanges(began, their, our, gap)
  if (joined !== undefined) return joined
  if (replaced) return theirs
  if (gap === alternativeMark && [began, theirs, ours].every(isOneWord)) return ours
  if (!our.words.trim()) return theirs
  if (!their.words.trim()) return ours
  const [start, end] = toWholeTags(began, Math.min(their.start, our.start), Math.max(their.end, our.end))
  const partOf = (text: string) => text.slice(start, text.length - (began.length - end))
  return `${began.slice(0, start)}${partOf(theirs)}${gap}${partOf(ours)}${began.slice(end)}`
}

/** Whole words: "15" does not stand in "150". */
function holds(text: string, words: string): boolean {
  const wanted = words.trim()
  const start = text.indexOf(wanted)
  return start >= 0 && ![text[start - 1], text[start + wanted.length]].some(each => each && isPartOfWord(each))
}

/**
 * Whether what somebody wrote instead of what they began with stands in the text that came of it. Where they only took
 * words out: whether those are gone.
 */
export function hasChange(began: string, written: string, text: string): boolean {
  const parts = partTexts(began, written, text)
  if (parts.length > 1) return parts.every(part => part[0] === part[1] || hasChange(...part))
  const { start, end, words } = changeOf(began, written)
  return text === written || (words.trim() ? holds(text, words) : !holds(text, began.slice(start, end)))
}
