/** Turns recurrence rules into entries that nobody stored, for calendars that look ahead. */
import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toISODateString } from '../dates/days'
import { getDaysOfEntry, getEndDate, getStartDate } from '../dates/entry-dates'
import { type DateInput, dayAt, dayLength, getZone, readMoment } from '../dates/zones'
import { lengthOfOccurrences } from './length'
import type { RecurrenceRule, VirtualOccurrence } from './rule'
import { type Occurrence, openSeries, type RRuleLibrary } from './series'

export interface RuleHandle {
  /** The first occurrence after a date, with the flag also on it. Dates without a zone are meant in the rule's. */
  after(date: DateInput, isInclusive?: boolean): number | null
  before(date: DateInput, isInclusive?: boolean): number | null
  between(from: DateInput, to: DateInput, isInclusive?: boolean): number[]
  isException(date: DateInput): boolean
}

interface Range {
  /** Both ends belong to it, and whatever begins before it and reaches into it. */
  from: DateInput
  to: DateInput
  /** The reader's zone, in which days begin and end for entries without a time. */
  timezone?: string | null
}

/** The dates that a template holds under its date field. */
const datesOf = ({ template }: RecurrenceRule, { uuid }: Pick<ListElement, 'uuid'>) => ({
  hasTime: template[`${uuid}_hasTime`] === true,
  date: Date.parse(template[`${uuid}_date`] ?? ''),
  endDate: Date.parse(template[`${uuid}_endDate`] ?? ''),
})

/** One entry for each occurrence. An end lies as far behind it as in the template; days are counted in the calendar. */
export function buildEntriesForOccurrences({
  rule,
  occurrences,
  ruleElement,
}: {
  rule: RecurrenceRule
  occurrences: readonly Occurrence[]
  ruleElement: Pick<ListElement, 'uuid'>
}): VirtualOccurrence[] {
  const { uuid } = ruleElement
  const { hasTime, date, endDate } = datesOf(rule, ruleElement)
  const timezone = rule.timezone ?? 'UTC'
  const zone = getZone(timezone)
  const span = hasTime ? endDate - date : Math.trunc((endDate - date) / dayLength) * dayLength
  const endOf = (moment: number) => (hasTime ? moment + span : zone.momentAt(zone.wallClock(moment) + span))
  const write = (moment: number) => (Number.isNaN(moment) ? null : toISODateString({ date: moment, hasTime, timezone }))
  return occurrences.map(({ sequence, date }) => {
    const values: EntryValues = {}
    values[`${uuid}_hasTime`] = hasTime
    values[`${uuid}_date`] = write(date)
    values[`${uuid}_endDate`] = Number.isNaN(span) ? null : write(endOf(date))
    return {
      ...rule.template,
      listId: rule.listId,
      ...values,
      occurrence: { ruleId: rule.id, sequence, date: new Date(date).toISOString() },
    }
  })
}

/** The library is handed in, so that only those load it who need it. */
export function createRecurrenceRuleUtils({ RRuleTemporal }: { RRuleTemporal?: RRuleLibrary }) {
  if (!RRuleTemporal) throw new Error('Missing rrule library.')
  const open = (rule: RecurrenceRule) => openSeries(RRuleTemporal, rule)

  return {
    createRRule(rule: RecurrenceRule): RuleHandle {
      const { after, before, findBetween, readClock, isException } = open(rule)
      return {
        after,
        before,
        isException,
        between(from, to, isInclusive = false) {
          const inside = isInclusive ? 0 : 1
          return findBetween(readClock(from) + inside, readClock(to) - inside).map(({ date }) => date)
        },
      }
    },

    /** Without a date the series has ended before, or left this one out. */
    getOccurrenceAtSequence({ rule, sequence }: { rule: RecurrenceRule; sequence: number }): {
      date: number | null
      isException?: true
    } {
      const { findDate, isException } = open(rule)
      const date = findDate(sequence)
      return date !== null && isException(date) ? { date: null, isException: true } : { date }
    },

    buildEntriesForOccurrences,

    buildEntriesForOccurrencesInRange({
      rules,
      range,
      elementsByListId,
    }: {
      rules: readonly RecurrenceRule[]
      range: Range
      elementsByListId: Readonly<Record<number, readonly ListElement[]>>
    }): VirtualOccurrence[] {
      const reader = getZone(range.timezone)
      const dayOf = (date: DateInput) => dayAt(reader.wallClock(readMoment(date, reader) ?? new Date(date).getTime()))
      return rules.flatMap(rule => {
        const ruleElement = elementsByListId[rule.listId]?.find(({ id }) => id === rule.elementId)
        if (!ruleElement) return []
        const { findBetween, readClock, isException } = open(rule)
        const { hasTime } = datesOf(rule, ruleElement)
        const length = lengthOfOccurrences(rule, ruleElement)
        const from = hasTime ? readClock(range.from) : dayOf(range.from) * dayLength
        const to = hasTime ? readClock(range.to) : (dayOf(range.to) + 1) * dayLength - 1
        const occurrences = findBetween(from - length, to).filter(({ date }) => !isException(date))
        const begin = readMoment(range.from, reader) ?? new Date(range.from).getTime()
        const reachesIn = (listEntry: VirtualOccurrence) => {
          const question = { listEntry, listElement: ruleElement, timezone: reader.id }
          if (!hasTime) return (getDaysOfEntry(question)?.lastDay ?? Number.NEGATIVE_INFINITY) >= dayOf(range.from)
          return Number(getStartDate(question)) >= begin || Number(getEndDate(question)) > begin
        }
        return buildEntriesForOccurrences({ rule, occurrences, ruleElement }).filter(reachesIn)
      })
    },
  }
}
export type RecurrenceRuleUtils = ReturnType<typeof createRecurrenceRuleUtils>
