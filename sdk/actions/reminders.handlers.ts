/** Reminders wait for the server, which alone knows when they fall due. */
import type { Reminder } from '#contract/reminders'
import { emitReminderEvent, type ReminderEvent } from '../activities/reminders'
import { type DataStep, defineHandlers } from '../interfaces'

export default defineHandlers(collaborators => {
  // What the three handlers share. `merge` leaves the step alone: the reminder that the server
  // answers with goes out as an event.
  const told = (action: ReminderEvent) => ({
    merge: (_: DataStep, reminder: Reminder) => emitReminderEvent(collaborators, action, reminder),
    // Creating and updating share one message: 'update' gives
    // STORE.ERROR_MESSAGES.SAVE_REMINDER_FAILED.
    getErrorMessage: () => ({
      translateId: `STORE.ERROR_MESSAGES.${action === 'delete' ? 'DEPRECATE' : 'SAVE'}_REMINDER_FAILED`,
    }),
  })
  return {
    CREATE_REMINDER: {
      ...told('create'),
      save: ({ askQuietly, identifiers, payload }) => askQuietly('POST reminders/:uuid', payload, identifiers),
    },
    UPDATE_REMINDER: {
      ...told('update'),
      save: ({ askQuietly, identifiers, payload }) => askQuietly('PUT reminders/:uuid', payload, identifiers),
    },
    DEPRECATE_REMINDER: {
      ...told('delete'),
      // A deletion has no payload, so the identifiers for the path are the sole argument after the
      // route.
      save: ({ askQuietly, identifiers }) => askQuietly('DELETE reminders/:uuid', identifiers),
    },
  }
})
