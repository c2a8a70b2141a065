/** `ListEntryRemindersLogic`: the user's reminders on an entry that have a time of their own. */
import { followNow } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { Reminder } from '#contract/reminders'

const second = 1000

export function ListEntryRemindersLogic(
  scope: Scope,
  { listEntry$, list$ }: { listEntry$: Observable<ListEntry>; list$: Observable<List> },
) {
  const service = scope.service('ReminderService')
  const store = scope.service('TavrikStore')
  const reminderUuidsWithPendingUpdate$ = ObservableValue<readonly string[]>([])
  const reminderUuidsWithPendingDeletion$ = ObservableValue<readonly string[]>([])

  const absoluteReminders$ = scope.ComputedObservableValue((): readonly Reminder[] => {
    const { id } = listEntry$.getValue()
    if (id === undefined) return []
    return service
      .getReminders({ entryIds: [id], listId: list$.getValue().id })
      .filter(({ elementId }) => elementId === null)
      .toSorted((one, other) => Date.parse(one.alarmDate ?? '') - Date.parse(other.alarmDate ?? ''))
  })

  /** One at a time for each reminder: a second press changes nothing. */
  async function once(
    pending$: ObservableValue<readonly string[]>,
    uuid: string,
    act: () => Promise<unknown>,
  ): Promise<void> {
    if (peek(pending$).includes(uuid)) return
    pending$.setValue([...peek(pending$), uuid])
    try {
      await act()
    } finally {
      pending$.setValue(peek(pending$).filter(other => other !== uuid))
    }
  }
  const where = () => ({ listEntry: peek(listEntry$), listId: peek(list$).id })

  return {
    now$: followNow(scope, second),
    absoluteReminders$,
    reminderUuidsWithPendingUpdate$: reminderUuidsWithPendingUpdate$.readOnly(),
    reminderUuidsWithPendingDeletion$: reminderUuidsWithPendingDeletion$.readOnly(),
    CreateAbsoluteReminderDialog: (given: { initialDateForAbsoluteReminder?: Temporal.ZonedDateTime | null } = {}) =>
      service.ReminderModal({ mode: 'add', ...where(), ...given }),
    EditAbsoluteReminderDialog: (reminder: Reminder) => service.ReminderModal({ mode: 'change', reminder, ...where() }),
    toggleReminderChecked: (reminder: Reminder) =>
      once(reminderUuidsWithPendingUpdate$, reminder.uuid, () =>
        reminder.checked_at ? service.markReminderAsNotDone(reminder) : service.markReminderAsDone(reminder),
      ),
    deleteReminder: ({ uuid }: Reminder) =>
      once(reminderUuidsWithPendingDeletion$, uuid, () => store.dispatch(store.reminder({ uuid }).deprecate())),
  }
}
export type ListEntryRemindersLogic = ReturnType<typeof ListEntryRemindersLogic>

/** Nine o'clock on the day that a task is due, unless that has passed. */
export function findFirstReminderDate(dueDate: Temporal.ZonedDateTime | null, now: Temporal.ZonedDateTime) {
  const first = dueDate?.startOfDay().with({ hour: 9 })
  return first && Temporal.ZonedDateTime.compare(first, now) > 0 ? first : null
}
