import { getDateLocale } from '../formats/languages'
import { dayLength } from './zones'

/** Each unit with its length, and how many of it are said before the next one takes over. */
const spans = [
  ['second', 1000, 45],
  ['minute', 60_000, 45],
  ['hour', 3_600_000, 22],
  ['day', dayLength, 26],
  ['month', 30.44 * dayLength, 11],
  ['year', 365.25 * dayLength, Number.POSITIVE_INFINITY],
] as const

/** Milliseconds from now as people say them: "in 2 hours", "3 months ago". */
export function writeDistance(distance: number, language?: string): string {
  const [unit, length] = spans.find(([, length, most]) => Math.round(Math.abs(distance) / length) < most) ?? spans[0]
  const relative = (count: number, numeric: 'auto' | 'always') =>
    new Intl.RelativeTimeFormat(language && getDateLocale(language), { numeric }).format(count, unit)
  return unit === 'second'
    ? relative(0, 'auto')
    : relative(Math.sign(distance) * Math.round(Math.abs(distance) / length), 'always')
}
