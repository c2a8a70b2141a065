/**
 * Dates and times as people type them: in their own order, without the zeros, the year or the marks that nobody needs.
 */
import { spellOutEastAsianDate } from '#shared/dates/east-asian'
import type { DateFormat } from '#shared/formats/dates'

/** "tomorrow", "Friday", "fri": days near by are shown so, too. A day of the week is the next one. */
function readNameOfDay(typed: string, today: Temporal.PlainDate, language: string): Temporal.PlainDate | undefined {
  // "aujourd'hui" has the apostrophe of the keyboard.
  const plain = (name: string) => name.trim().replace(/\.$/, '').replace("'", '’').toLocaleLowerCase(language)
  const relative = new Intl.RelativeTimeFormat(language, { numeric: 'auto' })
  const name = plain(typed)
  return [0, 1, -1, 2, 3, 4, 5, 6, 7]
    .map(ahead => ({ ahead, day: today.add({ days: ahead }) }))
    .find(({ ahead, day }) =>
      [
        relative.format(ahead, 'day'),
        ...(ahead > 0 ? (['long', 'short'] as const).map(weekday => day.toLocaleString(language, { weekday })) : []),
      ].some(each => plain(each) === name),
    )?.day
}

/**
 * "8 Jan", "Jan 8, 2027", "5. Januar 2027", "8 de enero": cards show days so, too. Spreadsheets show "8-Jan-27", and some
 * people count: "8th January", "1er janvier".
 */
const namedMonth =
  /^(?:(\d\d?)(?:st|nd|rd|th|er|°|º)?(?:\.? ?|-)(?:de )?(\p{L}{3,})\.?|(\p{L}{3,})\.? ?(\d\d?)(?:st|nd|rd|th)?),?(?:(?: | de |-)(\d{4}|\d\d))?$/u
/** "Friday, 8 January" */
const dayOfTheWeek = /^(\p{L}+)\.?,? (?=\d)/u

const maxYearsAhead = 10

/** "63" is the year of somebody's birth, long before it is one to plan for. */
function spellOutYear(year: number, today: Temporal.PlainDate): number {
  if (year >= 100) return year
  return 2000 + year > today.year + maxYearsAhead ? 1900 + year : 2000 + year
}

/**
 * Undefined for a day that no month has. A year that is left out is that of `today`, or the next for a day that would
 * lie more than half a year back: in December people mean the coming January. In January they still write down December.
 */
function makeDay(
  { year, ...day }: { year?: number; month: number; day: number },
  today: Temporal.PlainDate,
): Temporal.PlainDate | undefined {
  if (year !== undefined && year > 9999) return undefined
  try {
    const date = Temporal.PlainDate.from(
      { ...day, year: spellOutYear(year ?? today.year, today) },
      { overflow: 'reject' },
    )
    if (year !== undefined) return date
    const { compare } = Temporal.PlainDate
    if (compare(date, today.subtract({ months: 6 })) < 0) return date.add({ years: 1 })
    return compare(date, today.add({ months: 11 })) > 0 ? date.subtract({ years: 1 }) : date
  } catch {
    return undefined
  }
}

const months = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]
/**
 * In English as well: much of what is pasted comes from there. Beside a day some languages write the month in another
 * form: "8 января".
 */
function isNamed(day: Temporal.PlainDate, part: 'month' | 'weekday', name: string, language: string): boolean {
  const noon = new Date(day.year, day.month - 1, day.day, 12)
  const write = (locale: string, more: Intl.DateTimeFormatOptions = {}) =>
    new Intl.DateTimeFormat(locale, { [part]: 'long', ...more }).formatToParts(noon).find(({ type }) => type === part)
  return [write(language), write('en'), write(language, { day: 'numeric' })].some(found =>
    found?.value.toLowerCase().startsWith(name.toLowerCase()),
  )
}
const findMonth = (name: string, language: string): number | undefined =>
  months.find(month => isNamed(Temporal.PlainDate.from({ year: 2000, month, day: 1 }), 'month', name, language))

const isWeekday = (name: string, language: string): boolean =>
  findMonth(name, language) === undefined &&
  months
    .slice(0, 7)
    .some(day => isNamed(Temporal.PlainDate.from({ year: 2001, month: 1, day }), 'weekday', name, language))

/** "Tue 12.1.": the date says which day of the week it is. Other words mean something that the numbers don't tell. */
function hasOtherWords(typed: string, language: string): boolean {
  const [first, ...others] = typed.match(/[\p{Script=Latin}\p{Script=Cyrillic}]+/gu) ?? []
  return first !== undefined && (others.length > 0 || !isWeekday(first, language))
}

export function readNamedMonth(
  typed: string,
  today: Temporal.PlainDate,
  language: string,
): Temporal.PlainDate | undefined {
  const date = typed.trim().replace(dayOfTheWeek, (all, name: string) => (isWeekday(name, language) ? '' : all))
  const [, dayFirst, monthBehind, monthFirst, dayBehind, year] = namedMonth.exec(date) ?? []
  const name = (monthBehind ?? monthFirst)?.toLowerCase()
  if (!name) return undefined
  const month = findMonth(name, language)
  if (!month) return undefined
  return makeDay({ year: year ? Number(year) : undefined, month, day: Number(dayFirst ?? dayBehind) }, today)
}

/** What stands apart in "7/1 9" is rather an hour. Nobody would see that it became the year 2009. */
const hourOrYear = /\d[^\d\s]\d{1,2}\W?\s+\d{1,3}\s*$/

/** Undefined for what is no date. */
export function readTypedDate(
  given: string,
  dateFormat: DateFormat,
  today: Temporal.PlainDate,
  language: string,
): Temporal.PlainDate | undefined {
  const typed = spellOutEastAsianDate(given)
  const named =
    /\p{L}/u.test(typed) && (readNameOfDay(typed, today, language) ?? readNamedMonth(typed, today, language))
  if (named) return named
  // Where there is no place for a time, its hour would become the year.
  if (splitTypedTime(typed).time || hasOtherWords(typed, language)) return undefined
  if (hourOrYear.test(typed)) return undefined
  const numbers = typed.match(/\d+/g) ?? []
  // A digit is missing: nobody means the second century.
  if (numbers.some(({ length }) => length === 3)) return undefined
  // A year stands first in one order only, whatever the settings say.
  const order = numbers[0]?.length === 4 ? ['YYYY', 'MM', 'DD'] : dateFormat.split(/\W/)
  const parts = numbers.length === 2 ? order.filter(part => part !== 'YYYY') : order
  if (numbers.length !== parts.length) return undefined
  const numberOf = (part: string) => Number(numbers[parts.indexOf(part)])
  const year = parts.includes('YYYY') ? numberOf('YYYY') : undefined
  return makeDay({ year, month: numberOf('MM'), day: numberOf('DD') }, today)
}

/** "14:30", "1430", "14", "2:30 pm", "14 Uhr", "14h30" */
export function readTypedTime(typed: string): { hour: number; minute: number } | undefined {
  const clock = spellOutEastAsianDate(typed)
    .replace(/\s*(?:uhr|h)\s*$/i, '')
    .replace(/\s*h\s*/i, ':')
  const [, hours, minutes = 0, half] = /^\s*(\d{1,2})\W?(\d{2})?\s*([ap])?\.?m?\.?\s*$/i.exec(clock) ?? []
  if (!hours || (half && (Number(hours) < 1 || Number(hours) > 12))) return undefined
  const hour = half ? (Number(hours) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hours)
  const minute = Number(minutes)
  return hour < 24 && minute < 60 ? { hour, minute } : undefined
}

/** Minutes or a word tell an hour from a year. */
const behindDay = [
  /\d{1,2}:\d{2}\s*(?:[ap]\.?m\.?|uhr|h)?/,
  /\d{1,2}(?:\.\d{2})?\s*[ap]\.?m\.?/,
  /\d{1,2}(?:\.\d{2})?\s*uhr/,
  /\d{1,2}\s*h(?:\s*\d{2})?/,
]
const clock = behindDay.map(({ source }) => source).join('|')
const timeBehindDay = new RegExp(
  `^(.*?[^\\s,])[\\s,]+(?:(?:at|um|ab|à|às|ore|alle|a las|в)\\s+(${clock}|\\d{1,2}(?:\\.\\d{2})?)|(${clock}))\\s*$`,
  'i',
)
/** Behind a whole day, as in "7.1. 9.30" and "7 Jan 9.30", a point stands in a time. */
const pointBehindDay = /^(.*(?:\d\D+\d|\d\W*\p{L}|\p{L}\W*\d).*?)[\s,]+(\d{1,2}\.\d{2})\s*$/u

/** Of "12.1. 18 - 20 Uhr" the last hour is the end, and the first one no year. */
const isFromHour = /(?:[-–]|\s(?:bis|to|till|until))$/i

/** The day and the time of "30.12. 8:00", as cells show them and as people go on typing. */
export function splitTypedTime(given: string): { day: string; time?: { hour: number; minute: number } } {
  const typed = spellOutEastAsianDate(given)
  const [, day = typed, named, alone = ''] = timeBehindDay.exec(typed) ?? pointBehindDay.exec(typed) ?? []
  const time = isFromHour.test(day) ? undefined : readTypedTime(named ?? alone)
  return time ? { day, time } : { day: typed }
}
