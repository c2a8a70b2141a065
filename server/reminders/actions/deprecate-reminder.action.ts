import { defineAction } from '../../action'
import { changeReminder, openReminders } from '../records'

export default defineAction('DEPRECATE_REMINDER', call => {
  const { getOwn, tell } = openReminders(call)
  const row = getOwn(call.identifiers.uuid)
  const change = changeReminder(call, row, { deprecated_at: row.deprecated_at ?? call.now })
  return { result: tell(change.after), changes: [change] }
})
