/** Times of the day as people write them, alone or behind their day: "14:30", "2:30 pm", "14 Uhr", "14h30", "1430". */
import { spellOutEastAsianDate } from '../dates/east-asian'

interface ClockTime {
  hour: number
  minute: number
  second?: number
}

/** With single blanks, so that what reads it never looks far. */
export const tidyDate = (written: string): string => spellOutEastAsianDate(written).replace(/\s+/g, ' ').trim()

const timeText = /^(\d\d?)\W?(\d\d)?(?::(\d\d)(?:\.\d{1,9})?)? ?([ap])?\.?m?\.?$/i

export function readTime(written: string): ClockTime | undefined {
  const clock = tidyDate(written)
    .replace(/ ?(?:uhr|h)$/i, '')
    .replace(/ ?h ?/i, ':')
  const [, hours, minutes = 0, seconds, half] = timeText.exec(clock) ?? []
  if (!hours || (half && (Number(hours) < 1 || Number(hours) > 12))) return undefined
  const hour = half ? (Number(hours) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hours)
  const time = { hour, minute: Number(minutes), ...(seconds && { second: Number(seconds) }) }
  return hour < 24 && time.minute < 60 && Number(seconds ?? 0) < 60 ? time : undefined
}

/** Minutes or a word tell an hour from a year. */
export const clockText = [
  /\d\d?:\d\d(?::\d\d(?:\.\d{1,9})?)?(?: ?(?:[ap]\.?m\.?|uhr|h))?/,
  /\d\d?(?:\.\d\d)? ?(?:[ap]\.?m\.?|uhr)/,
  /\d\d? ?h(?: ?\d\d)?/,
]
  .map(({ source }) => source)
  .join('|')
const timeBehindDay = new RegExp(
  `(?:,? |(?<=\\d)T)(?:(?:at|um|ab|à|às|ore|alle|a las|в) (${clockText}|\\d\\d?(?:\\.\\d\\d)?)|(${clockText}))$`,
  'i',
)
/** Behind a whole day, as in "7.1. 9.30" and "7 Jan 9.30", a point stands in a time. */
const pointBehindDay = /,? (\d\d?\.\d\d)$/
const isWholeDay = (day: string): boolean => /\d\D+\d|\d[^\p{L}\d]*\p{L}|\p{L}[^\p{L}\d]*\d/u.test(day)

/** Of "12.1. 18 - 20 Uhr" the last hour is the end, and the first one no year. */
const isFromHour = /(?:[-–]| (?:bis|to|till|until))$/i

/** The day and the time of "30.12. 8:00". */
export function splitTime(written: string): { day: string; time?: ClockTime } {
  const text = tidyDate(written)
  const found = timeBehindDay.exec(text) ?? pointBehindDay.exec(text)
  const day = text.slice(0, found?.index)
  if (!found || isFromHour.test(day) || (found.length === 2 && !isWholeDay(day))) return { day: text }
  const time = readTime(found[1] ?? found[2] ?? '')
  return time ? { day, time } : { day: text }
}
