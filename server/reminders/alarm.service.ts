/** Wakes when the next reminder falls due. Those that did while the server stood still follow when it starts. */
import { pick } from 'es-toolkit'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { readAccount } from '../accounts/people'
import type { Change } from '../action'
import { findNames } from '../activities/records'
import { log } from '../log'
import { addNotification } from '../notifications/records'
import { defineService } from '../service'
import { changeReminder, openReminders, type ReminderRow, reminders, type SystemWrite } from './records'

const waiting = 'activated_at IS NULL AND checked_at IS NULL AND deprecated_at IS NULL'
const mostAtOnce = 200
/** Timers stand still while a machine sleeps. */
const longestSleep = 60_000
const pauseAfterFailure = 10_000

function activate(writing: SystemWrite, row: ReminderRow): Change[] {
  const { database, now } = writing
  const user = readAccount(database, row.userId)
  const change = changeReminder(writing, row, { activated_at: now })
  if (!user || user.deprecated_at || !openReminders({ database, caller: { user } }).findShown(row)) return []
  const { title, listEntryShortId } = change.after
  const about = {
    ...findNames(database, row),
    ...pick(row, ['listId', 'elementId']),
    listEntryId: row.entryId,
    listEntryUUID: row.entryUuid,
    listEntryShortId,
  }
  const reminder = { reminderId: row.id, reminderTitle: title, reminderDate: row.date, listEntryDisplayString: title }
  return [
    change,
    addNotification(writing, user, { ...about, ...reminder, notificationType: notificationTypes.REMINDER }),
  ]
}

export const alarm = defineService(runtime => {
  const { database } = runtime
  let timer: NodeJS.Timeout | undefined
  let isEnded = false
  runtime.own(() => {
    isEnded = true
    clearTimeout(timer)
  })

  function sleep(time: number): void {
    clearTimeout(timer)
    if (!isEnded) timer = setTimeout(wake, Math.min(Math.max(time, 0), longestSleep))
  }
  const findNext = () =>
    (database.prepare(`SELECT MIN(alarmDate) AS next FROM reminders WHERE ${waiting}`).get() as { next: string | null })
      .next

  /** Looks for the next one anew. */
  function set(): void {
    const next = isEnded ? null : findNext()
    if (next) sleep(Date.parse(next) - Date.now())
  }

  async function wake(): Promise<void> {
    try {
      if (Date.parse(findNext() ?? '') <= Date.now())
        await runtime.writeAs({})(({ now }) => {
          const due = reminders.findAll(
            database,
            `${waiting} AND alarmDate <= ? ORDER BY alarmDate LIMIT ${mostAtOnce}`,
            now,
          )
          return { result: null, changes: due.flatMap(row => activate({ database, now }, row)) }
        })
      set()
    } catch (error) {
      log('Reminders that are due', error)
      sleep(pauseAfterFailure)
    }
  }

  sleep(0)
  return { set }
})
export default alarm
