/** What a question asks of a text. */
import { withoutMarkup } from '../exchange/write-values'
import type { FormControl, TextType } from './controls'

/** As people count: an emoji or a letter with its accent is one. */
export function measureText(text: string, textType: TextType): number {
  const plain = textType === 'html' ? withoutMarkup(text) : text
  return [...new Intl.Segmenter(undefined, { granularity: 'grapheme' }).segment(plain)].length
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

export type TextProblem = 'missing' | 'other-form' | 'too-long'
export function findTextProblem(
  { required, pattern, maxLength }: FormControl,
  text: string,
  textType: TextType,
): TextProblem | undefined {
  const length = measureText(text, textType)
  if (length === 0) return required ? 'missing' : undefined
  if (readPattern(pattern)?.test(text) === false) return 'other-form'
  return Number.isFinite(maxLength) && length > (maxLength as number) ? 'too-long' : undefined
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
