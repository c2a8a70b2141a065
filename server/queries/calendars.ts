/** The server's side of calendars over several lists. */
import { keyBy } from 'es-toolkit'
import type { BodyOf } from '#contract/define'
import type { CalendarData, CalendarSource } from '#contract/global-entries'
import { dayLength } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import {
  findOccurrences,
  findRepeating,
  type OpenCalendarSource,
  openCalendarSources,
  readCalendarDays,
  type Span,
} from '#shared/queries/calendar'
import { makePersonReader } from '../entries/held-lists'
import { readSeen } from '../entries/visible-list'
import { readSeenRules, recurrenceUtils } from '../recurrence/rules'
import type { ReadContext } from '../rights/rights'
import { openSeenLists, showEntries } from './seen-list'

type Question = BodyOf<'POST users/me/entries/calendar'>

/** Every day and every occurrence costs a step, and the thread answers nobody else meanwhile. */
const longestSpan = 11 * 366 * dayLength

async function open(from: ReadContext, { sources: given = [], dateFrom, dateTo }: Question) {
  const span: Span = { from: Date.parse(dateFrom), to: Date.parse(dateTo) }
  if (span.to - span.from > longestSpan)
    throw new TavrikError('BAD_REQUEST', 'A calendar is asked for ten years at most')
  const sources = given as CalendarSource[]
  const lists = await openSeenLists(
    from,
    sources.map(({ listId }) => listId),
  )
  return { span, lists, sources: openCalendarSources(lists, sources) }
}

function readOccurrences(from: ReadContext, source: OpenCalendarSource, span: Span) {
  const rules = findRepeating(source, readSeenRules(from, source.list.listId), span)
  if (!rules.length) return []
  const userIds = rules.flatMap(({ template }) =>
    Object.entries(template).flatMap(([key, value]) => (/_(persons|by)$/.test(key) ? (value ?? []) : [])),
  )
  const readPerson = makePersonReader(from.database)
  const usersById = keyBy(
    userIds.flatMap(id => readPerson(id as number) ?? []),
    ({ id }) => id,
  )
  return findOccurrences(source, {
    rules,
    span,
    utils: recurrenceUtils,
    usersById,
    getEntryForIdentifiers: identifiers => readSeen(from, identifiers),
  })
}

export async function readCalendar(from: ReadContext, question: Question): Promise<Required<CalendarData>> {
  const { span, lists, sources } = await open(from, question)
  const { listEntries, ...totals } = readCalendarDays(sources, span, question)
  return {
    listEntries: showEntries(lists, listEntries),
    virtualOccurrences: sources.flatMap(source => readOccurrences(from, source, span)),
    ...totals,
  }
}

export async function readCalendarTotals(from: ReadContext, question: Question) {
  const { span, sources } = await open(from, question)
  const { listEntries: _, ...totals } = readCalendarDays(sources, span)
  return totals
}
