/** Names of people, and what the entries of a list are called. */
import { validateParameters } from '../utils/validate'

export const stringContainsOnlyNumbers = (text: string): boolean => /^\d+$/.test(text)

/** The text that tells what is wrong with a person's full name, or null. */
export function validateFullname(fullname: string | null | undefined) {
  if (!fullname) return 'ERRORS.FULLNAME_EMPTY.DESCRIPTION'
  if (/[~`!#$€%^&*+=[\]\\;,/{}|":<>?]/.test(fullname)) return 'ERRORS.FULLNAME_CONTAINS_SPECIAL_CHARS.DESCRIPTION'
  if (/www|http|\.\w{2,5}$/.test(fullname)) return 'ERRORS.FULLNAME_CONTAINS_URL.DESCRIPTION'
  if (stringContainsOnlyNumbers(fullname)) return 'ERRORS.FULLNAME_CONTAINS_ONLY_NUMBERS.DESCRIPTION'
  if (fullname.split(/\s/).length > 5) return 'ERRORS.FULLNAME_MAX_WORDS.DESCRIPTION'
  return null
}

const entryNameParameters = {
  list: { type: ['object', 'null'], default: null },
  amount: { type: 'number', default: 1 },
  plural: { type: 'boolean', default: false },
  defaultName: { type: 'string', default: 'Item' },
  defaultNamePlural: { type: 'string', default: 'Items' },
} as const

interface EntryNameParameters {
  list?: { readonly itemName?: string | null; readonly itemNamePlural?: string | null } | null
  amount?: number
  plural?: boolean
  defaultName?: string
  defaultNamePlural?: string
}
export function getListEntryNameForList(parameters?: EntryNameParameters): string {
  const { amount, plural, defaultName, defaultNamePlural, ...checked } = validateParameters(
    parameters,
    entryNameParameters,
  )
  const list = checked.list as EntryNameParameters['list']
  return plural || amount > 1 ? list?.itemNamePlural || defaultNamePlural : list?.itemName || defaultName
}

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
/** Segmenting takes long, and nearly every answer names people. */
const beginsPlainly = /^[!-~](?:[!-~]|$)/
const firstLetter = (word: string): string =>
  beginsPlainly.test(word) ? word.charAt(0).toUpperCase() : ([...letters.segment(word)][0]?.segment.toUpperCase() ?? '')

/** The first letters of the first and the last word, of a single word one: "Mara van der Berg" is "MB". */
export function initialsOf(name: string): string {
  const words = name.trim().split(/\s+/)
  const ends = words.length > 1 ? [words[0], words.at(-1)] : words
  return ends.map(word => firstLetter(word ?? '')).join('')
}
