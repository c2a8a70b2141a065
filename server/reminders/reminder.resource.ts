import { defineResource } from '../resource'
import { openReminders, toReminder } from './records'

export default defineResource('REMINDER', {
  read(from, { uuid }) {
    if (!from.caller.user) return undefined
    const { findOwn, tell } = openReminders(from)
    const row = findOwn(uuid)
    return row && tell(toReminder(from.database, row))
  },
})
