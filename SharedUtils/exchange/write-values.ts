/** The value of any field as one text, written so that `readColumn` gets it back where a text can say it. */
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { formatDateTime, getDateFormat } from '../dates/display'
import { writeDuration as nameDuration, splitDurationString } from '../dates/durations'
import { getUniversalDateTime } from '../dates/zones'
import { type WritingManner, writeValueTexts } from '../fields/write-value'
import type { DateFormat, TimeFormat } from '../formats/dates'
import { decimalFormats } from '../formats/numbers'
import { findCurrencyFormat, getFormattedNumberText, withoutBinaryRest } from '../text/numbers'
import { withoutMarkup } from '../text/without-markup'
import { forDuration, joinValues, untilEnd } from './cells'
import type { DayNotation } from './read-day'
import { writeNumber } from './read-number'

/** How one person writes things. */
export interface Notation {
  dateFormat: DateFormat
  timeFormat: TimeFormat
  timezone: string | null | undefined
  hasDecimalComma: boolean
  /** Such as "MX": whose "$" it is. */
  region?: string | undefined
  /** Names the month in this language: strangers can't know which of 01/05 is the day. */
  monthLocale?: string
}
/** What is read besides: which day is "tomorrow", and in which language. */
export interface ReadingNotation extends Notation, Pick<DayNotation, 'today' | 'language' | 'isSeen'> {}
export interface Manner extends Notation {
  keepsMarkup?: boolean
  betweenValues: string
  yes: string
  no: string
  /** For people, who read durations in their own words. What files hold is read again. */
  readersLanguage?: string | undefined
  /** Numbers look as their field shows them, "$ 1,250.50", and lose the digits that it doesn't show. */
  showsNumbers?: boolean
}

function writeDuration(duration: string, { readersLanguage }: Manner): string {
  const length = readersLanguage && splitDurationString(duration)
  return length ? ` - ${nameDuration([Math.abs(length[0]), length[1]], readersLanguage)}` : forDuration + duration
}

export function writeDate(
  date: string | null | undefined,
  hasTime: boolean | null | undefined,
  notation: Notation,
): string {
  const moment = date ? getUniversalDateTime(notation)(date) : null
  if (!moment) return ''
  if (!notation.monthLocale) return formatDateTime(moment, getDateFormat(hasTime ? 'full' : 'date', notation))
  const day = moment.toPlainDate().toLocaleString(notation.monthLocale, { dateStyle: 'medium' })
  return hasTime ? `${day} ${formatDateTime(moment, getDateFormat('time', notation))}` : day
}

/** Paragraphs alone are no format that anybody wants to keep, and in a spreadsheet their marks only disturb. */
export const hasFormats = (html: string): boolean => /<(?!\/?p>|br\s*\/?>)/.test(html)

export function makeValueWriter(element: ListElement, manner: Manner): (entry: ListEntry) => string {
  const ofNumber = { hasDecimalComma: manner.hasDecimalComma, currency: findCurrencyFormat(element) }
  const decimalFormat = manner.hasDecimalComma ? decimalFormats.DECIMAL_COMMA : decimalFormats.DECIMAL_POINT
  const show = (number: unknown) =>
    getFormattedNumberText({ decimalFormat, number: number as number | null, listElement: element })
  const writing: WritingManner = {
    text: ({ text, textType }) =>
      text && textType === 'html' && !(manner.keepsMarkup && hasFormats(text)) ? withoutMarkup(text) : text,
    number: manner.showsNumbers ? show : number => writeNumber(number, ofNumber),
    result: manner.showsNumbers
      ? show
      : result => writeNumber(typeof result === 'number' ? withoutBinaryRest(result) : result, ofNumber),
    date({ date, endDate, duration, hasTime }) {
      const start = writeDate(date, hasTime, manner)
      const end = writeDate(endDate, hasTime, manner)
      if (start && end) return start + untilEnd + end
      return start && duration ? start + writeDuration(duration, manner) : start
    },
    checked: manner.yes,
    unchecked: manner.no,
    // An entry without a title keeps its place among references, but not among subtasks.
    reference: ({ displayString }, type) => (type === 'References' ? displayString : displayString || undefined),
  }
  return entry => joinValues(writeValueTexts(entry, element, writing), manner.betweenValues)
}
