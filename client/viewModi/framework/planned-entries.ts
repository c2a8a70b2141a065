/**
 * What repeats by the calendar and has become no entry yet, in the days that a view shows. Views over many lists show it as
 * calendars do.
 */
import { isEqual, throttle } from 'es-toolkit'
import {
  getUniqueKeyForVirtualOccurrence,
  keepTrying,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
} from '#client/core'
import { openUnderNotice, type PartialResult, partialResult } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { CalendarSource } from '#contract/global-entries'
import type { DaySpan } from '#shared/dates/entry-dates'
import { getZone } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'

export interface PlannedQuestion {
  sources: readonly CalendarSource[]
  days: DaySpan
  timezone: string | null | undefined
}

/** In milliseconds: a series and its entries change together. */
const settle = 300

export function followPlanned(
  scope: Scope,
  question$: Observable<PlannedQuestion | null>,
): Observable<PartialResult<readonly ListEntry[]>> {
  const store = scope.service('TavrikStore')
  const planned$ = ObservableValue<PartialResult<readonly ListEntry[]>>(partialResult([]))
  const asked$ = scope.DistinctObservableValue(() => question$.getValue())

  const load = keepTrying(scope, async () => {
    const asked = peek(asked$)
    if (!asked?.sources.length) return planned$.setValue(partialResult([]))
    const zone = getZone(asked.timezone)
    const range = { start: zone.startOf(asked.days.firstDay), end: zone.startOf(asked.days.lastDay + 1) - 1 }
    const isCurrent = () => !scope.isEnded && isEqual(asked, peek(asked$))
    try {
      const sources = [...asked.sources]
      const answer = await store.globalEntries().loadForCalendarView({ range, sources, limitPerDay: 0 })
      const found = ((answer.virtualOccurrences ?? []) as ListEntry[]).map(entry => ({
        ...entry,
        // Rows tell their entries apart by it.
        uuid: getUniqueKeyForVirtualOccurrence(entry),
      }))
      if (isCurrent()) planned$.setValue(partialResult(found))
    } catch (thrown) {
      const error = TavrikError.from(thrown)
      const missing = asked.sources.map(({ listId }) => ({ listId, error }))
      const known = peek(planned$)
      if (isCurrent()) planned$.setValue(partialResult(openUnderNotice(known), { missing, retry: load }))
      throw error
    }
  })
  const loadSoon = throttle(load, settle, { edges: ['trailing'] })
  scope.own(loadSoon.cancel)
  scope.own(asked$.stream(() => load()))

  const isAsked = (listId: number) => peek(asked$)?.sources.some(source => source.listId === listId)
  scope.own(
    scope
      .service('ApplicationEventBus')
      .on('tavrik-recurrence-rules-might-be-outdated', ({ listId }) => isAsked(listId) && loadSoon()),
  )
  return planned$
}
