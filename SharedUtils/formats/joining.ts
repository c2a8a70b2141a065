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
