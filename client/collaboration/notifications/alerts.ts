/**
 * Tells of new notifications while the page is open: by a toast, by a notice of the system, or both, as the user has
 * chosen for each kind. Reminders have toasts of their own. What is read or archived anywhere takes its alerts with it.
 */
import { carryOut, getLanguage, type Needs } from '#client/core'
import { tavrikIsInsideDesktopShell } from '#client/shell'
import type { Toast } from '#client/ui'
import type { Notification as UserNotification } from '#contract/notifications'
import { getNotificationTriggerTypeId } from '#shared/activities/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'

export const alertNeeds = [
  'NotificationService',
  'AuthenticationService',
  'ToastService',
  'TavrikUrlService',
  'SoundService',
] as const

/** In milliseconds. Messages that come together, and the windows that hear of them, share one sound. */
const soundPause = 1500

/** Of the browser; absent in some web views. */
const findNotices = () => (typeof window.Notification === 'function' ? window.Notification : undefined)

export function alertOfNotifications(needed: Needs<(typeof alertNeeds)[number]>): void {
  const { NotificationService, AuthenticationService, ToastService, TavrikUrlService, SoundService } = needed
  const toasts = new Map<number, Toast>()
  const notices = new Map<number, Notification>()
  const open = (notification: UserNotification) =>
    carryOut(NotificationService.goToResourceStateForNotification(notification))

  function showToast(notification: UserNotification): void {
    const { id } = notification
    if (toasts.has(id)) return
    const toast = ToastService.create({
      ...NotificationService.formatNotification(notification),
      uniqueKey: `notification-toast-${id}`,
      showOkayButton: true,
      onOkayButtonClicked: () => carryOut(NotificationService.markAsRead({ notificationId: id })),
      onClick: () => {
        toasts.get(id)?.dismiss()
        open(notification)
      },
      onClose: () => void toasts.delete(id),
    })
    toasts.set(id, toast)
  }

  async function showNotice(notification: UserNotification): Promise<void> {
    const Notice = findNotices()
    const { id } = notification
    if (!Notice || Notice.permission === 'denied') return
    // Browsers that ask only after a click answer "default": the settings offer one.
    const isGranted = Notice.permission === 'granted' || (await Notice.requestPermission()) === 'granted'
    if (!isGranted || notices.has(id)) return
    const { title, message } = NotificationService.formatNotification(notification)
    const notice = new Notice(title ?? message, {
      ...(title && { body: message }),
      ...(!tavrikIsInsideDesktopShell && { icon: TavrikUrlService.getStaticPath('favicon.png') }),
      tag: String(id),
      lang: getLanguage(),
    })
    notices.set(id, notice)
    notice.onclick = () => {
      notice.close()
      window.focus()
      open(notification)
    }
    notice.onclose = () => void notices.delete(id)
  }

  let lastSoundAt = Number.NEGATIVE_INFINITY
  async function playSound(): Promise<void> {
    if (!SoundService.isSoundEnabled() || performance.now() - lastSoundAt < soundPause) return
    lastSoundAt = performance.now()
    // Absent on plain http: there each window has its own.
    if (!navigator.locks) return SoundService.playMessageReceivedSound()
    await navigator.locks.request('tavrik-message-sound', { ifAvailable: true }, async lock => {
      if (!lock) return
      await SoundService.playMessageReceivedSound()
      await new Promise(resolve => setTimeout(resolve, soundPause))
    })
  }

  NotificationService.onNewNotification(notification => {
    if (notification.isMuted) return
    const isMessage = notification.activityType === activityTypes.TYPE.COMMENT
    if (isMessage && notification.senderId !== AuthenticationService.getCurrentUserId()) playSound().catch(console.warn)
    const trigger = getNotificationTriggerTypeId(notification)
    const ways = AuthenticationService.getUserSettings().notificationSettings?.[trigger]
    if (trigger !== 'reminders' && ways?.toast === true) showToast(notification)
    if (ways?.desktopNotification === true) showNotice(notification).catch(console.warn)
  })
  NotificationService.minimalNewNotifications$.onChange((present, previous = []) => {
    const ids = new Set(present.map(({ id }) => id))
    for (const { id } of previous) {
      if (ids.has(id)) continue
      toasts.get(id)?.dismiss()
      notices.get(id)?.close()
    }
  })
}
