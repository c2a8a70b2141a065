/** What a phone shows of a notification, and what its app gets along to open it and to know the news already. */
import { omitBy } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { shorten } from '#shared/text/shorten'
import { openTeller, plainOf } from '../notifications/letter'
import type { PushMessage } from './push-service'

/** The push service takes 4,096 for all that a message holds. */
const maxBytes = 3800
const maxTitleLength = 150
const maxBodyLength = 300
/** The app loads them where it shows them. */
const large: readonly string[] = ['appTypes', 'activityChangedData', 'activityOriginData', 'elementData']

const bytesOf = (value: unknown) => Buffer.byteLength(JSON.stringify(value))

export function writePush(
  user: User,
  notification: Notification,
  activity: Activity | undefined,
  badge: number,
): PushMessage {
  const { tell, quote } = openTeller(user)
  const title = shorten(plainOf(tell(notification)).replace(/\s+/g, ' '), maxTitleLength)
  const body = shorten(quote(notification), maxBodyLength)
  const told = omitBy(
    notification,
    (value, key) => value === null || value === undefined || large.includes(String(key)),
  )
  const shortened = {
    ...told,
    ...(told.activityMessage && { activityMessage: shorten(String(told.activityMessage), maxBodyLength) }),
  }
  const withNotification = { tavrikNotification: JSON.stringify(shortened) }
  const withBoth = { ...withNotification, ...(activity && { tavrikActivity: JSON.stringify(activity) }) }
  const fits = (data: object) => bytesOf({ title, body, data }) <= maxBytes
  const { id, activityType, activityUUID, listShortId, listEntryShortId, workspaceShortId, receiverId } = notification
  const target = { id, activityType, activityUUID, listShortId, listEntryShortId, workspaceShortId, receiverId }
  const data = [withBoth, withNotification].find(fits) ?? { tavrikNotification: JSON.stringify(target) }
  return { title, body, data, tag: String(id), badge }
}
