/** `RecurrenceService`: the rules by which entries repeat, and when they do next. */
import { getLocale, type Needs } from '#client/core'
import type { AllId } from '#contract/define'
import type { NewRecurrenceRule } from '#contract/recurrence'
import { type RecurrenceFrequency, type RecurrenceWeekday, recurrence } from '#shared/constants/data-model/recurrence'
import { findDurationUnit } from '#shared/dates/durations'
import { getUniversalDateTime } from '#shared/dates/zones'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { isProvisionalRule, makeProvisionalRuleId, type RecurrenceRule } from '#shared/recurrence/rule'
import { writeWeekday } from '#shared/recurrence/rule-text'
import { validateParameters } from '#shared/utils/validate'

export type RecurrenceService = ReturnType<typeof makeRecurrenceService>
declare module '#client/core' {
  interface Services {
    RecurrenceService: RecurrenceService
  }
}

export interface Weekday {
  unit: RecurrenceWeekday
  /** From 1 for Monday. */
  iso: number
  short: string
  long: string
}

const units = Object.values(recurrence.weekdays)
const number = { type: 'number' } as const

const isValidInterval = (interval: unknown): boolean => Number(interval) >= 1
const isValidFrequency = (frequency: unknown): frequency is RecurrenceFrequency =>
  typeof frequency === 'string' && Object.hasOwn(recurrence.frequencies, frequency)
const isValidDateTimeStart = (date: unknown): boolean => {
  if (!date) return true
  return getUniversalDateTime()(date as string | Date) !== null
}
export const isValidRule = (rule: Partial<NewRecurrenceRule>): boolean =>
  'dateTimeStart' in rule &&
  isValidDateTimeStart(rule.dateTimeStart) &&
  isValidFrequency(rule.frequency) &&
  isValidInterval(rule.interval)

const newRule = {
  listId: number,
  elementId: number,
  entryId: { type: ['number', 'string'] },
  rule: { type: 'object', customCheck: isValidRule },
} as const

export function makeRecurrenceService({
  TavrikStore,
  AuthenticationService,
}: Needs<'TavrikStore' | 'AuthenticationService'>) {
  const { dispatch, recurrenceRule, recurrenceRules } = TavrikStore
  return {
    isValidRule,
    isValidInterval,
    isValidFrequency,
    isValidDateTimeStart,
    getFrequencyForUnit(name: string): RecurrenceFrequency | undefined {
      const unit = findDurationUnit(name)
      return Object.values(recurrence.frequencies).find(each => each.unit === unit)?.frequency
    },
    getISOWeekday: (unit: string): number | undefined => units.indexOf(unit as RecurrenceWeekday) + 1 || undefined,
    /** From the day on with which the user's weeks begin. */
    getWeekdays(language = getLocale()): Weekday[] {
      const { isoWeekday: first } = getStartOfTheWeek(AuthenticationService.getUserSettings().startOfTheWeek)
      return units
        .map((unit, index) => ({
          unit,
          iso: index + 1,
          short: writeWeekday(index, language, 'short'),
          long: writeWeekday(index, language),
        }))
        .toSorted((one, other) => ((one.iso - first + 7) % 7) - ((other.iso - first + 7) % 7))
    },

    getRecurrenceRule: async ({ listId, ruleId }: { listId: number; ruleId: number }): Promise<RecurrenceRule> => {
      validateParameters({ listId, ruleId }, { listId: number, ruleId: number })
      return recurrenceRule({ listId, id: ruleId }).load()
    },
    createRecurrenceRule: async (given: {
      listId: number
      elementId: number
      entryId: AllId
      rule: NewRecurrenceRule
    }) => {
      validateParameters(given, newRule)
      const { listId, ...payload } = given
      // The server knows the dates, so it is asked where that is possible.
      return dispatch(
        recurrenceRules({ listId }).create(payload),
        TavrikStore.isOnline() ? { waitForServerResponse: true } : {},
      )
    },
    deleteRecurrenceRule: async (given: { listId: number; ruleId: number; deprecateEntries?: boolean }) => {
      const { listId, ruleId, deprecateEntries = false } = given
      validateParameters({ listId, ruleId }, { listId: number, ruleId: number })
      const queued = isProvisionalRule({ id: ruleId })
        ? TavrikStore.getQueue().find(
            ({ action, uuid }) => action === 'CREATE_RECURRENCE_RULE' && makeProvisionalRuleId(uuid) === ruleId,
          )
        : undefined
      if (queued) return TavrikStore.dropAction(queued)
      return dispatch(recurrenceRule({ listId, id: ruleId }).deprecate({ deprecateEntries }))
    },

    /** Null when the series has ended. Dates that were taken out of it are passed over. */
    async getNextOccurrenceMoment(
      rule: RecurrenceRule | null | undefined,
      from: number,
      isInclusive = false,
    ): Promise<number | null> {
      if (!rule) return null
      const [{ RRuleTemporal }, { createRecurrenceRuleUtils }] = await Promise.all([
        import('rrule-temporal'),
        import('#shared/recurrence/occurrences'),
      ])
      const series = createRecurrenceRuleUtils({ RRuleTemporal }).createRRule(rule)
      let next = series.after(new Date(from), isInclusive)
      while (next !== null && series.isException(new Date(next))) next = series.after(new Date(next))
      return next
    },
  }
}
