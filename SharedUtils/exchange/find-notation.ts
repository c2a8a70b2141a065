/** How somebody writes, and how the columns of one file or one paste are written: a cell alone doesn't show it. */
import { toISODateString } from '../dates/days'
import { type DateFormat, dateFormats, timeFormats } from '../formats/dates'
import { decimalFormats } from '../formats/numbers'
import type { GeneralSettings } from '../settings/settings'
import { findDecimalComma } from './decimal-mark'
import { makeDateReader } from './read-date'
import { findDateOrder } from './read-day'
import type { ReadingNotation } from './write-values'

interface Writer {
  settings?: Partial<GeneralSettings> | null | undefined
  timezone?: string | null | undefined
}
export const notationOf = ({ settings, timezone }: Writer, now = Date.now()): ReadingNotation => ({
  dateFormat: settings?.dateFormat ?? dateFormats.ISO,
  timeFormat: settings?.timeFormat ?? timeFormats.CLOCK_24,
  timezone,
  hasDecimalComma: settings?.decimalFormat === decimalFormats.DECIMAL_COMMA,
  language: settings?.language,
  today: toISODateString({ date: now, timezone: timezone ?? null }),
})

type Columns = readonly (readonly string[])[]

/** Others say nothing of the order in which dates are written: a telephone number 06.45.12.34.56 is no day in June. */
function areDates(column: readonly string[], own: ReadingNotation): boolean {
  const read = makeDateReader({ ...own, isSeen: false }, column)
  return column.every(read)
}

/**
 * Where no date shows it, a decimal comma tells that the file comes from where nobody begins with the month.
 */
function findDateFormat(columns: Columns, own: ReadingNotation, delimiter: string | undefined): DateFormat {
  const { dateFormat } = own
  // Of those who begin with the year, a short date says nothing.
  const dated = dateFormat === dateFormats.ISO ? /\d[./-]\d\d?[./-]\d{4}/ : /\d/
  const dates = columns
    .map(column => column.filter(text => dated.test(text)))
    .filter(column => findDateOrder(column).isDayFirst !== undefined && areDates(column, own))
  const { isDayFirst } = findDateOrder(dates.flat())
  if (isDayFirst !== undefined) return isDayFirst ? dateFormats.DMY_SLASH : dateFormats.MDY_SLASH
  return dateFormat === dateFormats.MDY_SLASH && findDecimalComma(columns, false, delimiter)
    ? dateFormats.DMY_SLASH
    : dateFormat
}

/** `own`: that of the person who reads them. `delimiter`: that of the file. */
export const findNotation = <Own extends ReadingNotation>(columns: Columns, own: Own, delimiter?: string): Own => ({
  ...own,
  dateFormat: findDateFormat(columns, own, delimiter),
  hasDecimalComma: findDecimalComma(columns, own.hasDecimalComma, delimiter),
})
