import { pick } from 'es-toolkit'
import { RRuleTemporal } from 'rrule-temporal'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { dayAt, dayLength, getZone, readMoment } from '#shared/dates/zones'
import { getEntry, readRules, typeNameOf } from '#shared/entries/rules'
import { changeValues } from '#shared/entries/update'
import { TavrikError } from '#shared/errors/errors'
import { openSeries } from '#shared/recurrence/series'
import { type ActionCall, defineAction } from '../../action'
import type { Work } from '../../entries/entry-action'
import { getVisibleList, type VisibleList } from '../../entries/visible-list'
import { copyHoldsOfWords } from '../../files/holds'
import { checkRule, checkSeries } from '../check-rule'
import { bringNextOfDone } from '../next-task'
import { buildOccurrence, findNext, makeTemplate } from '../occurrences'
import { getSeenRule, requirePermission, workOnRule } from '../rule-action'
import { recurrenceRules, type StoredRule, templateOf } from '../rules'

type Call = ActionCall<'CREATE_RECURRENCE_RULE'>

const findEntry = ({ list }: Pick<VisibleList, 'list'>, { payload: { entryId } }: Pick<Call, 'payload'>) =>
  typeof entryId === 'string' ? list.get(entryId) : [...list.values()].find(({ id }) => id === entryId)

function getEntryAndField({ sight }: Work, call: Call): { entry: ListEntry; element: ListElement } {
  const { database, payload } = call
  const entry = sight.getEntry(findEntry(sight, call)?.uuid ?? '')
  const element = sight.elements.find(({ id }) => id === payload.elementId)
  if (!element || typeNameOf(element) !== 'Date') throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  const present = entry.occurrence && recurrenceRules.find(database, entry.occurrence.ruleId)
  if (entry.deprecated_at || (present && !present.deprecated_at))
    throw new TavrikError('NOT_ELIGIBLE', 'The entry is archived, or repeats already')
  return { entry, element }
}

/** What is past when a series is made is not caught up on: it stays to be seen in calendars. Today is still to come. */
function findFirstToCome(rule: StoredRule, now: string) {
  const series = openSeries(RRuleTemporal, rule)
  const zone = getZone(rule.timezone ?? 'UTC')
  const date = series.after(zone.startOf(dayAt(zone.wallClock(Date.parse(now)))), true)
  const clock = date === null ? undefined : series.readClock(date)
  const coming =
    clock === undefined
      ? undefined
      : series.findBetween(clock - dayLength, clock + dayLength).find(each => each.date === date)
  return coming ? findNext(rule, Math.max(1, coming.sequence)) : {}
}

function createRule(work: Work, call: Call): StoredRule {
  const { database, user, now, identifiers } = call
  const { step } = work
  const { listId } = identifiers
  for (const permission of neededRights.CREATE_RECURRENCE_RULE.all) requirePermission(work.sight, permission)
  const { entry, element } = getEntryAndField(work, call)
  const given = checkRule(call.payload.rule)
  const type = given.type ?? 'auto'
  if (type === 'task' && !readRules(step, listId).taskData)
    throw new TavrikError('NOT_ELIGIBLE', 'Only tasks repeat when they are done')

  const zone = getZone(given.timezone ?? user?.timezone ?? 'UTC')
  const start = readMoment(
    given.dateTimeStart || entry[`${element.uuid}_date`] || now,
    zone,
    entry[`${element.uuid}_hasTime`] === true,
  ) as number
  const wanted = {
    ...given,
    listId,
    elementId: element.id,
    type,
    timezone: zone.id,
    dateTimeStart: new Date(start).toISOString(),
    exceptionDates: [],
    template: makeTemplate(step, entry),
  }
  checkSeries({ ...wanted, id: 0 }, now)
  const rule = recurrenceRules.add(database, {
    ...wanted,
    created_by: user?.id,
    created_at: now,
    updated_at: now,
  })
  copyHoldsOfWords(database, { holder: 'entries', holderId: entry.id as number }, templateOf(rule), rule.template)

  // By the calendar the entry moves to the first day that the rule has. A task is due when it is due, if it is yet.
  const isDue = type === 'task' && Boolean(entry[`${element.uuid}_date`])
  const date = isDue ? start : openSeries(RRuleTemporal, rule).findDate(0)
  if (date === null) throw new TavrikError('NOT_ELIGIBLE', 'The series has no dates')
  const first = buildOccurrence(step, rule, { sequence: type === 'task' ? 1 : 0, date })
  const dates = pick(first, [`${element.uuid}_date`, `${element.uuid}_endDate`, `${element.uuid}_hasTime`] as const)
  changeValues(step, readRules(step, listId), getEntry(step, listId, entry.uuid), dates, {
    occurrence: { ...first.occurrence, id: entry.id },
  })
  if (type !== 'task') return recurrenceRules.change(database, rule.id, findFirstToCome(rule, now))
  // Whoever is done with it today thinks of the next time.
  bringNextOfDone({ database, step }, rule, entry.uuid)
  return rule
}

export default defineAction(
  'CREATE_RECURRENCE_RULE',
  call => workOnRule(call, call.identifiers.listId, undefined, work => createRule(work, call)),
  {
    onRepeat(call) {
      const { listId } = call.identifiers
      const entry = findEntry(getVisibleList(call, listId), call)
      return { rule: getSeenRule(call, listId, entry?.occurrence?.ruleId ?? 0).shown, entries: [] }
    },
  },
)
