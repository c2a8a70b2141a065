/** How somebody writes, and how the columns of one file or one paste are written: a cell alone doesn't show it. */
import { toISODateString } from '../dates/days'
import { type DateFormat, dateFormats, timeFormats } from '../formats/dates'
import { decimalFormats } from '../formats/numbers'
import type { GeneralSettings } from '../settings/settings'
import { findDecimalComma } from './decimal-mark'
import { findDateOrder } from './read-day'
import type { Notation, ReadingNotation } from './write-values'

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

/** With a year, and with nothing but a time behind it: a telephone number 06.45.12.34.56 is no day in June. */
const wholeDate = /^(?:\p{L}{2,13}\.?,? )?(\d\d?) ?([./-]) ?(\d\d?) ?\2 ?(?:\d{4}|\d\d)(?![\d./-])/u
function areDates(column: readonly string[]): boolean {
  const filled = column.map(text => text.trim()).filter(Boolean)
  return (
    filled.length > 0 &&
    filled.every(text => {
      const [, first, , second] = wholeDate.exec(text) ?? []
      return (
        first !== undefined &&
        Math.min(Number(first), Number(second)) <= 12 &&
        Math.max(Number(first), Number(second)) <= 31
      )
    })
  )
}

/**
 * Where no date shows it, a decimal comma tells that the file comes from where nobody begins with the month.
 */
function findDateFormat(columns: Columns, own: DateFormat, delimiter: string | undefined): DateFormat {
  // What lacks a year is no date there, and of those who begin with it, a short one says nothing.
  const dated = own === dateFormats.ISO ? /\d[./-]\d\d?[./-]\d{4}/ : /\d[./-]\d\d?[./-]\d/
  const { isDayFirst } = findDateOrder(
    columns
      .filter(areDates)
      .flat()
      .filter(text => dated.test(text)),
  )
  if (isDayFirst !== undefined) return isDayFirst ? dateFormats.DMY_SLASH : dateFormats.MDY_SLASH
  return own === dateFormats.MDY_SLASH && findDecimalComma(columns, false, delimiter) ? dateFormats.DMY_SLASH : own
}

/** `own`: that of the person who reads them. `delimiter`: that of the file. */
export const findNotation = <Own extends Notation>(columns: Columns, own: Own, delimiter?: string): Own => ({
  ...own,
  dateFormat: findDateFormat(columns, own.dateFormat, delimiter),
  hasDecimalComma: findDecimalComma(columns, own.hasDecimalComma, delimiter),
})
