/** Events of calendars elsewhere, for the months that somebody looks at. */
import { findService, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { DaySpan } from '#shared/dates/entry-dates'
import type { Zone } from '#shared/dates/zones'
import type { ExternalCalendar, ExternalEvent } from '#shared/views/external-calendars'
import { type ExternalCalendarEvent, spanBetween } from './calendar-event'
import { monthsOf } from './days'

export function followExternalEvents(
  scope: Scope,
  calendars$: Observable<readonly ExternalCalendar[] | null>,
  range$: Observable<DaySpan | null>,
  zone$: Observable<Zone>,
) {
  const events$ = ObservableValue<readonly ExternalCalendarEvent[]>([])
  let asked = new Set<number>()
  /** An answer to an earlier question must not bring back a calendar that was taken away. */
  let question = 0

  async function load(): Promise<void> {
    const range = peek(range$)
    const calendars = peek(calendars$)
    const service = calendars?.length ? findService(scope, 'ICalService') : undefined
    const months = range ? monthsOf(range) : []
    const first = months[0]
    const last = months.at(-1)
    if (!calendars || !service || !first || !last || months.every(({ firstDay }) => asked.has(firstDay))) return
    for (const { firstDay } of months) asked.add(firstDay)
    const mine = question
    const zone = peek(zone$)
    try {
      const found = await service.loadEventsForRange({
        calendars,
        range: { start: zone.startOf(first.firstDay), end: zone.startOf(last.lastDay + 1) - 1 },
      })
      if (mine !== question || scope.isEnded) return
      const known = new Set(peek(events$).map(({ key }) => key))
      const news = found.filter(({ uuid }) => !known.has(uuid)).map(event => toEvent(event, zone))
      events$.setValue([...peek(events$), ...news])
    } catch (error) {
      if (mine === question) for (const { firstDay } of months) asked.delete(firstDay)
      console.error('Calendars from elsewhere did not load', error)
    }
  }
  function reload(): void {
    question++
    asked = new Set()
    events$.setValue([])
    void load()
  }
  scope.own(range$.onChange(() => void load()))
  scope.own(calendars$.onChange(reload))
  return { events$: events$.readOnly(), reload }
}

const toEvent = (externalEvent: ExternalEvent, zone: Zone): ExternalCalendarEvent => ({
  ...spanBetween(externalEvent.startDate, externalEvent.endDate, externalEvent.hasTime, zone),
  key: externalEvent.uuid,
  isExternal: true,
  externalEvent,
})
