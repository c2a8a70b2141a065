/** What a person reads in a mail about notifications: the same sentences as in the inbox, in their language. */

import { texts as german } from 'virtual:texts/de/file/activities'
import { texts as english } from 'virtual:texts/en/file/activities'
import { escape as escapeForHtml } from 'es-toolkit'
import { IntlMessageFormat } from 'intl-messageformat'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { getTranslationParamsForNotification, type SentenceOptions } from '#shared/activities/activity-texts'
import { markValues, type SentencePiece, splitSentence } from '#shared/activities/sentences'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { getUserSettingsForAppWithDefaults } from '#shared/settings/settings'
import { shorten } from '#shared/text/shorten'
import { frameHtml, type Letter } from '../mail/letters'

const longestMessage = 1000
/** Of the rest the mail gives the number. */
const mostToldAlone = 20

const words = {
  en: {
    texts: english,
    untitled: 'Untitled',
    allUsers: 'All users',
    subject: (count: number) => `${count} new notifications`,
    more: (count: number) => `And ${count} more in your inbox.`,
    open: 'Open your inbox',
    why: 'You can choose in the notification settings what you hear of by mail.',
  },
  de: {
    texts: german,
    untitled: 'Ohne Titel',
    allUsers: 'Alle Personen',
    subject: (count: number) => `${count} neue Benachrichtigungen`,
    more: (count: number) => `Und ${count} weitere in deinem Posteingang.`,
    open: 'Posteingang öffnen',
    why: 'In den Einstellungen für Benachrichtigungen wählst du, wovon du per Mail erfährst.',
  },
}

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
  const language = settings.language === 'de' ? 'de' : 'en'
  const { texts, untitled, allUsers } = words[language]
  const tell = (notification: Notification): SentencePiece[] => {
    const { translateId, translateValues } = getTranslationParamsForNotification({
      notification,
      userSettings: { ...settings, language } as SentenceOptions['userSettings'],
      timezone: user.timezone ?? null,
      useRelativeDates: false,
      defaultValues: { entry: untitled, allUsersGroup: allUsers },
    })
    const text = texts[translateId] ?? texts['NOTIFICATIONS.TEXTS.SUBSCRIPTION.INVALID_NOTIFICATION'] ?? ''
    if (typeof text === 'string') return splitSentence(text)
    const message = new IntlMessageFormat(text, language, undefined, { ignoreTag: true })
    return splitSentence(String(message.format(markValues(translateValues))))
  }
  const quote = ({ activityType, activityMessage, notificationType }: Notification) =>
    activityType === activityTypes.TYPE.COMMENT && notificationType !== notificationTypes.REACTION
      ? shorten(activityMessage, longestMessage)
      : ''
  return { language, tell, quote } as const
}

export function writeNotificationLetter(user: User, notifications: readonly Notification[], origin: string): Letter {
  const { language, tell, quote } = openTeller(user)
  const { subject, more, open, why } = words[language]

  const told = notifications.slice(0, mostToldAlone).map(notification => ({
    pieces: tell(notification),
    message: quote(notification),
    address: addressOf(origin, notification),
  }))
  const rest = notifications.length - told.length
  const first = told[0] ? plainOf(told[0].pieces) : ''
  const inbox = `${origin}/inbox`
  return {
    subject: notifications.length === 1 ? shorten(first.replace(/\s+/g, ' '), 200) : subject(notifications.length),
    text: [
      ...told.map(({ pieces, message, address }) => [plainOf(pieces), message, address].filter(Boolean).join('\n')),
      ...(rest ? [more(rest)] : []),
      `${open}: ${inbox}`,
      why,
    ].join('\n\n'),
    html: frameHtml(language, [
      ...told.map(
        ({ pieces, message, address }) =>
          `<p style="margin:0 0 16px"><a href="${escapeForHtml(address)}" style="color:inherit;text-decoration:none">${htmlOf(pieces)}</a>${message && `<br><span style="white-space:pre-wrap">${escapeForHtml(message)}</span>`}</p>`,
      ),
      ...(rest ? [{ text: more(rest) }] : []),
      { address: inbox, text: open },
      { text: why },
    ]),
  }
}
