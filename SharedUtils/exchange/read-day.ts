/** Days as people write them: in their own order, with a month's name, or without what nobody needs. */
import { findMonth } from '../dates/month-names'
import { isInCalendar } from '../dates/zones'
import { type DateFormat, dateFormats } from '../formats/dates'
import { splitTime, tidyDate } from './read-time'

/** Which of its numbers come first in a column. Absent where none of its dates shows it: 03/04/2030 can be two days. */
export interface DateOrder {
  isDayFirst?: boolean | undefined
  isYearFirst?: boolean | undefined
}
export interface DayNotation {
  dateFormat: DateFormat
  /** YYYY-MM-DD */
  today: string
  language?: string | undefined
  /**
   * The person sees at once what became of the text. Only then are "8.1.", "Fri" and "tomorrow" dates: in a file nobody
   * would notice.
   */
  isSeen?: boolean
}

const numbersInFront = /^(?:\p{L}{2,13}\.?,? )?(\d\d?) ?([./-]) ?(\d\d?)(?:(?!\d) ?\2 ?(\d{1,4}))?(?!\d)/u
const shortDate = /(?<![\d./-])(\d\d)([./-])(\d\d?)\2(\d\d?)(?![\d./-])/g
const areYears = (numbers: ReadonlySet<string>) => [...numbers].every(number => /^[23]\d$/.test(number))

/** People write a column in one order: beside 30/12/2026, 04/01/2027 is in January for everybody. */
export function findDateOrder(column: Iterable<string>): DateOrder {
  let isDayFirst = false
  let isMonthFirst = false
  const [firsts, lasts] = [new Set<string>(), new Set<string>()]
  for (const text of column) {
    const [, first, mark, second, year] = numbersInFront.exec(text.trim()) ?? []
    // 12-14 is a span of anything.
    if (first && (year || mark !== '-')) {
      isDayFirst ||= Number(first) > 12
      isMonthFirst ||= Number(second) > 12
    }
    for (const [, begin = '', , , end = ''] of text.matchAll(shortDate)) {
      firsts.add(begin)
      lasts.add(end)
    }
  }
  // Of "03-11-26, 04-11-26" the part that changes less is the year.
  const isYearLast = lasts.size < firsts.size && areYears(lasts)
  const isYearFirst = firsts.size < lasts.size && areYears(firsts)
  return {
    isDayFirst: isDayFirst === isMonthFirst ? undefined : isDayFirst,
    isYearFirst: isYearLast === isYearFirst ? undefined : isYearFirst,
  }
}

const maxYearsAhead = 10
/** "63" is the year of somebody's birth, long before it is one to plan for. */
function spellOutYear(digits: string, today: string): number {
  const year = Number(digits)
  if (year >= 100) return year
  return 2000 + year > Number(today.slice(0, 4)) + maxYearsAhead ? 1900 + year : 2000 + year
}

const write = (year: number, month: number, day: number): string =>
  [String(year).padStart(4, '0'), ...[month, day].map(part => String(part).padStart(2, '0'))].join('-')

/** Undefined for a day that no month has. */
function makeDay(year: number, month: number, day: number): string | undefined {
  const date = write(year, month, day)
  const midnight = Date.parse(`${date}T00:00Z`)
  return isInCalendar(midnight) && new Date(midnight).toISOString().startsWith(date) ? date : undefined
}

/**
 * Without a year: in this one, or in the next for a day that would lie more than half a year back. In December people mean
 * the coming January. In January they still write down December.
 */
function makeDayNearby(month: number, day: number, today: string): string | undefined {
  const now = Temporal.PlainDate.from(today)
  const inYear = (year: number) => makeDay(year, month, day)
  const date = inYear(now.year)
  if (date && date < now.subtract({ months: 6 }).toString()) return inYear(now.year + 1)
  return date && date > now.add({ months: 11 }).toString() ? inYear(now.year - 1) : date
}

/** "tomorrow", "Friday", "fri": days near by are shown so, too. A day of the week is the next one. */
function readNameOfDay(written: string, { today, language = 'en' }: DayNotation): string | undefined {
  // "aujourd'hui" has the apostrophe of the keyboard.
  const plain = (name: string) => name.trim().replace(/\.$/, '').replace("'", '’').toLocaleLowerCase(language)
  const relative = new Intl.RelativeTimeFormat(language, { numeric: 'auto' })
  const name = plain(written)
  const daysAhead = [0, 1, -1, 2, 3, 4, 5, 6, 7].map(ahead => ({
    ahead,
    day: Temporal.PlainDate.from(today).add({ days: ahead }),
  }))
  const namesOf = ({ ahead, day }: (typeof daysAhead)[number]) => [
    relative.format(ahead, 'day'),
    ...(ahead > 0 ? (['long', 'short'] as const).map(weekday => day.toLocaleString(language, { weekday })) : []),
  ]
  return daysAhead.find(each => namesOf(each).some(known => plain(known) === name))?.day.toString()
}

/** "5. Januar 2027", "15th April 2019", "8 de enero de 2027", "5-Jan-27", "Jan 8, 2027", "2019 April 15" */
const namedMonths = [
  /^(?<day>\d\d?)(?:st|nd|rd|th|er|[.°º])?[ -]?(?:de )?(?<month>\p{L}{3,12})\.?(?:(?:,? (?:de )?|-)(?<year>\d{4}|\d\d))?$/iu,
  /^(?<month>\p{L}{3,12})\.? ?(?<day>\d\d?)(?:st|nd|rd|th)?(?:(?:,? |-)(?<year>\d{4}|\d\d))?$/iu,
  /^(?<year>\d{4}) (?<month>\p{L}{3,12})\.? (?<day>\d\d?)$/u,
]
function readNamedMonth(text: string, { today, isSeen }: DayNotation): string | undefined {
  const found = namedMonths.map(each => each.exec(text)?.groups).find(Boolean)
  const { day, month: name = '', year } = found ?? {}
  const month = findMonth(name)
  if (!month) return undefined
  if (year) return makeDay(spellOutYear(year, today), month, Number(day))
  return isSeen ? makeDayNearby(month, Number(day), today) : undefined
}

const numbers = /^(\d{1,4})( ?[-./,] ?| )(\d\d?)(?:( ?[-./,] ?| )(\d{1,4}))?\.?$/
/** 20270105 */
const withoutMarks = /^((?:19|20)\d\d)(\d\d)(\d\d)$/
/** Of the calendar of Taiwan, whose years have reached three digits. */
const yearsBeforeTaiwan = 1911

function readNumbers(text: string, notation: DayNotation, order: DateOrder): string | undefined {
  const { dateFormat, today, isSeen } = notation
  const [, a = '', mark = '', b = '', otherMark, c = ''] = numbers.exec(text.replace(withoutMarks, '$1-$2-$3')) ?? []
  if (!a) return undefined
  const isOwnDayFirst = dateFormat === dateFormats.DMY_DOT || dateFormat === dateFormats.DMY_SLASH
  if (otherMark === undefined) {
    const isDayFirst = order.isDayFirst ?? (isOwnDayFirst || text.endsWith('.'))
    const [month, day] = (isDayFirst ? [b, a] : [a, b]).map(Number) as [number, number]
    return isSeen && a.length < 3 ? makeDayNearby(month, day, today) : undefined
  }
  const hasYearInFull = a.length > 2 || c.length === 4
  // What stands apart in "7/1 9" is rather an hour. Nobody would see that it became the year 2009.
  if (!hasYearInFull && otherMark.endsWith(' ') && !mark.endsWith(' ')) return undefined
  // A digit is missing: nobody means the second century.
  if (c.length === 3 || (a.length === 3 && !a.startsWith('1'))) return undefined
  // The tenth position of a bill, 01.01.0010.
  if (/^0\d{3}$/.test(c)) return undefined
  if (!isSeen) {
    const isOneDate = mark.trim() === otherMark.trim() && /[-./]/.test(mark)
    // "1.1.9" is a chapter. With hyphens nobody knows which of three short numbers is the year, if any.
    const isClear = hasYearInFull || (mark === '-' ? order.isYearFirst !== undefined : c.length === 2)
    if (!isOneDate || !isClear) return undefined
  }
  const isIso = dateFormat === dateFormats.ISO
  if (a.length > 2 || (isIso && c.length < 4 && order.isYearFirst !== false)) {
    const year = a.length === 3 ? Number(a) + yearsBeforeTaiwan : spellOutYear(a, today)
    const date = makeDay(year, Number(b), Number(c))
    if (date || a.length > 2) return date
  }
  // Whoever writes points puts the day first, and so does nearly everybody.
  const isUsuallyDayFirst = isOwnDayFirst || mark.includes('.') || (isIso && mark.includes('-'))
  const [month, day] = ((order.isDayFirst ?? isUsuallyDayFirst) ? [b, a] : [a, b]).map(Number) as [number, number]
  return makeDay(spellOutYear(c, today), month, day)
}

const daysOfWeek = [
  ' monday tuesday wednesday thursday friday saturday sunday',
  'montag dienstag mittwoch donnerstag freitag samstag sonnabend sonntag',
  'lundi mardi mercredi jeudi vendredi samedi dimanche',
  'lunes martes miércoles jueves viernes sábado domingo',
  'lunedì martedì mercoledì giovedì venerdì sabato domenica',
  'segunda terça quarta quinta sexta segunda-feira terça-feira quarta-feira quinta-feira sexta-feira',
  'понедельник вторник среда четверг пятница суббота воскресенье пн вт ср чт пт сб вс',
].join(' ')
const firstWord = /^(\p{L}{2,11}(?:-feira)?)\.?,? /u
/** "Thursday, 4 March 2027". Any other word would be lost: "Meeting 4 March 2027" is a title. */
const withoutDayOfWeek = (text: string): string =>
  text.replace(firstWord, (all, word) => (daysOfWeek.includes(` ${word.toLowerCase()}`) ? '' : all))

/**
 * YYYY-MM-DD, or undefined for what is no day, or one with a time: where there is no place for that, its hour would become
 * the year. `order`: that of the column in which it stands.
 */
export function readDay(
  written: string,
  notation: DayNotation,
  order: DateOrder = findDateOrder([written]),
): string | undefined {
  const text = tidyDate(written).replace(/ г\.?$/, '')
  const read = (day: string) => readNamedMonth(day, notation) ?? readNumbers(day, notation, order)
  if (notation.isSeen && /\p{L}/u.test(text)) {
    const near = readNameOfDay(text, notation)
    if (near) return near
  }
  if (splitTime(text).time) return undefined
  // "Mar 9, 2027" begins with a month.
  return read(text) ?? read(withoutDayOfWeek(text))
}
