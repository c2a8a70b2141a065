/** Dates in pasted cells: as our own cells show them, as spreadsheets write them, and as people type them. */
import type { CellContext, FieldValue } from '#client/controls'
import { readNamedMonth, readTypedDate, splitTypedTime } from '#client/ui'
import { type DurationUnit, writeDuration } from '#shared/dates/durations'
import { forDuration, untilEnd } from '#shared/exchange/cells'
import { makeDateReaders } from '#shared/exchange/read-dates'
import { type DateFormat, dateFormats } from '#shared/formats/dates'
import { decimalFormats } from '#shared/formats/numbers'

const dayWithTime = /^(.*\d)(?:T|,? )(\d\d?:\d\d(?::\d\d)?(?: ?[ap]m)?)$/i
const onlyTime = /^\d\d?:\d\d/
/** As people type them: numbers alone, or the name of a day near by, such as "tomorrow". */
const asTyped = /^([\d\s./-]+|\p{L}[\p{L}\s'’]*\.?)$/u
/** Maybe behind the day of the week. */
const dayAndMonth = /^(?:\p{L}+\.?,? )?(\d\d?)(?:[./](\d\d?)(?!\d)|-(\d\d?)-\d{4})/u
/** Whoever writes points puts the day first, as an imported file is read, too. */
const dayWithPoints = /^\D*\d\d?\.\d\d?\.\d/
const units: readonly DurationUnit[] = ['minute', 'hour', 'day', 'week', 'month', 'year']

/** "2 Tage" as "2 day" */
function readDuration(written: string, language: string | undefined): string | undefined {
  const number = Number.parseInt(written, 10)
  const unit = units.find(each => writeDuration([number, each], language) === written)
  return unit && `${number} ${unit}`
}

/**
 * A column is read in one way throughout: beside 30/12/2026, 04/01/2027 is in January for everybody. The person's own
 * way holds where no date tells.
 */
export function orderOfPastedDates(column: readonly string[], own: DateFormat): DateFormat {
  const pairs = column.map(typed => dayAndMonth.exec(typed.trim()) ?? [])
  const isMonthFirst = pairs.some(([, , second, behindHyphen]) => Number(second ?? behindHyphen) > 12)
  const isDayFirst =
    pairs.some(([, first]) => Number(first) > 12) || (!isMonthFirst && column.some(typed => dayWithPoints.test(typed)))
  if (isDayFirst === isMonthFirst) return own
  return isDayFirst ? dateFormats.DMY_SLASH : dateFormats.MDY_SLASH
}

/** "11/01 8h", "12.1. um 18 Uhr": in the order of the other pattern. */
function splitAsTyped(written: string): [string, string, string?] {
  const { day, time } = splitTypedTime(written)
  return [written, day, time && `${time.hour}:${String(time.minute).padStart(2, '0')}`]
}

/** Undefined for what is no date, or has an end that can't be read. */
export function readPastedDate(typed: string, { settings, timezone }: CellContext): FieldValue | undefined {
  const today = Temporal.Now.plainDateISO(timezone ?? undefined)
  /** In the user's own order, with all digits of the year. Whatever is written differently stays as it is. */
  const spellOut = (written: string) => {
    const [, day = written, time] = dayWithTime.exec(written) ?? splitAsTyped(written)
    const language = settings.language ?? 'en'
    const date = asTyped.test(day)
      ? readTypedDate(day, settings.dateFormat, today, language)
      : readNamedMonth(day, today, language)
    return date ? { day: `${date}`, text: time ? `${date} ${time}` : `${date}` } : { day, text: written }
  }
  const [first = '', end, ...rest] = typed.split(untilEnd)
  if (rest.length) return undefined
  const start = spellOut(first)
  let text = start.text
  if (end !== undefined) {
    const duration = readDuration(end, settings.language)
    if (duration) text += forDuration + duration
    else text += untilEnd + (onlyTime.test(end) ? `${start.day} ${end}` : spellOut(end).text)
  }
  const notation = { ...settings, timezone, hasDecimalComma: settings.decimalFormat === decimalFormats.DECIMAL_COMMA }
  for (const read of makeDateReaders(notation)) {
    const date = read(text)
    if (date) return { endDate: null, duration: null, ...date }
  }
  return undefined
}
