import type { ReminderTemplate } from '#contract/reminders'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { type AnyCall, defineRoutes } from '../routes'
import { changeReminder, checkOffset, openReminders, type ReminderRow, templates } from './records'
import { addTemplate, getOwnTemplate } from './templates'

type Call = AnyCall & { user: User }
type Own = ReturnType<typeof openReminders>

const named = ({ path }: { path: { uuid: string | number } }) => ({ uuid: String(path.uuid) })

const changeAll = (call: Call, find: (own: Own, now: string) => ReminderRow[], time: 'checked_at' | 'deprecated_at') =>
  call.write(({ now }) => {
    const { database } = call
    const own = openReminders(call)
    const changes = find(own, now)
      .filter(own.findShown)
      .map(row => changeReminder({ database, now }, row, { [time]: now }))
    return { result: changes.map(({ after }) => after), changes }
  })

const telling =
  ({ tell, user }: Call, action: 'create' | 'update' | 'delete') =>
  (data: ReminderTemplate) => {
    tell.user(user.id, { messagetype: 'push', modelName: 'remindertemplates', action, data })
    return data
  }

const narrowed = 'listId = coalesce(?, listId) AND elementId IS coalesce(?, elementId)'

export default defineRoutes({
  'POST reminders/:uuid': call => call.act('CREATE_REMINDER', named(call), call.body),
  'PUT reminders/:uuid': call => call.act('UPDATE_REMINDER', named(call), call.body),
  'DELETE reminders/:uuid': call => call.act('DEPRECATE_REMINDER', named(call), {}),
  'GET reminder/:uuid'(call) {
    const { getOwn, findShown } = openReminders(call)
    const reminder = findShown(getOwn(named(call).uuid))
    if (!reminder || reminder.deprecated_at) throw new TavrikError('NOT_FOUND', 'There is no such reminder')
    return reminder
  },
  'GET users/me/reminders'({ query: { overdue, skip = 0, limit = Number.POSITIVE_INFINITY }, ...from }) {
    const { showAll, findRows, findOverdue } = openReminders(from)
    if (!overdue) return showAll(findRows())
    const all = showAll(findOverdue(new Date().toISOString()))
    return { reminders: all.slice(skip, skip + limit), remainingReminderCount: Math.max(all.length - skip - limit, 0) }
  },
  'PUT users/me/reminders': call => changeAll(call, ({ findOverdue }, now) => findOverdue(now), 'checked_at'),
  'DELETE users/me/reminders'(call) {
    const { listId = null, elementId = null } = call.query
    return changeAll(call, ({ findRows }) => findRows(narrowed, listId, elementId), 'deprecated_at')
  },

  'GET users/me/reminders/templates': ({ database, caller, user, query: { listId = null, elementId = null } }) =>
    templates
      .findAll(database, `userId = ? AND ${narrowed} ORDER BY id`, user.id, listId, elementId)
      .filter(openReminders({ database, caller }).findDateField),
  'POST users/me/reminders/templates'(call) {
    const { database, caller, user, body, write } = call
    return write(({ now }) =>
      addTemplate({ database, caller, now }, user, body.reminderTemplate, body.createReminderForExisting),
    ).then(telling(call, 'create'))
  },
  'PUT reminders/templates/:uuid'(call) {
    const { database, user, path, body, write } = call
    const offset = checkOffset((body.reminderTemplate as Partial<ReminderTemplate>).offset)
    return write(() => ({
      result: templates.change(database, getOwnTemplate(database, user, path.uuid).id, { offset }),
    })).then(telling(call, 'update'))
  },
  'DELETE reminders/templates/:uuid'(call) {
    const { database, user, path, write } = call
    return write(() => {
      const result = getOwnTemplate(database, user, path.uuid)
      database.prepare('DELETE FROM reminderTemplates WHERE id = ?').run(result.id)
      return { result }
    }).then(telling(call, 'delete'))
  },
})
