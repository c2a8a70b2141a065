/**
 * `TavrikSharedActivityFormatter`: activities and notifications as sentences in the user's language and formats.
 *
 *     formatter.writeActivity(activity)             // for previews, notices and the clipboard
 *     <Sentence pieces={formatter.tellActivity(activity)} draw={{ entry: … }} />
 */
import { mapValues } from 'es-toolkit'
import { getLocale, type Needs, type TextKey, text } from '#client/core'
import type { Activity } from '#contract/activities'
import type { Notification } from '#contract/notifications'
import {
  type ActivityTextHead,
  getTranslationParamsForActivity,
  getTranslationParamsForNotification,
  nameProvider,
  readSentenceNames,
  type SentenceOptions,
  type SentenceParameters,
} from '#shared/activities/activity-texts'
import { markValues, type SentencePiece, splitSentence } from '#shared/activities/sentences'
import { type ActivityMode, activityModes } from '#shared/constants/data-model/activities'

/** How much the reader knows already: in the feed of an entry its title is not repeated. */
const heads: Readonly<Record<ActivityMode, ActivityTextHead>> = {
  [activityModes.LIST_ENTRY]: 'ACTIVITIES.ENTRY_ACTIVITIES.',
  [activityModes.LIST]: 'ACTIVITIES.LIST_ACTIVITIES.',
  [activityModes.WORKSPACE]: 'ACTIVITIES.WORKSPACE_ACTIVITIES.',
  [activityModes.USER]: 'ACTIVITIES.USER_ACTIVITIES.',
  [activityModes.VIEW]: 'ACTIVITIES.USER_ACTIVITIES.',
}

export type ActivityManner = Partial<SentenceOptions> & { modus?: ActivityMode }
export type NotificationManner = Partial<SentenceOptions> & { useRelativeDates?: boolean }
export type ActivityFormatter = ReturnType<typeof makeActivityFormatter>

declare module '#client/core' {
  interface Services {
    TavrikSharedActivityFormatter: ActivityFormatter
  }
}

export function makeActivityFormatter({ AuthenticationService }: Needs<'AuthenticationService'>) {
  const common = ({ defaultValues, ...given }: Partial<SentenceOptions>): SentenceOptions => {
    const names = readSentenceNames(text)
    return {
      userSettings: { ...AuthenticationService.getUserSettings(), language: getLocale() },
      timezone: AuthenticationService.getTimezone(),
      ...names,
      defaultValues: { ...names.defaultValues, ...defaultValues },
      ...given,
    }
  }
  const write = ({ translateId, translateValues }: SentenceParameters) => text(translateId as TextKey, translateValues)
  const split = ({ translateId, translateValues }: SentenceParameters): SentencePiece[] =>
    splitSentence(write({ translateId, translateValues: markValues(translateValues) }))
  const ofActivity = (activity: Activity, { modus = activityModes.USER, ...manner }: ActivityManner) =>
    getTranslationParamsForActivity({ ...common(manner), activity, translateIdHead: heads[modus] })
  const ofNotification = (notification: Notification, manner: NotificationManner) =>
    getTranslationParamsForNotification({ ...manner, ...common(manner), notification })

  return {
    writeActivity: (activity: Activity, manner: ActivityManner = {}): string => write(ofActivity(activity, manner)),
    /** As administrators read it, with names in quotation marks. */
    writeOrganizationActivity(activity: Activity): string {
      const [before = '', after = ''] = text('ACTIVITIES.QUOTED_NAME', { name: '\n' }).split('\n')
      const names = { user: 0, group: 0, subgroup: 0, automation: 0 }
      return write(
        getTranslationParamsForActivity({
          ...common({ wrapValues: mapValues(names, (): [string, string] => [before, after]) }),
          activity,
          translateIdHead: 'ACTIVITIES.ORGANIZATION_ACTIVITIES.',
        }),
      )
    },
    tellActivity: (activity: Activity, manner: ActivityManner = {}): SentencePiece[] =>
      split(ofActivity(activity, manner)),
    writeNotification: (notification: Notification, manner: NotificationManner = {}): string =>
      write(ofNotification(notification, manner)),
    tellNotification: (notification: Notification, manner: NotificationManner = {}): SentencePiece[] =>
      split(ofNotification(notification, manner)),
    /** Of whoever acted where no user did. */
    nameProvider(provider: string | null | undefined, accessName?: string): string {
      const { providerNames, unknownNames } = readSentenceNames(text)
      return nameProvider(provider, providerNames, accessName, unknownNames.provider)
    },
  }
}
