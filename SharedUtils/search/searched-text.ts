import { memoize } from 'es-toolkit'
import { replaceDiacriticsWithAsciiCharacters } from '../text/ascii'

const decorated = /[\u00c0-\u024f\u1e00-\u1eff]/
const everyDecorated = new RegExp(decorated, 'g')
const toPlainLetter = memoize(replaceDiacriticsWithAsciiCharacters)

/** The text in which a word is looked for: one that is typed without accents is also found where it has some. */
export function readSearchedText(text: string): (lowerWord: string) => string {
  const lowerText = text.toLowerCase()
  const plainText = lowerText.replace(everyDecorated, letter => toPlainLetter(letter))
  return lowerWord => (decorated.test(lowerWord) ? lowerText : plainText)
}
