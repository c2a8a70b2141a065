/**
 * What people read side by side, in the punctuation of their language: "Anna, Tom", but "アンナ、トム". Data, files and
 * what is pasted back keep one separator for all.
 */
import { getLanguageForTag, type LanguageKey } from './languages'

type Language = string | undefined

const withoutSpaces: ReadonlySet<LanguageKey> = new Set(['ja', 'zh'])
const hasSpaces = (language: Language) => !withoutSpaces.has(getLanguageForTag(language ?? ''))

export const joinNames = (names: readonly string[], language: Language): string =>
  names.join(hasSpaces(language) ? ', ' : '、')

export const joinSentences = (sentences: readonly string[], language: Language): string =>
  sentences.join(hasSpaces(language) ? ' ' : '')

/** "Total: 12", but "Total : 12" in French. */
export function writeWithName(name: string, value: string, language: Language): string {
  const key = getLanguageForTag(language ?? '')
  return name + (key === 'fr' ? '\u00a0: ' : hasSpaces(language) ? ': ' : '：') + value
}
