import type { ListElement } from '#contract/lists'
import { getEndDate, getStartDate } from '../dates/entry-dates'
import { dayLength } from '../dates/zones'
import type { RecurrenceRule } from './rule'

/** In milliseconds, and a day more where clocks may change meanwhile: an occurrence of a month ago may still go on. */
export function lengthOfOccurrences(rule: RecurrenceRule, listElement: Pick<ListElement, 'uuid'>): number {
  const question = { listEntry: rule.template, listElement, timezone: rule.timezone ?? 'UTC' }
  const [start, end] = [getStartDate(question), getEndDate(question)]
  return start !== null && end !== null && end > start ? end - start + dayLength : 0
}
