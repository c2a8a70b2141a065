/**
 * The data behind every calendar, of one list or of many. A grid writes the days that it shows into `range$`; their
 * months are loaded once each, kept up to date, filtered, and handed back as events with counts for each day.
 * Always true: an entry costs as much as the days of it that are in sight, however long it lasts.
 */
import { filterAsync, memoize, throttle } from 'es-toolkit'
import { keepTrying, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import { followNewEntries } from '#client/lists'
import { type Gaps, openUnderNotice, type PartialResult } from '#client/ui'
import { reloadInTurn } from '#client/viewModi/framework'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { CalendarSource } from '#contract/global-entries'
import type { ListElement } from '#contract/lists'
import type { DaySpan } from '#shared/dates/entry-dates'
import { dayAt, getZone, writeDay, type Zone } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import type { ExternalCalendar } from '#shared/views/external-calendars'
import { type CalendarEvent, type EntryEvent, type EventSpan, eventOfEntry, type PlacedSource } from './calendar-event'
import { type DayCounts, monthsOf } from './days'
import { followExternalEvents } from './external-events'
import { keepLoadedEntries } from './loaded-entries'

export interface CalendarFilterData {
  /** A list without a filter here is shown whole. */
  filterByListId: Readonly<Record<number, FilterTree>>
  /** Their filter can't be built: they show nothing. */
  filterErrorListIds?: readonly number[]
}
type FieldsByListId = Readonly<Record<number, readonly ListElement[]>>

export interface CalendarInputs {
  sources$: Observable<readonly CalendarSource[] | null>
  /** What is left out here, besides the filters of the sources, which are left out by the store. */
  filterData$: Observable<CalendarFilterData | null>
  /** Null while they load. */
  fields$: Observable<PartialResult<FieldsByListId> | null>
  externalCalendars$?: Observable<readonly ExternalCalendar[] | null>
  /** Loads no more than the days in sight. Else whole months are loaded, for whoever goes through them. */
  isOnlyInSight?: boolean
}

export type CalendarDataModel = ReturnType<typeof CalendarDataLogic>

type MonthState = 'loading' | 'loaded' | 'failed'
/** In milliseconds: rules of a series change together. */
const rulesSettle = 100
/** The same. A new device has a copy of one list after the other, and each says that there is news. */
const betweenReloads = 3000

export function CalendarDataLogic(scope: Scope, inputs: CalendarInputs) {
  const { sources$, filterData$, fields$, isOnlyInSight = false } = inputs
  const store = scope.service('TavrikStore')
  const { currentUser$ } = scope.service('AuthenticationService')
  // `CalendarBody` names the lists without fields.
  const listElementsByListId$ = scope.ComputedObservableValue([fields$], openUnderNotice<FieldsByListId>)
  const range$ = ObservableValue.withOptions<DaySpan | null>(null, { distinctUntilChanged: true })
  const timezone$ = scope.DistinctObservableValue(() => currentUser$.getValue()?.timezone)
  const zone$ = scope.ComputedObservableValue([timezone$], getZone)
  const loaded = keepLoadedEntries()
  const external = followExternalEvents(scope, inputs.externalCalendars$ ?? ObservableValue(null), range$, zone$)

  // ---- Loading
  const partsOf = (range: DaySpan): DaySpan[] => (isOnlyInSight ? [range] : monthsOf(range))
  /** By the first day of each. */
  let months = new Map<number, MonthState>()
  let question = 0
  let loading: Promise<unknown> = Promise.resolve()
  const error$ = ObservableValue<TavrikError | null>(null)
  const isLoading$ = ObservableValue.withOptions(false, { distinctUntilChanged: true })
  /** A hidden source shows nothing, and nobody listens for it. Its colour is no reason to load anything. */
  const asked$ = scope.DistinctObservableValue([sources$], sources =>
    (sources ?? [])
      .filter(({ visible }) => visible !== false)
      .map(({ listId, dateElementId, filter = null }) => ({ listId, dateElementId, filter })),
  )

  async function loadMonth({ firstDay, lastDay }: DaySpan): Promise<void> {
    const mine = question
    const mark = loaded.mark()
    const zone = peek(zone$)
    const all = peek(asked$)
    months.set(firstDay, 'loading')
    async function take(sources: typeof all): Promise<void> {
      const range = { start: zone.startOf(firstDay), end: zone.startOf(lastDay + 1) - 1 }
      const answer = await store.globalEntries().loadForCalendarView({ range, sources })
      if (mine === question && !scope.isEnded)
        loaded.merge([...answer.listEntries, ...((answer.virtualOccurrences ?? []) as ListEntry[])], mark)
    }
    let failure: TavrikError | undefined
    try {
      await take(all)
    } catch (error) {
      failure = TavrikError.from(error)
      if (failure.key === 'NOT_AVAILABLE_OFFLINE') await takeKept(all, take)
    }
    if (mine !== question || scope.isEnded) return
    months.set(firstDay, failure ? 'failed' : 'loaded')
    if (failure) {
      error$.setValue(failure)
      askLater(failure)
    }
    tellState()
  }
  /** One list that only the server has leaves the others in sight. */
  async function takeKept<S extends { listId: number }>(all: S[], take: (kept: S[]) => Promise<void>): Promise<void> {
    const kept = await filterAsync(all, ({ listId }) => store.isListAvailableOffline({ listId }))
    // The failure is told either way.
    if (kept.length) await take(kept).catch(() => {})
  }
  function tellState(): void {
    const range = peek(range$)
    const states = (range ? partsOf(range) : []).map(({ firstDay }) => months.get(firstDay))
    if (!states.includes('failed')) error$.setValue(null)
    isLoading$.setValue(states.includes('loading'))
    if (states.length && states.every(state => state === 'loaded')) loaded.dropExpired()
  }
  /** Each month is asked for once, unless it failed. */
  function ensureRangeIsLoaded(): void {
    const range = peek(range$)
    if (!range || !peek(asked$).length) return
    for (const month of partsOf(range)) {
      const state = months.get(month.firstDay)
      if (state === undefined || state === 'failed') loading = Promise.all([loading, loadMonth(month)])
    }
    tellState()
  }
  function reload(): void {
    question++
    months = new Map()
    loaded.expire()
    ensureRangeIsLoaded()
  }
  const reloadSoon = throttle(
    reloadInTurn(scope, reload, () => loading),
    betweenReloads,
  )
  scope.own(reloadSoon.cancel)
  scope.own(range$.onChange(ensureRangeIsLoaded))
  scope.own(zone$.onChange((zone, before) => zone.id !== before?.id && reload()))
  const askLater = keepTrying(scope, async () => ensureRangeIsLoaded())

  // ---- Changes
  /** Where the rule still produces it, an occurrence comes back when its entry goes. */
  async function bringBackOccurrence({ listId, occurrence }: ListEntry): Promise<void> {
    if (!occurrence) return
    const { ruleId, sequence } = occurrence
    const mine = question
    const mark = loaded.mark()
    const found = await store.recurrenceRule({ listId, id: ruleId }).getVirtualOccurrenceAtSequence({ sequence })
    if (found && mine === question && !scope.isEnded) loaded.merge([found as ListEntry], mark)
  }
  function followList(life: Scope, listId: number): void {
    const entries = store.entries({ listId })
    life.own(
      entries.subscribe(({ added = [], changed = [], removed = [], deleted = [] }) => {
        const gone = loaded.change([...added, ...changed], [...removed, ...deleted])
        void Promise.allSettled(gone.map(bringBackOccurrence))
      }),
    )
    life.own(entries.onReloadNeeded(reloadSoon))
  }
  const outdatedListIds = new Set<number>()
  let stopWaiting: Stop = () => {}
  scope.own(
    scope.service('ApplicationEventBus').on('tavrik-recurrence-rules-might-be-outdated', ({ listId }) => {
      outdatedListIds.add(listId)
      stopWaiting()
      stopWaiting = scope.after(rulesSettle, () => {
        if (peek(asked$).some(source => outdatedListIds.has(source.listId))) reload()
        outdatedListIds.clear()
      })
    }),
  )
  scope.follow(asked$, (asked, life) => {
    if (!asked.length) loaded.clear()
    for (const listId of new Set(asked.map(source => source.listId))) followList(life, listId)
    reload()
  })

  // ---- Events
  const placedByListId$ = scope.ComputedObservableValue([sources$, listElementsByListId$], placeSources)
  /** An entry that nobody changed stays the event that it was. */
  const makeEvents$ = scope.ComputedObservableValue([placedByListId$, zone$], makeEventReader)
  const inRange$ = scope.ComputedObservableValue(() => {
    const range = range$.getValue()
    const entries = loaded.entries$.getValue()
    const makeEvents = makeEvents$.getValue()
    if (!range) return null
    const isSeen = ({ startDay, endDay }: EventSpan) => startDay <= range.lastDay && endDay >= range.firstDay
    return {
      entries: entries?.flatMap(makeEvents).filter(isSeen).sort(byStart) ?? null,
      external: external.events$.getValue().filter(isSeen),
    }
  })
  const filteredEntries$ = scope.ComputedObservableValue(
    [inRange$, filterData$, listElementsByListId$, currentUser$, followNewEntries(scope, filterData$)],
    (inRange, filterData, fields, currentUser, newUuids) => {
      const events = inRange?.entries ?? null
      if (!events || !filterData) return events
      const isShown = memoize((listId: number) => {
        if (filterData.filterErrorListIds?.includes(listId)) return new Set<ListEntry>()
        const listEntries = events.flatMap(({ listEntry }) => (listEntry.listId === listId ? [listEntry] : []))
        const filter = filterData.filterByListId[listId]
        const listElements = fields?.[listId] ?? []
        return new Set(store.entries({ listId }).applyFilterSync({ listEntries, filter, listElements, currentUser }))
      })
      return events.filter(({ listEntry }) => newUuids.has(listEntry.uuid) || isShown(listEntry.listId).has(listEntry))
    },
  )
  /** Null while nothing is known. */
  const calendarEvents$ = scope.ComputedObservableValue((): readonly CalendarEvent[] | null => {
    const entries = filteredEntries$.getValue()
    const feeds = inRange$.getValue()?.external ?? []
    return entries || feeds.length ? [...(entries ?? []), ...feeds] : null
  })
  const aggregations$ = scope.ComputedObservableValue((): DayCounts => {
    const range = range$.getValue()
    const inRange = inRange$.getValue()
    if (!range || !inRange) return {}
    const filtered = countPerDay(calendarEvents$.getValue() ?? [], range)
    const totals = countPerDay([...(inRange.entries ?? []), ...inRange.external], range)
    return Object.fromEntries(
      [...totals].map(([day, total]) => [writeDay(day), { total, filteredTotal: filtered.get(day) }]),
    )
  })

  return {
    range$,
    calendarEvents$,
    aggregations$,
    zone$,
    isLoading$: isLoading$.readOnly(),
    /** Why days in sight are missing. They are asked for again with the next days, and by `retry`. */
    error$: error$.readOnly(),
    retry: ensureRangeIsLoaded,
    /** Lists of which nothing can be shown. */
    gaps$: fields$ as Observable<Gaps | null>,
    reloadExternalEvents: external.reload,
  }
}

function placeSources(
  sources: readonly CalendarSource[] | null,
  fields: FieldsByListId | null,
): ReadonlyMap<number, readonly PlacedSource[]> {
  const placed = new Map<number, PlacedSource[]>()
  for (const source of sources ?? []) {
    const dateElement = fields?.[source.listId]?.find(({ id }) => id === source.dateElementId)
    if (!dateElement || source.visible === false) continue
    const ofList = placed.get(source.listId) ?? []
    placed.set(source.listId, [...ofList, { source, dateElement, isOneOfMany: ofList.length > 0 }])
  }
  return placed
}

function makeEventReader(placed: ReadonlyMap<number, readonly PlacedSource[]>, zone: Zone) {
  const known = new WeakMap<ListEntry, EntryEvent[]>()
  return (entry: ListEntry): EntryEvent[] => {
    const held = known.get(entry)
    if (held) return held
    const events = (placed.get(entry.listId) ?? []).flatMap(source => eventOfEntry(entry, source, zone) ?? [])
    known.set(entry, events)
    return events
  }
}

/** The same on every device, in whichever order the months have come. */
const byStart = (one: CalendarEvent, other: CalendarEvent) =>
  one.startDate - other.startDate || (one.key < other.key ? -1 : 1)

/** Only of the days in the range: an entry may end in the year 9999. */
function countPerDay(events: readonly EventSpan[], { firstDay, lastDay }: DaySpan): Map<number, number> {
  const counts = new Map<number, number>()
  for (const { startDay, endDay } of events)
    for (let day = Math.max(startDay, firstDay); day <= Math.min(endDay, lastDay); day++)
      counts.set(day, (counts.get(day) ?? 0) + 1)
  return counts
}

/** The day that it is now. */
export const today = (now: number, zone: Zone): number => dayAt(zone.wallClock(now))
