/*
 * Applies one requested state change to the notifications that the caller's inbox yields for a
 * filter. The answer holds the changed ones as the inbox shows them, or null beyond
 * maxNamedRecords changes.
 */
import { findStateChange } from '#shared/activities/notification-states'
import type { NotificationFilter } from '#shared/activities/notifications'
import { defineAction } from '../../action'
import { openInbox } from '../inbox'
import { changeNotification, maxNamedRecords } from '../records'

export default defineAction('UPDATE_NOTIFICATIONS', ({ database, caller, now, payload: { where, update } }) => {
  const inbox = openInbox({ database, caller })
  const changes = [...inbox.walk(where)].flatMap(notification => {
    const change = findStateChange(notification, update, now)
    // One that is named is answered in any case: the device may hold an older state of it.
    const isNamed = notification.id === (where as NotificationFilter).notificationId
    // Spreading an undefined change adds nothing, so a named notification then only gets a new
    // updated_at.
    return change || isNamed ? changeNotification(database, notification, { ...change, updated_at: now }) : []
  })
  return {
    result: changes.length > maxNamedRecords ? null : changes.flatMap(({ after }) => (after ? inbox.show(after) : [])),
    changes,
  }
})
