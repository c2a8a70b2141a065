/** Wakes when the next reminder falls due. Those that did while the server stood still follow when it starts. */
import { pick } from 'es-toolkit'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { findNames } from '../activities/records'
import { runAside } from '../aside'
import { isFinished } from '../entries/finished'
import { addNotification, removeNotifications } from '../notifications/records'
import type { Database } from '../runtime'
import { defineWorker, Postponed } from '../worker'
import { changeReminder, findEntryOf, openReminders, type ReminderRow, reminders, type SystemWrite } from './records'

const waiting = 'activated_at IS NULL AND checked_at IS NULL AND deprecated_at IS NULL'
const maxAtOnce = 200
/** In milliseconds: for one whose owner has stored what takes too long. */
const pauseOfHeavy = 60_000

/** For what is bound to no date of the task somebody had another reason. */
function isForFinished(database: Database, row: ReminderRow): boolean {
  const entry = row.elementId === null ? undefined : findEntryOf(database, row)
  return entry !== undefined && isFinished(database, entry)
}

function activate(writing: SystemWrite, row: ReminderRow): ResourceChange[] {
  const { database, now } = writing
  if (isForFinished(database, row)) return [changeReminder(writing, row, { checked_at: now })]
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
    // One that was put off is told of anew, not twice.
    ...removeNotifications(database, 'reminderId = ? AND isRead = 0', row.id),
    addNotification(writing, user, { ...about, ...reminder, notificationType: notificationTypes.REMINDER }),
  ]
}

/** Undefined for one that can't be told of now. */
function activateAside(writing: SystemWrite, row: ReminderRow): ResourceChange[] | undefined {
  const { database, now } = writing
  const aside = { about: 'A reminder that is due', whose: `${row.userId} ${row.listId}`, writesTo: database }
  const outcome = runAside(aside, () => activate(writing, row))
  if ('result' in outcome) return outcome.result
  if (outcome.failure === 'tooMuch') return undefined
  // It will fail again: left waiting, it would come first each time.
  reminders.change(database, row.id, { activated_at: now, updated_at: now })
  return []
}

export const alarm = defineWorker({
  about: 'A reminder that is due',
  next: ({ database }, { others }) =>
    reminders
      .findAll(
        database,
        `${waiting} AND alarmDate IS NOT NULL AND id NOT IN (SELECT value FROM json_each(?)) ORDER BY alarmDate LIMIT ${maxAtOnce}`,
        JSON.stringify(others),
      )
      .map(({ id, alarmDate }) => ({ key: id, at: Date.parse(alarmDate ?? '') })),
  async work({ key }, { runtime: { database, writeAs } }) {
    const isTold = await writeAs({})(({ now }) => {
      // Its owner may have put it off just now.
      const [row] = reminders.findAll(database, `id = ? AND ${waiting} AND alarmDate <= ?`, key, now)
      const changes = row ? activateAside({ database, now }, row) : []
      return { result: changes !== undefined, changes }
    })
    if (!isTold) throw new Postponed(pauseOfHeavy)
  },
})
export default alarm
