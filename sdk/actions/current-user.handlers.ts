/*
 * Renames the current user: the trimmed name shows at once with the action's time, the payload
 * goes to the server as given, and the undo carries the name held before.
 */
import { defineHandlers } from '../interfaces'

export default defineHandlers(() => ({
  UPDATE_CURRENT_USER: {
    optimistic(step, { payload: { fullname }, timestamp }) {
      const user = step.get('CURRENT_USER', {})
      if (user && fullname) step.set('CURRENT_USER', {}, { ...user, fullname: fullname.trim(), updated_at: timestamp })
    },
    save: ({ ask, payload }) => ask('PUT users/me', payload),
    getUndoAction(data) {
      const user = data.get('CURRENT_USER', {})
      return user ? { action: 'UPDATE_CURRENT_USER', identifiers: {}, payload: { fullname: user.fullname } } : null
    },
  },
}))
