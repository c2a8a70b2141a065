import { TavrikError } from '#shared/errors/errors'
import { defineRoutes } from '../routes'
import { openInbox } from './inbox'

export default defineRoutes({
  'GET users/me/notifications': ({ database, user, query }) => openInbox(database, user).readPage(query),
  'GET users/me/new-notifications-in-minimal-format': ({ database, user }) => openInbox(database, user).readNew(),
  'GET users/me/notifications/:notificationAllId'({ database, user, path }) {
    const notification = openInbox(database, user).find(path.notificationAllId)
    if (!notification) throw new TavrikError('NOT_FOUND')
    return notification
  },
  'PUT users/me/notifications': ({ act, body }) => act('UPDATE_NOTIFICATIONS', {}, body),
})
