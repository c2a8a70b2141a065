import { isEqual } from 'es-toolkit'
import { ObservableValue, text } from '#client/core'
import type { Automation, AutomationAction, AutomationTrigger } from '#contract/automations'
import { isValidAction, isValidTrigger } from '#shared/automations/steps'

/** An automation while it is edited. The record that it began with stays as it is. */
export function makeWorkingCopy(given: Partial<Automation>) {
  const name$ = ObservableValue(given.name ?? '')
  const description$ = ObservableValue(given.description ?? '')
  const active$ = ObservableValue(given.active !== false)
  const trigger$ = ObservableValue<AutomationTrigger | undefined>(given.trigger)
  const actions$ = ObservableValue<readonly AutomationAction[]>(given.actions ?? [])
  const readFields = () => ({
    name: name$.getValue(),
    description: description$.getValue(),
    active: active$.getValue(),
    trigger: trigger$.getValue(),
    actions: actions$.getValue(),
  })
  const before = readFields()

  return {
    name$,
    description$,
    active$,
    trigger$,
    actions$,
    readFields,
    readChanges(): Partial<Automation> {
      const changes = Object.entries(readFields()).filter(([key, value]) => !isEqual(value, before[key as never]))
      return Object.fromEntries(changes)
    },
    /** What it lacks, in the order of the page. */
    findFault(): string | undefined {
      const { name, trigger, actions } = readFields()
      if (!isValidTrigger(trigger)) return text('AUTOMATIONS.TRIGGER_MISSING')
      if (!actions.length) return text('AUTOMATIONS.ACTION_MISSING')
      if (!actions.every(action => isValidAction(action, { trigger, actions }))) return text('AUTOMATIONS.INCOMPLETE')
      return name.trim() ? undefined : text('AUTOMATIONS.NAME_MISSING')
    },
  }
}
