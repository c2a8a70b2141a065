/** The server's side of calendars over several lists. */

import { chunk, keyBy } from 'es-toolkit'
import type { BodyOf } from '#contract/define'
import type { CalendarData, CalendarSource } from '#contract/global-entries'
import { dayLength } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import {
  type CalendarSpan,
  findOccurrences,
  findRepeating,
  type OpenCalendarSource,
  openCalendarSources,
  readCalendarDays,
  withoutRepeated,
} from '#shared/queries/calendar'
import type { RecurrenceRule, VirtualOccurrence } from '#shared/recurrence/rule'
import { nextRound } from '../core/pieces'
import { makePersonReader } from '../entries/held-lists'
import { readSeen } from '../entries/visible-list'
import { readSeenRules, recurrenceUtils } from '../recurrence/rules'
import type { ReadContext } from '../rights/rights'
import { openSeenLists, showEntries } from './seen-list'

type Question = BodyOf<'POST users/me/entries/calendar'>

const maxSpanMs = 11 * 366 * dayLength
const maxOccurrences = 20_000
/** Days of series that are worked out before others have their turn. */
const daysAtOnce = 2000

async function open(from: ReadContext, { sources: given = [], dateFrom, dateTo }: Question) {
  const span: CalendarSpan = { from: Date.parse(dateFrom), to: Date.parse(dateTo) }
  if (span.to - span.from > maxSpanMs) throw new TavrikError('BAD_REQUEST', 'A calendar is asked for ten years at most')
  const sources = given as CalendarSource[]
  const lists = await openSeenLists(
    from,
    sources.map(({ listId }) => listId),
  )
  return { span, lists, sources: openCalendarSources(lists, sources) }
}

function readOccurrences(
  from: ReadContext,
  source: OpenCalendarSource,
  span: CalendarSpan,
  rules: readonly RecurrenceRule[],
): VirtualOccurrence[] {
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

/** What repeats and is no entry yet. `isEnough`: ends with as many as one answer takes, where it would refuse. */
export async function readAllOccurrences(
  from: ReadContext,
  sources: readonly OpenCalendarSource[],
  span: CalendarSpan,
  isEnough = false,
): Promise<VirtualOccurrence[]> {
  const rulesAtOnce = Math.ceil(daysAtOnce / ((span.to - span.from) / dayLength + 1))
  const found: VirtualOccurrence[] = []
  for (const source of withoutRepeated(sources)) {
    const rules = findRepeating(source, readSeenRules(from, source.list.listId), span)
    for (const some of chunk(rules, Math.max(1, rulesAtOnce))) {
      await nextRound()
      for (const occurrence of readOccurrences(from, source, span, some)) found.push(occurrence)
      if (found.length <= maxOccurrences) continue
      if (isEnough) return found
      throw new TavrikError('API_LIMIT_EXCEEDED', 'There are too many repetitions in this time: ask for a shorter one')
    }
  }
  return found
}

export async function readCalendar(from: ReadContext, question: Question): Promise<Required<CalendarData>> {
  const { span, lists, sources } = await open(from, question)
  const { listEntries, ...totals } = await readCalendarDays(sources, span, question, nextRound)
  return {
    listEntries: showEntries(lists, listEntries),
    virtualOccurrences: await readAllOccurrences(from, sources, span),
    ...totals,
  }
}

export async function readCalendarTotals(from: ReadContext, question: Question) {
  const { span, sources } = await open(from, question)
  const { listEntries: _, ...totals } = await readCalendarDays(sources, span, {}, nextRound)
  return totals
}
