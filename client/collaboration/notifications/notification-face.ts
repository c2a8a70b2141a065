import { type Face, faceOf, iconOf } from '#client/ui'
import type { Notification } from '#contract/notifications'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import type { NotificationService } from './notification-service'

/** Whoever did what is told. Where nobody did, as with a reminder, it shows what it is: initials would name a person. */
export function faceOfNotification(service: NotificationService, notification: Notification): Face {
  const face = faceOf(service.getNotificationUser(notification))
  if (notification.senderId) return face
  if (notification.notificationType === notificationTypes.REMINDER) return { ...face, icon: 'bell' }
  const { iconClassNames } = service.getNotificationProviderForResourceIcon(notification)
  return iconClassNames ? { ...face, icon: iconOf(iconClassNames) } : face
}
