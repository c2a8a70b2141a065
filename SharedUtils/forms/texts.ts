/** What a question asks of a text. */
import { withoutMarkup } from '../text/without-markup'
import type { FormControl, TextType } from './controls'

const readPlain = (text: string, textType: TextType) => (textType === 'html' ? withoutMarkup(text) : text)
/** Markup alone says nothing. */
export const isEmptyText = (text: string, textType: TextType): boolean => readPlain(text, textType) === ''
const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
/** Finding the next letter takes longer the longer a text is: a whole one of 400,000 characters took minutes. */
const measuredAtOnce = 200

/** As people count: an emoji or a letter with its accent is one. Of a longer text it counts no more than `most`. */
export function measureText(text: string, textType: TextType, most = Number.POSITIVE_INFINITY): number {
  const plain = readPlain(text, textType)
  let length = 0
  let start = 0
  while (start < plain.length && length < most) {
    const found = Array.from(letters.segment(plain.slice(start, start + measuredAtOnce)), ({ index }) => index)
    const end = start + measuredAtOnce
    // The last one may go on behind the piece.
    const isCut = end < plain.length && found.length > 1
    length += isCut ? found.length - 1 : found.length
    start = isCut ? start + (found.at(-1) as number) : end
  }
  return Math.min(length, most)
}

/** Null for one that is no pattern: the settings refuse it, and a stored one keeps nobody from answering. */
export function readPattern(pattern: string | null | undefined): RegExp | null | undefined {
  if (!pattern) return undefined
  try {
    return new RegExp(`^(?:${pattern})$`, 'u')
  } catch {
    return null
  }
}

/** Whether a text has the form of a pattern. */
export type TestPattern = (pattern: RegExp, text: string) => boolean
const testAtOnce: TestPattern = (pattern, text) => pattern.test(text)

export type TextProblem = 'missing' | 'other-form' | 'too-long'
export function findTextProblem(
  { required, pattern, maxLength }: FormControl,
  text: string,
  textType: TextType,
  test = testAtOnce,
): TextProblem | undefined {
  if (isEmptyText(text, textType)) return required ? 'missing' : undefined
  const form = readPattern(pattern)
  if (form && !test(form, text)) return 'other-form'
  if (!Number.isFinite(maxLength)) return undefined
  const most = maxLength as number
  return measureText(text, textType, most + 1) > most ? 'too-long' : undefined
}

export type EmailProblem = 'no-address' | 'other-domain'
/** A subdomain is another domain. */
export function findEmailProblem(
  address: string,
  { validEmailDomains = [] }: Pick<FormControl, 'validEmailDomains'>,
  isAddress: (text: string) => boolean,
): EmailProblem | undefined {
  const typed = address.trim()
  if (!typed) return undefined
  if (!isAddress(typed)) return 'no-address'
  const domain = typed.slice(typed.indexOf('@') + 1).toLowerCase()
  const isAccepted = validEmailDomains.length === 0 || validEmailDomains.some(each => each.toLowerCase() === domain)
  return isAccepted ? undefined : 'other-domain'
}
