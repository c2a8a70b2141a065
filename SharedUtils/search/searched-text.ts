import { escapeRegExp, groupBy, once, range } from 'es-toolkit'
import { replaceDiacriticsWithAsciiCharacters } from '../text/ascii'
import { makeLetterReplacer } from '../text/replace-letters'
import { toUsualWidth } from '../text/usual-width'

const decorated = /[\u00c0-\u024f\u1e00-\u1eff]/
const decoratedLetters = () => [...range(0xc0, 0x250), ...range(0x1e00, 0x1f00)].map(code => String.fromCharCode(code))
const toPlainLetter = (letter: string) => (/[ßẞ]/.test(letter) ? 'ss' : replaceDiacriticsWithAsciiCharacters(letter))
const toPlainLetters = makeLetterReplacer(() => decoratedLetters().map(letter => [letter, toPlainLetter(letter)]))

/** Looking first takes half as long where few texts have any. */
const withoutAccents = (text: string): string => (decorated.test(text) ? toPlainLetters(text) : text)

const apostrophe = /['‘’ʼ]/
const everyApostrophe = new RegExp(apostrophe, 'g')

/** "İ" in lower case is an "i" with a dot of its own. */
const turkishI = /i\u0307|[ıİ]/
const everyI = /i\u0307|[iıİI]/g
/**
 * In Turkish, "I" is the capital of "ı" and "İ" that of "i": without regard to case, each can stand for all. Each is matched
 * in one way only: with two, the time doubles with every letter that is typed.
 */
const anyI = '[iIıİ]\u0307?'
const withAnyI = (pattern: string) => pattern.replace(everyI, anyI)
const withPlainI = (text: string) => text.replace(everyI, 'i')

/**
 * Phones type a curved apostrophe by themselves, and names have either. So it is with "ß" and "ss": Switzerland and many
 * keyboards do without the former. Japanese input methods write "３" as well as "3".
 */
function spelledLike(typed: string): (text: string) => string {
  const given = apostrophe.exec(typed)?.[0]
  const [others, sharpS] = /[ßẞ]/.test(typed) ? [/ss/gi, 'ß'] : [/[ßẞ]/g, 'ss']
  const usual = toUsualWidth(typed)
  const likeUsual = usual === typed ? undefined : new RegExp(escapeRegExp(usual), 'gi')
  return text => {
    const plain = toUsualWidth((given ? text.replace(everyApostrophe, given) : text).replace(others, sharpS))
    const spelled = likeUsual ? plain.replace(likeUsual, () => typed) : plain
    if (!turkishI.test(typed) && !turkishI.test(spelled)) return spelled
    return withPlainI(spelled).replace(new RegExp(escapeRegExp(withPlainI(typed)), 'gi'), () => typed)
  }
}

/** Long enough for a phone number: those are written in groups, and everybody makes others. */
const longNumber = /^\+?\d{7,}$/
const betweenGroups = /(?<=\d)[ \u00a0\u202f()/.-]{1,3}(?=\d)/g
const joinGroups = (text: string) => text.replace(betweenGroups, '')

/**
 * The text in which a word is looked for: one that is typed without accents is also found where it has some, and a phone
 * number however it is written.
 */
export function readSearchedText(text: string): (lowerWord: string) => string {
  const lowerText = text.toLowerCase()
  const plainText = withoutAccents(lowerText)
  return lowerWord => {
    if (longNumber.test(lowerWord)) return joinGroups(plainText)
    return spelledLike(lowerWord)(decorated.test(lowerWord) ? lowerText : plainText)
  }
}

/** The same for a test that compares whole texts with what is typed. Values that are no texts go to it as they are. */
export function ignoringAccents(
  typed: string | undefined,
  matches: (value: unknown) => boolean,
): (value: unknown) => boolean {
  const isDecorated = decorated.test(typed ?? '')
  const toTyped = longNumber.test(typed ?? '') ? joinGroups : spelledLike(typed ?? '')
  return value => matches(typeof value === 'string' ? toTyped(isDecorated ? value : withoutAccents(value)) : value)
}

const findDecoratedLetters = once(() =>
  groupBy(decoratedLetters(), letter => replaceDiacriticsWithAsciiCharacters(letter).toLowerCase()),
)

/** For an expression that finds the same places in a text, whatever their case. */
export function toSearchPattern(typed: string): string {
  const isDecorated = decorated.test(typed)
  const toPattern = (part: string) =>
    isDecorated
      ? withAnyI(escapeRegExp(part))
      : Array.from(part, letter => {
          const others = findDecoratedLetters()[letter.toLowerCase()]
          return others ? `[${letter}${others.join('')}]` : escapeRegExp(letter)
        }).join('')
  const parts = typed.replaceAll('i\u0307', 'i').split(/ss|ß/i).map(toPattern)
  return parts.join(`(?:ß|${toPattern('ss')})`).replace(everyApostrophe, apostrophe.source)
}
