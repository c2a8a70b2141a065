/**
 * Entries that repeat. A rule belongs to one date field of a list; a stored entry that stands for one of its
 * occurrences says so in `occurrence`. Rules of the type "auto" count from 0 and go by the calendar; those of tasks
 * count from 1, and the next one comes when the last is done.
 */
import { actions, carries, integer, loaders, requests, resources, type } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { anyJson } from '#contract/values'
import type { RecurrenceRule, VirtualOccurrence } from '#shared/recurrence/rule'

/** What a person chooses. Without a start it is the entry's date, else now. */
export type NewRecurrenceRule = Pick<
  RecurrenceRule,
  'frequency' | 'interval' | 'timezone' | 'until' | 'count' | 'byDay' | 'byMonthDay'
> & {
  type?: RecurrenceRule['type']
  dateTimeStart?: string | Date | null
}

/** A rule, and the entries of its list that changed with it. */
export interface ChangedRule {
  rule: RecurrenceRule
  entries: ListEntry[]
}

const ofList = { listId: integer } as const
const rule = { listId: integer, id: integer } as const
export const recurrenceResources = resources({ RECURRENCE_RULES: ofList, RECURRENCE_RULE: rule })

const atSequence = {
  sequence: { type: 'number', customCheck: (sequence: number) => Number.isInteger(sequence) && sequence >= 0 },
} as const
const changesRule = { isOpenToGuests: true, resource: 'RECURRENCE_RULE', result: type<ChangedRule>() } as const

export const recurrenceActions = actions({
  /**
   * The entry is the first of the series, and what it holds now repeats. `rule` is a `NewRecurrenceRule`. An entry that
   * was made without a connection has no id yet: then `entryId` is its uuid.
   */
  CREATE_RECURRENCE_RULE: {
    isOpenToGuests: true,
    resource: 'RECURRENCE_RULES',
    payload: { elementId: integer, entryId: { type: ['number', 'string'], max: 100 }, rule: anyJson },
    result: type<ChangedRule>(),
  },
  /** That date leaves the series. */
  CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE: { ...changesRule, payload: atSequence },
  /** That occurrence becomes an entry, unless it is one already. */
  CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE: { ...changesRule, payload: atSequence },
  /** Archives the entry that stands for it. */
  DEPRECATE_RECURRENCE_RULE_OCCURRENCE: { ...changesRule, payload: { occurrenceId: integer } },
  DEPRECATE_RECURRENCE_RULE: { ...changesRule, payload: { deprecateEntries: { type: 'boolean', default: false } } },
})

export const recurrenceRequests = requests({
  'GET lists/:listId/recurrence/rules': { isOpenToGuests: true, answer: type<RecurrenceRule[]>() },
  'GET lists/:listId/recurrence/rules/:ruleId': { isOpenToGuests: true, answer: type<RecurrenceRule>() },
  'POST lists/:listId/recurrence/rules': { isOpenToGuests: true, ...carries(recurrenceActions.CREATE_RECURRENCE_RULE) },
  'POST lists/:listId/recurrence/rules/:ruleId/exceptions': {
    isOpenToGuests: true,
    body: atSequence,
    answer: type<ChangedRule>(),
  },
  'POST lists/:listId/recurrence/rules/:ruleId/occurrences': {
    isOpenToGuests: true,
    body: atSequence,
    answer: type<ChangedRule>(),
  },
  'DELETE lists/:listId/recurrence/rules/:ruleId/occurrences/:occurrenceId': {
    isOpenToGuests: true,
    answer: type<ChangedRule>(),
  },
  'DELETE lists/:listId/recurrence/rules/:ruleId': {
    isOpenToGuests: true,
    ...carries(recurrenceActions.DEPRECATE_RECURRENCE_RULE),
  },
})

export const recurrenceLoaders = loaders({
  RECURRENCE_RULES: { load: { result: type<RecurrenceRule[]>() } },
  RECURRENCE_RULE: {
    load: { result: type<RecurrenceRule>() },
    getVirtualOccurrenceAtSequence: { params: atSequence, result: type<VirtualOccurrence | null>() },
  },
})

declare module '#contract/define' {
  interface Resources {
    /** By id. */
    RECURRENCE_RULES: Readonly<Record<number, RecurrenceRule>>
    RECURRENCE_RULE: RecurrenceRule
  }
  interface ResourceIdentifiers extends RecurrenceResources {}
  interface Actions extends RecurrenceActions {}
  interface Requests extends RecurrenceRequests {}
  interface LoaderAreas {
    recurrence: typeof recurrenceLoaders
  }
}
type RecurrenceResources = typeof recurrenceResources
type RecurrenceActions = typeof recurrenceActions
type RecurrenceRequests = typeof recurrenceRequests
