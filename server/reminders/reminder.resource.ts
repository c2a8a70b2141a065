import { defineResource } from '../resource'
import { openReminders, toReminder } from './records'

export default defineResource('REMINDER', {
  read({ database, caller: { user } }, { uuid }) {
    const row = user && openReminders(database, user).findOwn(uuid)
    return row && toReminder(database, row)
  },
})
