import { omitBy } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { recurrence } from '#shared/constants/data-model/recurrence'
import { dayAt, dayLength, getZone, readMoment } from '#shared/dates/zones'
import { isAddedUpByOthers } from '#shared/entries/carried-fields'
import type { EntryStep } from '#shared/entries/data'
import { getEntry, readRules } from '#shared/entries/rules'
import { readClockIn } from '#shared/recurrence/series'
import { isDone } from '#shared/tasks/tasks'
import type { Database } from '../runtime'
import { findRuleElement, makeTemplate, storeOccurrence } from './occurrences'
import { placeInTree } from './place-in-tree'
import { recurrenceUtils, type StoredRule } from './rules'

/**
 * A visit that came onto an invoice is on that one alone: next year's would double its sum. What the series began with, such
 * as a customer, it goes on with.
 */
function withoutLaterLinks(
  step: EntryStep,
  rule: StoredRule,
  template: StoredRule['template'],
): StoredRule['template'] {
  const isLater = ({ uuid }: ListElement) => !rule.template?.[`${uuid}_references`]?.length
  const later = readRules(step, rule.listId).elements.filter(
    element => isAddedUpByOthers(step, element) && isLater(element),
  )
  return omitBy(template, (_, key) => later.some(({ uuid }) => String(key).startsWith(uuid)))
}

/**
 * What the rule's clocks show then. Where a clock change skips the rule's hour, a task is later on that day alone, and the
 * next one comes at the usual time again.
 */
function findStart(rule: StoredRule, due: number): string {
  const zone = getZone(rule.timezone)
  const clock = zone.wallClock(due)
  const usual = readClockIn(zone, rule.dateTimeStart)
  const meant = dayAt(clock) * dayLength + usual - dayAt(usual) * dayLength
  return new Date(zone.momentAt(meant) === due ? meant : clock).toISOString().slice(0, -1)
}

/**
 * Brings the next one of a task that is done. It is due one step of the rule after the last, wherever people have moved that
 * one. To open a task again brings no further one.
 */
export function bringNextOfDone(
  { database, step }: { database: Database; step: EntryStep },
  rule: StoredRule,
  uuid: string,
): void {
  const { taskData } = readRules(step, rule.listId)
  const entry = getEntry(step, rule.listId, uuid)
  const { occurrence } = entry
  if (!occurrence || occurrence.state || !taskData || !isDone(entry, taskData)) return
  step.put({ ...entry, occurrence: { ...occurrence, state: recurrence.states.taskDone } })

  const element = findRuleElement(step, rule)
  const due = element && entry[`${element.uuid}_date`]
  const start = due ? readMoment(due, getZone(rule.timezone)) : null
  if (start === null || (rule.count && occurrence.sequence >= rule.count)) return
  const fromHere = {
    ...rule,
    count: null,
    dateTimeStart: findStart(rule, start),
    template: withoutLaterLinks(step, rule, makeTemplate(step, entry)),
  }
  const date = recurrenceUtils.createRRule(fromHere).after(start)
  if (date === null) return
  const next = storeOccurrence({ database, step }, fromHere, { sequence: occurrence.sequence + 1, date }, entry)
  placeInTree(step, rule, entry, next, { from: start, to: date })
}
