/**
 * Dates as people write them: a day with or without a time, then maybe an end or a duration. Nothing else may stand beside
 * them.
 */
import { memoize } from 'es-toolkit'
import type { EntryValueTypes } from '#contract/entries'
import { type DurationUnit, findDurationUnit, writeDuration } from '../dates/durations'
import { dayLength, getZone, isInCalendar } from '../dates/zones'
import { forDuration, untilEnd } from './cells'
import { completePeriod } from './periods'
import { type DateOrder, findDateOrder, readDay } from './read-day'
import { clockText, splitTime, tidyDate } from './read-time'
import type { ReadingNotation } from './write-values'

export type DateValue = Partial<Pick<EntryValueTypes, 'date' | 'endDate' | 'hasTime' | 'duration'>>

const maxLength = 200
const momentText = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d(?::\d\d(?:\.\d{1,9})?)?) ?(Z|[+-]\d\d:?\d\d)$/i
/** In Japan an evening goes on until 25:00. */
const hourOfNight = /(?<= )2([5-9])(?=:\d\d$)/

const asMoment = (moment: number): DateValue | undefined =>
  isInCalendar(moment) ? { date: new Date(moment).toISOString(), hasTime: true } : undefined

function readStart(text: string, notation: ReadingNotation, order: DateOrder): DateValue | undefined {
  const [, date, clock, zone] = momentText.exec(text) ?? []
  if (date) return asMoment(Date.parse(`${date}T${clock}${zone}`))
  const written = text.replace(hourOfNight, (_, digit) => `0${Number(digit) - 4}`)
  const { day, time } = splitTime(written)
  const found = readDay(day, notation, order)
  if (!found || !time) return found ? { date: found, hasTime: false } : undefined
  const seconds = (time.hour * 60 + time.minute) * 60 + (time.second ?? 0)
  const wallClock = Date.parse(`${found}T00:00Z`) + seconds * 1000 + (written === text ? 0 : dayLength)
  return asMoment(getZone(notation.timezone).momentAt(wallClock))
}

const onlyTime = new RegExp(`^(?:${clockText})$`, 'i')
/** "14:00-14:30" */
const closeTimes = new RegExp(`(?<= (?:${clockText}))[-–](?=(?:${clockText})$)`, 'i')

/** The same time on the next day: a show from 22:00 to 00:30. */
function onNextDay(moment: string, timezone: string | null | undefined): string {
  const zone = getZone(timezone)
  return new Date(zone.momentAt(zone.wallClock(Date.parse(moment)) + dayLength)).toISOString()
}

const units: readonly DurationUnit[] = ['minute', 'hour', 'day', 'week', 'month', 'year']
/** As it is stored: "3 days", and "3 Tage" as "3 day". */
function readDuration(written: string, language: string | undefined): string | undefined {
  const [, digits, word = ''] = /^(-?\d{1,9}) ?(\D{1,40})$/.exec(written) ?? []
  if (!digits) return undefined
  if (findDurationUnit(word)) return written
  const number = Number(digits)
  const unit = units.find(each => tidyDate(writeDuration([number, each], language)) === written)
  return unit && `${number} ${unit}`
}

/** With the dash people see it on a card. */
const between = / [-–] /

function readSpan(text: string, notation: ReadingNotation, order: DateOrder): DateValue | undefined {
  const [first = '', second, ...rest] = text.split(text.includes(forDuration) ? forDuration : between)
  const start = rest.length ? undefined : readStart(first, notation, order)
  if (!start?.date || second === undefined) return start
  // "5 March 2027 9:00 - 9:30" ends on the same day.
  const hasDayOfStart = Boolean(start.hasTime) && onlyTime.test(second)
  const duration = hasDayOfStart ? undefined : readDuration(second, notation.language)
  if (duration) return { ...start, duration }
  const end = readStart(hasDayOfStart ? `${splitTime(first).day} ${second}` : second, notation, order)
  if (!end?.date || end.hasTime !== start.hasTime) return undefined
  if (start.date <= end.date) return { ...start, endDate: end.date }
  return hasDayOfStart ? { ...start, endDate: onNextDay(end.date, notation.timezone) } : undefined
}

function readDate(written: string, notation: ReadingNotation, order: DateOrder): DateValue | undefined {
  if (written.length > maxLength) return undefined
  const text = tidyDate(written)
    .replace(/ ?[~〜] ?/, untilEnd)
    .replace(closeTimes, untilEnd)
  return (
    readSpan(text, notation, order) ??
    completePeriod(text)
      .map(period => readSpan(period, notation, order))
      .find(span => span?.endDate)
  )
}

const midnight = /(?<=\d)(?:,? |T)(?:00?:00(?::00(?:\.0{1,9})?)?|12:00(?::00)? ?am)(?= |$)/gi

/** Spreadsheets and databases write a day as its midnight. */
function makeMidnightCutter(column: readonly string[]): (text: string) => string {
  const cut = (text: string) => text.replace(midnight, '')
  const areDays = column.some(text => cut(text) !== text) && column.every(text => !splitTime(cut(text)).time)
  return areDays ? cut : text => text
}

/** A column is read in one way throughout. Most of its dates come again. */
export function makeDateReader(
  notation: ReadingNotation,
  column: readonly string[],
): (text: string) => DateValue | undefined {
  const order = findDateOrder(column)
  const cutMidnight = makeMidnightCutter(column)
  return memoize((text: string) => readDate(cutMidnight(text), notation, order))
}
