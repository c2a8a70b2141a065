import { TavrikError } from '#shared/errors/errors'
import { defineRoutes } from '../routes'
import { openInbox } from './inbox'

export default defineRoutes({
  'GET users/me/notifications': ({ query, ...from }) => openInbox(from).readPage(query),
  'GET users/me/new-notifications-in-minimal-format': from => openInbox(from).readNew(),
  'GET users/me/notifications/:notificationAllId'({ path, ...from }) {
    const notification = openInbox(from).find(path.notificationAllId)
    if (!notification) throw new TavrikError('NOT_FOUND')
    return notification
  },
  'PUT users/me/notifications': ({ act, body }) => act('UPDATE_NOTIFICATIONS', {}, body),
})
