/**
 * Dates and times as people type them: in their own order, without the zeros, the year or the marks that nobody needs.
 */
import type { DateFormat } from '#shared/formats/dates'

/** "tomorrow", "Friday", "fri": days near by are shown so, too. A day of the week is the next one. */
function readNameOfDay(typed: string, today: Temporal.PlainDate, language: string): Temporal.PlainDate | undefined {
  const plain = (name: string) => name.trim().replace(/\.$/, '').toLocaleLowerCase(language)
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

const maxYearsAhead = 10

/** "63" is the year of somebody's birth, long before it is one to plan for. */
function spellOutYear(year: number, today: Temporal.PlainDate): number {
  if (year >= 100) return year
  return 2000 + year > today.year + maxYearsAhead ? 1900 + year : 2000 + year
}

/**
 * Undefined for what is no date. A year that is left out is that of `today`, or the next for a day that would lie more
 * than half a year back: in December people mean the coming January.
 */
export function readTypedDate(
  typed: string,
  dateFormat: DateFormat,
  today: Temporal.PlainDate,
  language: string,
): Temporal.PlainDate | undefined {
  const named = /\p{L}/u.test(typed) && readNameOfDay(typed, today, language)
  if (named) return named
  const numbers = typed.match(/\d+/g) ?? []
  // A year stands first in one order only, whatever the settings say.
  const order = numbers[0]?.length === 4 ? ['YYYY', 'MM', 'DD'] : dateFormat.split(/\W/)
  const parts = numbers.length === 2 ? order.filter(part => part !== 'YYYY') : order
  if (numbers.length !== parts.length) return undefined
  const numberOf = (part: string) => Number(numbers[parts.indexOf(part)])
  const hasYear = parts.includes('YYYY')
  const year = hasYear ? numberOf('YYYY') : today.year
  if (year > 9999) return undefined
  try {
    const date = Temporal.PlainDate.from(
      { year: spellOutYear(year, today), month: numberOf('MM'), day: numberOf('DD') },
      { overflow: 'reject' },
    )
    const isLongAgo = Temporal.PlainDate.compare(date, today.subtract({ months: 6 })) < 0
    return !hasYear && isLongAgo ? date.add({ years: 1 }) : date
  } catch {
    return undefined
  }
}

/** "14:30", "1430", "14", "2:30 pm" */
export function readTypedTime(typed: string): { hour: number; minute: number } | undefined {
  const [, hours, minutes = 0, half] = /^\s*(\d{1,2})\W?(\d{2})?\s*([ap])?\.?m?\.?\s*$/i.exec(typed) ?? []
  if (!hours || (half && (Number(hours) < 1 || Number(hours) > 12))) return undefined
  const hour = half ? (Number(hours) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hours)
  const minute = Number(minutes)
  return hour < 24 && minute < 60 ? { hour, minute } : undefined
}

const timeBehindDay = /^(.*[^\s,])[\s,]+(\d{1,2}:\d{2}\s*(?:[ap]\.?m\.?)?)(?:\s*uhr)?\s*$/i

/** The day and the time of "30.12. 8:00", as cells show them and as people go on typing. */
export function splitTypedTime(typed: string): { day: string; time?: { hour: number; minute: number } } {
  const [, day = typed, clock = ''] = timeBehindDay.exec(typed) ?? []
  const time = readTypedTime(clock)
  return time ? { day, time } : { day: typed }
}
