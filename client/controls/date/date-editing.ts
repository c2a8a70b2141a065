import type { Scope } from '#client/core'
import type { Reminder } from '#contract/reminders'
import { type CellProps, valuesFor } from '../field-view'
import { findServerId } from '../server-id'
import { type DateEditResult, dateValueOf, findDateChanges, toDialogDates } from './date-result'

/** Changes a date by its dialog, together with the user's own reminder on it. */
export function makeDateEditing(scope: Scope) {
  const dialogs = scope.service('TavrikUiDialogService')
  const store = scope.service('TavrikStore')
  const reminders = scope.service('ReminderService')

  function findReminder({ entry, element }: CellProps): Reminder | undefined {
    if (entry.id === undefined || element.id === undefined) return undefined
    return reminders.findReminder(entry.id, element.id)
  }

  return {
    findReminder,
    /** `onTab`: over a cell, answers whether Tab leads on to the next one. */
    createDialog(cell: CellProps, onTab?: () => boolean) {
      const { entry, element, context } = cell
      const dates = toDialogDates(dateValueOf(entry, element), context.timezone)
      const usual = element.businessData?.hasTime
      const hasTime = !dates.date && typeof usual === 'boolean' ? usual : dates.hasTime
      const input = { title: element.name, ...dates, hasTime, reminder: findReminder(cell) ?? null, onTab }
      return dialogs.createDialog('DateEditDialog', input, { mode: 'dropdown' })
    },
    /**
     * The reminder follows the date: before it is stored there is nothing to remind of. `began`: the entry when the dialog
     * opened. A colleague may have chosen another date since then: it stays when this one was left alone, and else whoever
     * replaces it is told.
     */
    async save(cell: CellProps, result: DateEditResult, began = cell.entry): Promise<void> {
      const { entry, element, context } = cell
      const changes = findDateChanges(began, element, result)
      const seen = valuesFor(element, dateValueOf(began, element))
      const hasChanges = Object.keys(changes).length > 0
      if (hasChanges && (await context.save(entry, { ...valuesFor(element, changes), seen })) === false) return
      const isUnchanged = (result.reminder?.offset ?? null) === (findReminder(cell)?.offset ?? null)
      if (!result.date || element.id === undefined || isUnchanged) return
      const entryId = await findServerId(scope, entry)
      if (entryId === undefined) return
      const action = reminders.buildActionForReminderUpdate({
        oldReminder: findReminder(cell),
        updatedReminder: result.reminder,
        listId: entry.listId,
        elementId: element.id,
        entryId,
      })
      if (action) await store.dispatch(action)
    },
  }
}
