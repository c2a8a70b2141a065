import { expect, test } from 'vitest'
import { ObservableValue, peek } from '#client/core'
import { partialResult } from '#client/ui'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { CalendarSource } from '#contract/global-entries'
import { aField, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import type { ExternalCalendar } from '#shared/views/external-calendars'
import { openTestPage } from '../../../testing'
import { CalendarDataLogic, type CalendarFilterData } from './calendar-data-logic'

const listId = 1
const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Date', 'due', { id: 7 })]
const dayOf = (text: string) => Date.parse(text) / 86_400_000
const dated = (name: string, date: string, more: object = {}): ListEntry =>
  anEntry(name, { title_text: name, due_date: date, due_hasTime: false, ...more } as EntryValues)

async function open(entries: ListEntry[], isOnlyInSight = false) {
  const page = await openTestPage({ elements, entries })
  const asked: string[] = []
  page.onAnswer(request => {
    const { type, params } = request as { type: string; params?: { range?: { start: number } } }
    if (type === 'loadRequest' && params?.range) asked.push(new Date(params.range.start).toISOString().slice(0, 13))
  })
  const sources$ = ObservableValue<readonly CalendarSource[] | null>([{ listId, dateElementId: 7 }])
  const filterData$ = ObservableValue<CalendarFilterData | null>(null)
  const externalCalendars$ = ObservableValue<readonly ExternalCalendar[] | null>(null)
  const data = CalendarDataLogic(page.scope, {
    sources$,
    filterData$,
    externalCalendars$,
    isOnlyInSight,
    fields$: ObservableValue(partialResult({ [listId]: elements })),
  })
  const show = (firstDay: string, lastDay: string) =>
    data.range$.setValue({ firstDay: dayOf(firstDay), lastDay: dayOf(lastDay) })
  const shown = () => peek(data.calendarEvents$)?.map(({ key }) => key)
  return { ...page, asked, data, externalCalendars$, filterData$, show, shown, sources$ }
}

test('each month is asked for once, and one that failed again', async () => {
  const { asked, data, onAnswer, show, shown, sources$ } = await open([dated('Logo', '2031-01-30')])
  const stop = onAnswer(request => {
    if (request.type === 'loadRequest' && request.resource === 'GLOBAL_ENTRIES') throw new TavrikError('UNKNOWN_ERROR')
  })
  show('2031-01-29', '2031-02-04')
  await expect.poll(() => peek(data.error$)).not.toBeNull()
  stop()
  asked.length = 0
  show('2031-01-28', '2031-02-03')
  await expect.poll(shown).toEqual(['Logo'])
  expect(peek(data.error$)).toBeNull()
  // Midnight in Berlin, where the user lives.
  expect(asked).toEqual(['2030-12-31T23', '2031-01-31T23'])
  show('2031-02-05', '2031-02-11')
  sources$.setValue([{ listId, dateElementId: 7, color: '#007aff' }])
  await expect.poll(shown).toEqual([])
  expect(asked.length).toBe(2)
})

test('the calendar of one day loads no other days', async () => {
  const { asked, show, shown } = await open([dated('Logo', '2031-01-29'), dated('Box', '2031-01-30')], true)
  for (const [day, name] of Object.entries({ '2031-01-29': 'Logo', '2031-01-30': 'Box' })) {
    show(day, day)
    await expect.poll(shown).toEqual([name])
  }
  expect(asked).toEqual(['2031-01-28T23', '2031-01-29T23'])
})

test('without a connection the lists on this device are shown, and why others are missing', async () => {
  const { data, server, show, shown, sources$ } = await open([dated('Logo', '2031-01-30')])
  server.cut(true)
  sources$.setValue([listId, 2].map(id => ({ listId: id, dateElementId: 7 })))
  show('2031-01-26', '2031-01-31')
  await expect.poll(shown).toEqual(['Logo'])
  await expect.poll(() => peek(data.error$)?.key).toBe('NOT_AVAILABLE_OFFLINE')
})

test('counts say how many a filter leaves, and an entry without end costs no more than the days in sight', async () => {
  const { data, filterData$, show, shown } = await open([
    dated('Logo', '2031-03-03'),
    dated('Box', '2031-03-03'),
    dated('For ever', '2031-03-01', { due_endDate: '9999-12-29' }),
  ])
  show('2031-03-02', '2031-03-08')
  await expect.poll(() => shown()?.length).toBe(3)
  const terms = [{ elementId: elements[0]?.id, modus: 'contains' as const, text: 'Logo' }]
  filterData$.setValue({ filterByListId: { [listId]: { AND: { TERMS: terms } } } })
  expect(shown()).toEqual(['Logo'])
  const counts = peek(data.aggregations$)
  expect(counts['2031-03-03']).toEqual({ total: 3, filteredTotal: 1 })
  expect(counts['2031-03-04']).toEqual({ total: 1, filteredTotal: undefined })
  expect(Object.keys(counts).length).toBe(7)
})

test('what goes while its month is on the way stays away, and what others add or move comes', async () => {
  const { onAnswer, server, show, shown, store } = await open([dated('Logo', '2031-03-03'), dated('Box', '2031-03-04')])
  let isFirst = true
  onAnswer(async request => {
    if (request.type !== 'loadRequest' || request.resource !== 'GLOBAL_ENTRIES' || !isFirst) return
    isFirst = false
    await server.doElsewhere(store.entry({ listId, uuid: 'Logo' }).deprecate())
  })
  show('2031-03-02', '2031-03-08')
  await expect.poll(shown).toEqual(['Box'])
  await server.doElsewhere(store.entry({ listId, uuid: 'Box' }).update({ due_date: '2031-03-20' } as EntryValues))
  await expect.poll(shown).toEqual([])
  show('2031-03-16', '2031-03-22')
  expect(shown()).toEqual(['Box'])
})

test('calendars from elsewhere stand among the entries, and leave with their subscription', async () => {
  const { application, data, externalCalendars$, show, shown } = await open([dated('Logo', '2031-03-03')])
  const asked: number[] = []
  application.provide(
    'ICalService' as never,
    {
      async loadEventsForRange({
        calendars,
        range,
      }: {
        calendars: readonly ExternalCalendar[]
        range: { start: number }
      }) {
        asked.push(range.start)
        return calendars.map(({ uuid }) => ({
          uuid: `Holiday of ${uuid}`,
          calendarUuid: uuid,
          title: 'Holiday',
          hasTime: false,
          startDate: Date.parse('2031-03-04T12:00Z'),
          endDate: Date.parse('2031-03-05T12:00Z'),
        }))
      },
    } as never,
  )
  externalCalendars$.setValue([{ uuid: 'spain', name: 'Spain', url: 'https://example.org/spain.ics' }])
  show('2031-03-02', '2031-03-08')
  await expect.poll(shown).toEqual(['Logo', 'Holiday of spain'])
  expect(peek(data.aggregations$)['2031-03-05']?.total).toBe(1)
  show('2031-03-03', '2031-03-09')
  expect(asked.length).toBe(1)
  externalCalendars$.setValue([])
  expect(shown()).toEqual(['Logo'])
})
