/** Wakes when the next reminder falls due. Those that did while the server stood still follow when it starts. */
import { pick } from 'es-toolkit'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { findNames } from '../activities/records'
import { runAside } from '../aside'
import { isFinished } from '../entries/finished'
import { log } from '../log'
import { addNotification, removeNotifications } from '../notifications/records'
import type { Database } from '../runtime'
import { defineService } from '../service'
import { changeReminder, findEntryOf, openReminders, type ReminderRow, reminders, type SystemWrite } from './records'

const waiting = 'activated_at IS NULL AND checked_at IS NULL AND deprecated_at IS NULL'
const maxAtOnce = 200
/** Timers stand still while a machine sleeps. */
const maxSleepMs = 60_000
const pauseAfterFailure = 10_000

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

export const alarm = defineService(runtime => {
  const { database } = runtime
  let timer: NodeJS.Timeout | undefined
  let isEnded = false
  let isRinging = false
  /** Those that could not be told of, until when they wait. They hold up nobody else's. */
  const failed = new Map<number, number>()
  runtime.own(() => {
    isEnded = true
    clearTimeout(timer)
  })

  function sleep(time: number): void {
    clearTimeout(timer)
    if (!isEnded) timer = setTimeout(wake, Math.min(Math.max(time, 0), maxSleepMs))
  }
  /** The next ones, whether they are due or not. */
  function findNext(count: number): ReminderRow[] {
    for (const [id, until] of failed) if (until <= Date.now()) failed.delete(id)
    const others = 'id NOT IN (SELECT value FROM json_each(?))'
    return reminders.findAll(
      database,
      `${waiting} AND alarmDate IS NOT NULL AND ${others} ORDER BY alarmDate LIMIT ${count}`,
      JSON.stringify([...failed.keys()]),
    )
  }
  const putOff = (id: number) => failed.set(id, Date.now() + maxSleepMs)
  const isDue = ({ alarmDate }: ReminderRow) => Date.parse(alarmDate ?? '') <= Date.now()

  /** Looks for the next one anew. */
  function set(): void {
    if (isRinging) return
    const [next] = isEnded ? [] : findNext(1)
    if (next?.alarmDate) sleep(Date.parse(next.alarmDate) - Date.now())
    else if (failed.size) sleep(maxSleepMs)
  }

  async function ring({ id }: ReminderRow): Promise<void> {
    try {
      await runtime.writeAs({})(({ now }) => {
        // Its owner may have put it off just now.
        const [row] = reminders.findAll(database, `id = ? AND ${waiting} AND alarmDate <= ?`, id, now)
        const changes = row ? activateAside({ database, now }, row) : []
        if (!changes) putOff(id)
        return { result: null, changes: changes ?? [] }
      })
    } catch (error) {
      log('A reminder that is due', error)
      putOff(id)
    }
  }

  async function wake(): Promise<void> {
    if (isRinging) return
    isRinging = true
    try {
      for (const reminder of findNext(maxAtOnce).filter(isDue)) if (!isEnded) await ring(reminder)
      isRinging = false
      set()
    } catch (error) {
      isRinging = false
      log('Reminders that are due', error)
      sleep(pauseAfterFailure)
    }
  }

  sleep(0)
  return { set }
})
export default alarm
