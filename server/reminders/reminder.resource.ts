import { defineResource } from '../resource'
import { openReminders, toReminder } from './records'

export default defineResource('REMINDER', {
  read(from, { uuid }) {
    const row = from.caller.user && openReminders(from).findOwn(uuid)
    return row && toReminder(from.database, row)
  },
})
