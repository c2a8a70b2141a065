/** By which forms typed dates are recognised and read. */
import { type DateFormat, dateFormats } from '#shared/formats/dates'

/** In the tokens of stored date formats, the user's own order first. */
const days = ['D.M.YYYY', 'D/M/YYYY', 'M/D/YYYY'] as const
const times = ['H:m A', 'H:m'] as const
export const PARSE_PATTERNS = {
  date: days,
  time: times,
  full: times.flatMap(time => days.map(day => `${day} ${time}` as const)),
} as const

const dayBy = (mark: string) => `\\d{1,2}${mark}\\d{1,2}${mark}(?:\\d{4}|\\d{2})(?: \\d{1,2}:\\d{1,2})?`
const patterns: { readonly [Format in DateFormat]?: RegExp } = {
  [dateFormats.DMY_DOT]: new RegExp(`^${dayBy('\\.')}$`),
  [dateFormats.DMY_SLASH]: new RegExp(`^${dayBy('/')}$`),
  [dateFormats.MDY_SLASH]: new RegExp(`^${dayBy('/')} ?(?:AM|PM)?$`),
}
/** What a typed date looks like in this format. The international one is recognised by nobody: it is read anyway. */
export const getPattern = (format: DateFormat): RegExp | undefined => patterns[format]

/** The patterns that fit a format first: 1/2/2024 is the second of January for those who write the month first. */
export function getMomentParsePattern(kind: keyof typeof PARSE_PATTERNS, format?: DateFormat): readonly string[] {
  if (kind === 'time' || format !== dateFormats.MDY_SLASH) return PARSE_PATTERNS[kind]
  const isOwn = (pattern: string) => pattern.startsWith('M/')
  return PARSE_PATTERNS[kind].toSorted((one, other) => Number(isOwn(other)) - Number(isOwn(one)))
}
