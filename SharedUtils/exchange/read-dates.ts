/**
 * Dates in cells: a day with or without a time, then maybe an end or a duration. Nothing else may stand beside them.
 */
import type { EntryValueTypes } from '#contract/entries'
import { findDurationUnit } from '../dates/durations'
import { spellOutEastAsianDate } from '../dates/east-asian'
import { findMonth } from '../dates/month-names'
import { dayLength, getZone, isInCalendar } from '../dates/zones'
import { type DateFormat, dateFormats } from '../formats/dates'
import { forDuration, untilEnd } from './cells'
import { findDecimalComma } from './decimal-mark'
import { completePeriod } from './periods'
import type { Notation } from './write-values'

type DateValue = Partial<Pick<EntryValueTypes, 'date' | 'endDate' | 'hasTime' | 'duration'>>

const dateText =
  /^(\d{1,4})([-./])(\d\d?)\2(\d{1,4})(?:(?:T|,? )(\d\d?):(\d\d)(?::(\d\d(?:\.\d+)?))?(?: ?([AP]M)|(Z|[+-]\d\d:?\d\d))?)?$/i

const namedMonth =
  /^(?:(\d\d?)(?:\.? |-)(\p{L}{3,10})|(\p{L}{3,10})\.? (\d\d?))\.?,?[ -](\d{4}|(?<=-)\d\d)(?=$|,? \d\d?:\d\d)/u

/** "9 Apr 2027", "April 9, 2027", and "9-Apr-27", as spreadsheets show it unless told otherwise. */
const withMonthAsNumber = (text: string): string =>
  text.replace(namedMonth, (all, day, month, otherMonth, otherDay, year) => {
    const place = findMonth(month ?? otherMonth)
    return place ? `${day ?? otherDay}.${place}.${year}` : all
  })

const daysOfWeek = [
  ' monday tuesday wednesday thursday friday saturday sunday',
  'montag dienstag mittwoch donnerstag freitag samstag sonnabend sonntag',
  'lundi mardi mercredi jeudi vendredi samedi dimanche',
  'lunes martes miércoles jueves viernes sábado domingo',
  'lunedì martedì mercoledì giovedì venerdì sabato domenica',
  'segunda terça quarta quinta sexta segunda-feira terça-feira quarta-feira quinta-feira sexta-feira',
  'понедельник вторник среда четверг пятница суббота воскресенье пн вт ср чт пт сб вс',
].join(' ')
/** In "Mar 9, 2027" it is the month. */
const firstWord = /^(\p{L}{2,11}(?:-feira)?)\.?,? (?!\d\d?,? \d{4})/u

/** "Thursday, 4 March 2027". Any other word would be lost: "Meeting 4 March 2027" is a title. */
const withoutDayOfWeek = (text: string): string =>
  text.replace(firstWord, (all, word) => (daysOfWeek.includes(` ${word.toLowerCase()}`) ? '' : all))

/** 09.01.27, as spreadsheets mean it. With hyphens nobody knows which of the three is the year. */
const spellOutYear = (year: string, mark: string): string =>
  year.length === 2 && mark !== '-' ? `${year < '30' ? '20' : '19'}${year}` : year

function readDate(text: string, isDayBeforeSlash: boolean, timezone: Notation['timezone']): DateValue | undefined {
  const [, a = '', mark = '', b = '', c = '', hour, minute, second = '00', half, offset] =
    dateText.exec(withMonthAsNumber(withoutDayOfWeek(text))) ?? []
  const [digits, month, day] = a.length === 4 ? [a, b, c] : mark !== '/' || isDayBeforeSlash ? [c, b, a] : [c, a, b]
  const year = spellOutYear(digits, mark)
  const date = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  const midnight = Date.parse(`${date}T00:00Z`)
  if (year.length !== 4 || !isInCalendar(midnight) || !new Date(midnight).toISOString().startsWith(date))
    return undefined
  if (hour === undefined) return { date, hasTime: false }
  const hours = half ? (Number(hour) % 12) + (half.toUpperCase() === 'PM' ? 12 : 0) : Number(hour)
  // In Japan an evening goes on until 25:00.
  const nights = !half && hours > 24 && hours < 30 ? 1 : 0
  const hourOfDay = String(hours - nights * 24).padStart(2, '0')
  const clock = Date.parse(`${date}T${hourOfDay}:${minute}:${second}${offset ?? 'Z'}`) + nights * dayLength
  if (!isInCalendar(clock)) return undefined
  return { date: new Date(offset ? clock : getZone(timezone).momentAt(clock)).toISOString(), hasTime: true }
}

const onlyTime = /^\d\d?:\d\d(:\d\d)?( ?[ap]m)?$/i
/** "14:00-14:30". A zone stands behind a "T", or behind seconds. */
const closeTimes = /( \d\d?:\d\d(?: ?[ap]m)?)[-–](\d\d?:\d\d(?: ?[ap]m)?)$/i
const timeBehindDay = /(T|,? )\d\d?:\d\d.*$/
/** "8h", "9h30", "9 Uhr" and "9am", as people write times into their sheets. */
const spokenTime = /(?<=[ –-])(\d\d?) ?(?:h ?(\d\d)?|uhr|(?=[ap]m\b))(?=[ap]m|[\s–-]|$)/gi
/** "5 de enero de 2027", "5 января 2027 г.", "05/01/2027 à 14h30", "5.1.2027 14.30 Uhr" */
const withoutFillers = (cell: string) =>
  cell
    .replace(/(?<=\p{L}|\d) de (?=\p{L}|\d{4})/gu, ' ')
    .replace(/(?<=\d{4}) г\.?(?!\p{L})/u, '')
    .replace(/ (?:at|à|às|alle|um|в) (?=\d)/, ' ')
    .replace(/(?<= |[–-])(\d\d?)[.:](\d\d) uhr$/i, '$1:$2')
const spellOutTimes = (cell: string) =>
  withoutFillers(spellOutEastAsianDate(cell))
    .replace(/ ?[~〜] ?/, untilEnd)
    .replace(spokenTime, (_, hour, minute = '00') => `${hour}:${minute}`)

/** The same time on the next day: a show from 22:00 to 00:30. */
function onNextDay(moment: string, timezone: Notation['timezone']): string {
  const zone = getZone(timezone)
  return new Date(zone.momentAt(zone.wallClock(Date.parse(moment)) + dayLength)).toISOString()
}

type Read = (text: string) => DateValue | undefined

function readSpan(written: string, timezone: Notation['timezone'], read: Read): DateValue | undefined {
  const cell = spellOutTimes(written).replace(closeTimes, `$1${untilEnd}$2`)
  return (
    readWholeSpan(cell, timezone, read) ??
    completePeriod(cell)
      .map(period => readWholeSpan(period, timezone, read))
      .find(span => span?.date && span.endDate && span.date <= span.endDate)
  )
}

function readWholeSpan(cell: string, timezone: Notation['timezone'], read: Read): DateValue | undefined {
  // With the dash people see it on a card.
  const between = [untilEnd, ' – ', forDuration].find(each => cell.includes(each))
  if (!between) return read(cell)
  const [first = '', second = '', ...rest] = cell.split(between)
  const start = rest.length ? undefined : read(first)
  if (!start) return undefined
  if (between === forDuration)
    return findDurationUnit(/^-?\d{1,9} ?([a-z]+)$/i.exec(second)?.[1] ?? '')
      ? { ...start, duration: second }
      : undefined
  // "5 March 2027 9:00 - 9:30" ends on the same day.
  const hasDayOfStart = Boolean(start.hasTime) && onlyTime.test(second)
  const end = read(hasDayOfStart ? first.replace(timeBehindDay, ` ${second}`) : second)
  if (!end?.date || end.hasTime !== start.hasTime) return undefined
  const isPastMidnight = hasDayOfStart && start.date && end.date < start.date
  return { ...start, endDate: isPastMidnight ? onNextDay(end.date, timezone) : end.date }
}

/** People write their dates in one order. Undefined where none shows which: 03/04/2030 can be two days. */
export function findDayFirst(texts: Iterable<string>): boolean | undefined {
  let isDayFirst = false
  let isMonthFirst = false
  for (const text of texts) {
    const [, first, second] = /^\s*(\d\d?)[./-](\d\d?)[./-]\d/.exec(text) ?? []
    isDayFirst ||= Number(first) > 12
    isMonthFirst ||= Number(second) > 12
  }
  return isDayFirst === isMonthFirst ? undefined : isDayFirst
}
/**
 * For all columns of a file: one alone may not show it. Where none does, a decimal comma tells that the file comes from
 * where nobody begins with the month.
 */
export function findDateFormat(
  columns: readonly (readonly string[])[],
  own: DateFormat,
  /** Of the file that they come from. */
  delimiter?: string,
): DateFormat {
  const isDayFirst =
    findDayFirst(columns.flat()) ??
    ((own === dateFormats.MDY_SLASH && findDecimalComma(columns, false, delimiter)) || undefined)
  if (isDayFirst === undefined) return own
  return isDayFirst ? dateFormats.DMY_SLASH : dateFormats.MDY_SLASH
}

const shortWithHyphens = /(?<![\d-])(\d\d)-(\d\d)-([23]\d)(?![\d-])/g
const shortWithYearFirst = /(?<![\d./])([23]\d)[./](\d\d?)[./](\d\d?)(?![\d./])/g
/** "03-11-26, 04-11-26": the part that changes less is the year. One date alone doesn't show it. */
function findChanges(cells: readonly string[], dateText: RegExp): [first: number, last: number] {
  const dates = cells.flatMap(cell => [...cell.matchAll(dateText)])
  const count = (part: number) => new Set(dates.map(date => date[part])).size
  return [count(1), count(3)]
}

/** 03/04/2030 can be two days. A column is read in one way throughout, in the person's own where that fits. */
export function makeDateReaders(
  { dateFormat, timezone }: Notation,
  column: readonly string[] = [],
): ((cell: string) => DateValue | undefined)[] {
  const isDayFirst = dateFormat === dateFormats.DMY_SLASH || dateFormat === dateFormats.DMY_DOT
  const [first, last] = findChanges(column, shortWithHyphens)
  // "27.01.15", where people begin with the year.
  const [year, day] = dateFormat === dateFormats.ISO ? findChanges(column, shortWithYearFirst) : [0, 0]
  const spellOut = (cell: string) =>
    last < first
      ? cell.replace(shortWithHyphens, '$1/$2/$3')
      : year < day
        ? cell.replace(shortWithYearFirst, '20$1-$2-$3')
        : cell
  return [isDayFirst, !isDayFirst].map(
    order => cell => readSpan(spellOut(cell), timezone, text => readDate(text, order, timezone)),
  )
}
