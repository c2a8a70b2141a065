/**
 * A sentence in pieces, so that screens and mails draw names in bold or as links without building markup around them.
 * Values are marked before the text is written, and found again in what comes out.
 */
import type { SentenceValues } from './activity-texts'

export interface SentencePiece {
  text: string
  /** Which value it is; absent between the values. */
  name?: string
}

/** Characters that no text has: Unicode leaves them to programs. */
const [start, middle, end] = ['\uE000', '\uE001', '\uE002']
const marks = /[\uE000-\uE002]/g
const marked = /\uE000(\w+)\uE001([^\uE000-\uE002]*)\uE002/
/** These only choose words. */
const isChoice = (name: string) => name === 'count' || name.endsWith('Type')

export const markValues = (values: SentenceValues): SentenceValues =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => {
      if (isChoice(name)) return [name, value]
      const text = String(value).replace(marks, '')
      return [name, text && `${start}${name}${middle}${text}${end}`]
    }),
  )

export const splitSentence = (sentence: string): SentencePiece[] =>
  sentence.split(new RegExp(marked, 'g')).flatMap((text, index, parts): SentencePiece[] => {
    if (index % 3 === 0) return text ? [{ text }] : []
    return index % 3 === 1 ? [{ name: text, text: parts[index + 1] ?? '' }] : []
  })
