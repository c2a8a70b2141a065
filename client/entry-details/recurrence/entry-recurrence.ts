/** `ListEntryRecurrenceLogic`: by which rule the shown entry repeats, and what can be done about it. */

import { latest, readValue } from '#client/controls'
import {
  getLanguage,
  getLocale,
  joinNames,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  text,
  writeWithName,
} from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { type RecurrenceWeekday, recurrence } from '#shared/constants/data-model/recurrence'
import { haveSameClock, nameZone } from '#shared/dates/zone-name'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { stringifyRecurrenceRule, writeWeekday } from '#shared/recurrence/rule-text'
import type { RecurrenceInput } from './recurrence.dialog'

interface Inputs {
  list$: Observable<List>
  elements$: Observable<readonly ListElement[]>
  entry$: Observable<ListEntry>
}
export type ListEntryRecurrenceLogic = ReturnType<typeof ListEntryRecurrenceLogic>

/** Of the words for the first and the last: some languages have others for some days. */
const genders: Readonly<Record<string, Partial<Record<RecurrenceWeekday, 'She' | 'It'>>>> = {
  it: { SU: 'She' },
  pt: { MO: 'She', TU: 'She', WE: 'She', TH: 'She', FR: 'She' },
  ru: { WE: 'She', FR: 'She', SA: 'She', SU: 'It' },
}
/** "First Saturday": "every month" alone doesn't say it. */
function writeDaysOfMonth({ frequency, byDay, byMonthDay }: Partial<RecurrenceRule>): string | undefined {
  if (frequency !== 'monthly') return undefined
  const [{ nth, weekday } = {}] = byDay ?? []
  if (nth && weekday) {
    const which = (nth < 0 ? 'last' : 'first') + (genders[getLanguage()]?.[weekday] ?? '')
    const place = Object.values(recurrence.weekdays).indexOf(weekday)
    return text('RECURRENCE.ON_WEEKDAY', { which, weekday: writeWeekday(place, getLocale()) })
  }
  const days = byMonthDay && byMonthDay.length > 1 ? joinNames(byMonthDay.map(String)) : ''
  return days && writeWithName(text('RECURRENCE.REPEAT_ENTRY.DAY_OF_MONTH'), days)
}

export const writeRule = (rule: Partial<RecurrenceRule> | null): string =>
  rule
    ? [stringifyRecurrenceRule(rule, (key, values) => text(key, values), getLocale()), writeDaysOfMonth(rule)]
        .filter(Boolean)
        .join(' · ')
    : ''

/** A series keeps its time by the clock of whoever made it. Elsewhere it can shift by an hour in spring. */
function writeClock({ template, elementId, timezone }: RecurrenceRule, elements: readonly ListElement[], own?: string) {
  const field = elements.find(({ id }) => id === elementId)
  const hasTime = field && template[`${field.uuid}_hasTime`] === true
  return hasTime && timezone && !haveSameClock(timezone, own, Date.now()) ? ` · ${nameZone(timezone, getLocale())}` : ''
}

/**
 * Below the dates of a calendar nothing comes again: whoever plans steps there would miss them the next time. The next one
 * of a task brings its subtasks.
 */
export function explainSubentries(
  elements: readonly ListElement[],
  entry: ListEntry,
  type: RecurrenceRule['type'],
): string | undefined {
  if (type === 'task') return undefined
  const field = elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)
  const isInUse = field && readValue(entry, field, 'references')?.length
  return isInUse ? text('RECURRENCE.SUBENTRIES_STAY', { field: field.name }) : undefined
}

export function ListEntryRecurrenceLogic(scope: Scope, { list$, elements$, entry$ }: Inputs) {
  const service = scope.service('RecurrenceService')
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const user = scope.service('AuthenticationService')
  const rule$ = ObservableValue<RecurrenceRule | null>(null)
  const ruleIsLoading$ = ObservableValue(false)
  const errorMessage$ = ObservableValue<string | null>(null)

  const load = latest(service.getRecurrenceRule)
  const ruleId$ = scope.DistinctObservableValue(() => entry$.getValue().occurrence?.ruleId)
  async function update(ruleId: number | undefined): Promise<void> {
    rule$.setValue(null)
    errorMessage$.setValue(null)
    ruleIsLoading$.setValue(Number.isInteger(ruleId))
    if (ruleId === undefined || !Number.isInteger(ruleId)) return
    try {
      const rule = await load({ listId: peek(list$).id, ruleId })
      // The entry may have another rule by now.
      if (rule && peek(ruleId$) === ruleId) rule$.setValue(rule)
    } catch {
      const isOnline = store.isOnline()
      errorMessage$.setValue(
        text(isOnline ? 'RECURRENCE.REPEATER_COULD_NOT_BE_LOADED' : 'RECURRENCE.REPEATERS_ARE_NOT_AVAILABLE_OFFLINE'),
      )
    }
    if (peek(ruleId$) === ruleId) ruleIsLoading$.setValue(false)
  }
  scope.own(ruleId$.stream(ruleId => void update(ruleId)))

  return {
    rule$: rule$.readOnly(),
    ruleIsLoading$: ruleIsLoading$.readOnly(),
    ruleAsText$: scope.ComputedObservableValue(() => {
      const rule = rule$.getValue()
      return rule ? writeRule(rule) + writeClock(rule, elements$.getValue(), user.getTimezone()) : ''
    }),
    errorMessage$: errorMessage$.readOnly(),
    reload: () => update(peek(ruleId$)),
    getCreateRuleDialog: ({ dateElement }: { dateElement?: ListElement } = {}) =>
      dialogs.createDialog(
        'CreateRecurrenceRuleDialog',
        { list: peek(list$), elements: peek(elements$), entry: peek(entry$), dateElement },
        { mode: 'dropdown' },
      ),
    getRecurrenceDialog({ onEntriesArchived }: Pick<RecurrenceInput, 'onEntriesArchived'>) {
      const rule = peek(rule$)
      if (!rule) return null
      return dialogs.createDialog(
        'RecurrenceDialog',
        { list: peek(list$), rule, entry: peek(entry$), onEntriesArchived },
        { mode: 'dropdown' },
      )
    },
    async deleteOccurrence({ occurrence }: { occurrence: ListEntry['occurrence'] }): Promise<unknown> {
      const rule = peek(rule$)
      if (!rule) throw new Error('There is no rule')
      if (!occurrence?.id) return undefined
      if (occurrence.ruleId !== rule.id) return console.warn('The passed occurrence does not match the rule!')
      const accessor = store.recurrenceRule({ listId: rule.listId, id: rule.id })
      return store.dispatch(accessor.deprecateOccurrence({ occurrenceId: occurrence.id }))
    },
    isOccurrenceDone: (occurrence: ListEntry['occurrence']): boolean => occurrence?.state === 'taskDone',
  }
}
