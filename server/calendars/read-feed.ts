/**
 * The events of an iCalendar feed. Feeds are written by many programs: names of zones are theirs, ends of whole days lie
 * on the day after, and a single occurrence that has moved is an event of its own.
 * Always true: what was cancelled is not there, and an event has the same `uuid` each time.
 */
import { createHash } from 'node:crypto'
import { groupBy, memoize } from 'es-toolkit'
import ICAL from 'ical.js'
import type { FeedEvent } from '#contract/calendars'
import { dayLength, getZone, writeDay } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import { windowsZones } from './windows-zones'

const maxEvents = 20_000
/** Nobody could see more of them on one day. */
const maxADay = 100
const maxTitleLength = 1000
const maxTextLength = 10_000

const refuse = (why: string) => new TavrikError('BAD_REQUEST', why, why)

const isZone = (id: string): boolean => {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: id }))
  } catch {
    return false
  }
}
/** What the clocks there show, as if it were a moment in UTC. */
const clockOf = ({ year, month, day, hour, minute, second }: ICAL.Time): number =>
  Date.UTC(year, month - 1, day, hour, minute, second)

/** Some programs describe a zone instead of naming it: the one whose clocks agree with it all year is meant. */
function findZoneLike(described: ICAL.Timezone): string | undefined {
  const year = new Date().getUTCFullYear()
  const samples = Array.from({ length: 24 }, (_, index) => {
    const time = new ICAL.Time(
      { year: year + Math.floor(index / 12), month: (index % 12) + 1, day: 15, hour: 12 },
      ICAL.Timezone.localTimezone,
    )
    return { clock: clockOf(time), offset: described.utcOffset(time) * 1000 }
  })
  const agrees = (id: string) => {
    const zone = getZone(id)
    return samples.every(({ clock, offset }) => clock - zone.momentAt(clock) === offset)
  }
  return Intl.supportedValuesOf('timeZone').find(agrees)
}

export function readFeed(text: string, timezone: string | null | undefined): FeedEvent[] {
  let calendars: ICAL.Component[]
  try {
    const parsed = ICAL.parse(text) as unknown[]
    const all = Array.isArray(parsed[0]) ? parsed : [parsed]
    calendars = all.map(each => new ICAL.Component(each as unknown[])).filter(({ name }) => name === 'vcalendar')
  } catch {
    calendars = []
  }
  if (!calendars.length) throw refuse('There is no calendar at this address.')
  const events = calendars.flatMap(calendar => readCalendar(calendar, timezone))
  if (events.length > maxEvents) throw refuse('This calendar has too many events.')
  return events
}

function readCalendar(calendar: ICAL.Component, timezone: string | null | undefined): FeedEvent[] {
  const named = String(calendar.getFirstPropertyValue('x-wr-timezone') ?? '')
  /** Of times without a zone. */
  const ownZone = isZone(named) ? named : getZone(timezone).id
  const findZone = memoize((id: string): string => {
    // Some programs write their own name before that of the zone, which has up to three parts.
    const named = id
      .split('/')
      .map((_, index, parts) => parts.slice(index).join('/'))
      .find(isZone)
    if (named) return named
    const known = windowsZones[id]
    if (known) return known
    const described = calendar
      .getAllSubcomponents('vtimezone')
      .find(component => component.getFirstPropertyValue('tzid') === id)
    return (described && findZoneLike(new ICAL.Timezone({ component: described }))) ?? ownZone
  })

  const zoneOf = (property: ICAL.Property, time: ICAL.Time): string => {
    const id = property.getFirstParameter('tzid')
    if (id) return findZone(id)
    return time.zone?.tzid === 'UTC' ? 'UTC' : ownZone
  }
  const write = (time: ICAL.Time, zone: string): string =>
    time.isDate
      ? writeDay(Math.floor(clockOf(time) / dayLength))
      : new Date(getZone(zone).momentAt(clockOf(time))).toISOString()
  const writeAll = (property: ICAL.Property): string[] =>
    property.getValues().map(value => {
      const time = (value instanceof ICAL.Period ? value.start : value) as ICAL.Time
      return write(time, zoneOf(property, time))
    })

  function readEvent(component: ICAL.Component, moved: readonly string[]): FeedEvent[] {
    const start = component.getFirstProperty('dtstart')
    const startTime = start?.getFirstValue()
    if (!start || !(startTime instanceof ICAL.Time)) return []
    const zone = zoneOf(start, startTime)
    const textOf = (name: string, longest = maxTextLength) =>
      String(component.getFirstPropertyValue(name) ?? '').slice(0, longest) || undefined
    const uid = textOf('uid') ?? `${textOf('summary')} ${startTime}`
    const recurrence = component.getFirstProperty('recurrence-id')
    const identify = (...parts: readonly unknown[]) =>
      createHash('sha256')
        .update([uid, recurrence?.getFirstValue() ?? '', ...parts].join('\n'))
        .digest('hex')
        .slice(0, 32)

    const end = component.getFirstProperty('dtend')
    const endTime = end?.getFirstValue()
    const duration = component.getFirstPropertyValue('duration')
    const event: FeedEvent = {
      uuid: identify(),
      title: textOf('summary', maxTitleLength) ?? '',
      startDate: write(startTime, zone),
      hasTime: !startTime.isDate,
      ...(end && endTime instanceof ICAL.Time && { endDate: write(endTime, zoneOf(end, endTime)) }),
      ...(!end && duration && { duration: String(duration) }),
      description: textOf('description'),
      location: textOf('location'),
      url: textOf('url'),
    }
    const rules = component.getAllProperties('rrule').map(property => property.getFirstValue() as ICAL.Recur)
    const exceptions = [...component.getAllProperties('exdate').flatMap(writeAll), ...moved]
    const repeated = rules.map((rule, index): FeedEvent => {
      checkPace(rule)
      const repeating = { rrule: String(rule), timezone: zone, exceptions }
      return { ...event, ...(index > 0 && { uuid: identify('rule', index) }), ...repeating }
    })
    const isCancelled = (date: string) => exceptions.some(exception => date.startsWith(exception))
    const added = component
      .getAllProperties('rdate')
      .flatMap(writeAll)
      .filter(date => !isCancelled(date))
      .map(date => ({ ...shift(event, date), uuid: identify(date) }))
    const first = repeated.length || isCancelled(event.startDate) ? [] : [event]
    return [...first, ...repeated, ...added]
  }

  const components = calendar.getAllSubcomponents('vevent')
  const byUid = groupBy(components, component => String(component.getFirstPropertyValue('uid') ?? ''))
  return Object.entries(byUid).flatMap(([uid, same]) => {
    const single = same.flatMap(component => component.getFirstProperty('recurrence-id') ?? [])
    const moved = uid ? single.flatMap(writeAll) : []
    const isThere = (component: ICAL.Component) =>
      String(component.getFirstPropertyValue('status') ?? '').toUpperCase() !== 'CANCELLED'
    return same
      .filter(isThere)
      .flatMap(component => readEvent(component, component.getFirstProperty('recurrence-id') ? [] : moved))
  })
}

/** The same event on another date, as long as before. */
function shift(event: FeedEvent, startDate: string): FeedEvent {
  if (!event.endDate) return { ...event, startDate }
  const end = Date.parse(startDate) + Date.parse(event.endDate) - Date.parse(event.startDate)
  return { ...event, startDate, endDate: event.hasTime ? new Date(end).toISOString() : writeDay(end / dayLength) }
}

/** A rule that repeats each second would keep every device busy that shows it. */
function checkPace({ freq, interval, parts }: ICAL.Recur): void {
  const listed = (name: string) => (parts[name as keyof typeof parts] as unknown[] | undefined)?.length
  const hours = listed('BYHOUR') ?? (freq === 'HOURLY' ? 24 / interval : 1)
  const pace = hours * (listed('BYMINUTE') ?? 1) * (listed('BYSECOND') ?? 1)
  if (freq === 'SECONDLY' || freq === 'MINUTELY' || pace > maxADay)
    throw refuse('An event of this calendar repeats too often to be shown.')
}
