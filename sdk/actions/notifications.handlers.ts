import { pick } from 'es-toolkit'
import type { Notification, NotificationUpdate } from '#contract/notifications'
import { findStateChange, updateKeys, updateTo } from '#shared/activities/notification-states'
import { doesNotificationMatchFilter, type NotificationFilter } from '#shared/activities/notifications'
import { notificationsOf, putNotifications, takeNotifications } from '../activities/notifications'
import { type AppliedAction, type DataStep, defineHandlers } from '../interfaces'

/** Those that are not held stay as they are until the server answers. */
function updateHeld(
  step: DataStep,
  { payload: { where, update }, timestamp }: AppliedAction<'UPDATE_NOTIFICATIONS'>,
): void {
  const changed = notificationsOf(step).flatMap((held): Notification | [] => {
    const change = doesNotificationMatchFilter(held, where) && findStateChange(held, update, timestamp)
    return change ? { ...held, ...change } : []
  })
  putNotifications(step, changed)
}

export default defineHandlers(({ command }) => ({
  UPDATE_NOTIFICATIONS: {
    optimistic: updateHeld,
    optimisticServerResponse: () => null,
    async save({ ask, payload }) {
      const changed = await ask('PUT users/me/notifications', payload)
      if (!changed) await command('syncMinimalNewNotifications', undefined)
      return changed ?? null
    },
    merge(step, changed, action) {
      if (changed) takeNotifications(step, changed)
      // What is held, but gone from the server, is not in its answer, and would come back as it was.
      const isBounded = (action.payload.where as NotificationFilter).lastNotificationId !== undefined
      if (!changed || isBounded) updateHeld(step, action)
    },
    /**
     * Back to how it was, not to the opposite: one that was read long ago does not become new when it leaves the
     * archive again.
     */
    getUndoAction(data, { identifiers, payload }) {
      const { notificationId } = payload.where as NotificationFilter
      const update = payload.update as NotificationUpdate
      const held = typeof notificationId === 'number' ? data.get('NOTIFICATION', { id: notificationId }) : undefined
      if (!held) return null
      const before = updateTo(held)
      const where = { notificationId, isDeprecated: update.isDeprecated ?? before.isDeprecated }
      const keys = updateKeys.filter(key => typeof update[key] === 'boolean')
      return { action: 'UPDATE_NOTIFICATIONS', identifiers, payload: { where, update: pick(before, keys) } }
    },
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.UPDATE_NOTIFICATIONS_FAILED' }),
  },
}))
