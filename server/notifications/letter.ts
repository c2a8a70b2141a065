/** What a person reads in a mail about notifications: the same sentences as in the inbox, in their language. */
import { escape as escapeForHtml } from 'es-toolkit'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { getTranslationParamsForNotification, readSentenceNames } from '#shared/activities/activity-texts'
import { markValues, type SentencePiece, splitSentence } from '#shared/activities/sentences'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { getUserSettingsForAppWithDefaults } from '#shared/settings/settings'
import { shorten } from '#shared/text/shorten'
import { frameHtml } from '../mail/letters'
import type { Mail } from '../mail/mailer.service'
import { isTextKey, localeIn, translatorFor } from '../texts'

const maxMessageLength = 1000
/** Of the rest the mail gives the number. */
const maxToldAlone = 20

function addressOf(origin: string, { listShortId, listEntryShortId, workspaceShortId }: Notification): string {
  if (listShortId && listEntryShortId) return `${origin}/e/${listShortId}/${listEntryShortId}`
  if (listShortId) return `${origin}/c/${listShortId}`
  return workspaceShortId ? `${origin}/w/${workspaceShortId}` : `${origin}/inbox`
}

export const plainOf = (pieces: readonly SentencePiece[]) => pieces.map(({ text }) => text).join('')
const htmlOf = (pieces: readonly SentencePiece[]) =>
  pieces.map(({ text, name }) => (name ? `<strong>${escapeForHtml(text)}</strong>` : escapeForHtml(text))).join('')

/** Says in this person's language what a notification tells, and quotes what was written to them. */
export function openTeller(user: User) {
  const settings = getUserSettingsForAppWithDefaults({ appType: 'base', userSettings: user.settings ?? {} })
  const translate = translatorFor(user)
  const names = readSentenceNames(translate)
  const tell = (notification: Notification): SentencePiece[] => {
    const { translateId, translateValues } = getTranslationParamsForNotification({
      notification,
      userSettings: { ...settings, language: localeIn(settings.language) },
      timezone: user.timezone ?? null,
      useRelativeDates: false,
      ...names,
    })
    const key = isTextKey(translateId) ? translateId : 'NOTIFICATIONS.TEXTS.SUBSCRIPTION.INVALID_NOTIFICATION'
    return splitSentence(translate(key, markValues(translateValues)))
  }
  const quote = ({ activityType, activityMessage, notificationType }: Notification) =>
    activityType === activityTypes.TYPE.COMMENT && notificationType !== notificationTypes.REACTION
      ? shorten(activityMessage, maxMessageLength)
      : ''
  return { translate, tell, quote }
}

export function writeNotificationLetter(
  user: User,
  notifications: readonly Notification[],
  origin: string,
): Omit<Mail, 'to'> {
  const { translate, tell, quote } = openTeller(user)

  const told = notifications.slice(0, maxToldAlone).map(notification => ({
    pieces: tell(notification),
    message: quote(notification),
    address: addressOf(origin, notification),
  }))
  const rest = notifications.length - told.length
  const more = rest ? [translate('MAILS.NOTIFICATIONS.MORE', { count: rest })] : []
  const open = translate('MAILS.NOTIFICATIONS.OPEN')
  const why = translate('MAILS.NOTIFICATIONS.WHY')
  const first = told[0] ? plainOf(told[0].pieces) : ''
  const inbox = `${origin}/inbox`
  return {
    unsubscribeAt: inbox,
    subject:
      notifications.length === 1
        ? shorten(first.replace(/\s+/g, ' '), 200)
        : translate('MAILS.NOTIFICATIONS.SUBJECT', { count: notifications.length }),
    text: [
      ...told.map(({ pieces, message, address }) => [plainOf(pieces), message, address].filter(Boolean).join('\n')),
      ...more,
      `${open}: ${inbox}`,
      why,
    ].join('\n\n'),
    html: frameHtml(user.settings?.language, [
      ...told.map(
        ({ pieces, message, address }) =>
          `<p style="margin:0 0 16px"><a href="${escapeForHtml(address)}" style="color:inherit;text-decoration:none">${htmlOf(pieces)}</a>${message && `<br><span style="white-space:pre-wrap">${escapeForHtml(message)}</span>`}</p>`,
      ),
      ...more.map(text => ({ text })),
      { address: inbox, text: open },
      { text: why },
    ]),
  }
}
