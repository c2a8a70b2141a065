/** `TavrikActivityService`: who did something, what feeds show to whom, and answers to an activity. */
import { type Needs, peek } from '#client/core'
import type { Activity } from '#contract/activities'
import type { Organization } from '#contract/organizations'
import {
  type ActivityFilter,
  type ActivityMode,
  activityModes,
  activityTypes,
  originProviders,
} from '#shared/constants/data-model/activities'
import { initialsOf } from '#shared/text/names'
import { createUUID } from '#shared/utils/random'

const { FILTER, CREATED_IN } = activityTypes

export type TavrikActivityService = ReturnType<typeof makeActivityService>
declare module '#client/core' {
  interface Services {
    TavrikActivityService: TavrikActivityService
  }
}

/** Whoever is shown beside an activity. A part of the system has the id -1. */
export interface ActivityUser {
  id: number
  displayname: string
  fullname: string
  email?: string | undefined
  imageLink?: string | null | undefined
  initials: string
  username: string
  isImagePreferred: boolean
}
export interface ProviderIcon {
  name: string
  iconClassNames?: string
  iconColor?: string
  iconBackgroundColor?: string
}

export const providerAsUser = (displayname: string): ActivityUser => ({
  id: -1,
  displayname,
  fullname: displayname,
  username: '',
  initials: initialsOf(displayname),
  isImagePreferred: false,
})
export const providerIconOf = (provider: string | null | undefined, name: string): ProviderIcon => {
  const row = (originProviders as Readonly<Record<string, Omit<ProviderIcon, 'name'> | undefined>>)[provider ?? '']
  const { iconClassNames, iconColor, iconBackgroundColor } = row ?? {}
  return {
    name,
    ...(iconClassNames && { iconClassNames }),
    ...(iconColor && { iconColor }),
    ...(iconBackgroundColor && { iconBackgroundColor }),
  }
}

const settingsKeys = {
  [activityModes.USER]: 'userActivityFilter',
  [activityModes.WORKSPACE]: 'workspaceActivityFilter',
  [activityModes.LIST]: 'listActivityFilter',
  [activityModes.LIST_ENTRY]: 'listEntryActivityFilter',
} as const
type FilteredMode = keyof typeof settingsKeys

type WithSettings = Pick<Organization, 'settings'> | null | undefined
interface FeedSettings {
  hideActivitiesInMode?: Partial<Record<ActivityMode, boolean>>
  hideActivityTimestamps?: boolean
}
const settingsOf = (organization: WithSettings) => (organization?.settings ?? {}) as FeedSettings

export function makeActivityService({
  TavrikStore,
  AuthenticationService,
  TavrikSharedActivityFormatter,
}: Needs<'TavrikStore' | 'AuthenticationService' | 'TavrikSharedActivityFormatter'>) {
  function getActivityFilterSettingsKey(mode: ActivityMode) {
    const key = settingsKeys[mode as FilteredMode]
    if (!key) throw new Error('Activity mode not supported')
    return key
  }
  const getActivityProviderName = ({ originProvider, originData }: Activity): string =>
    TavrikSharedActivityFormatter.nameProvider(originProvider, originData?.accessName)
  const areSystemActivitiesHiddenInModeForOrganization = (question: {
    mode: ActivityMode
    organization: WithSettings
  }): boolean =>
    !question.organization || settingsOf(question.organization).hideActivitiesInMode?.[question.mode] === true

  return {
    getActivityProviderName,
    getActivityFilterSettingsKey,
    areSystemActivitiesHiddenInModeForOrganization,

    getActivityUser(activity: Activity): ActivityUser {
      if (!activity.userId) return providerAsUser(getActivityProviderName(activity))
      return {
        id: activity.userId,
        displayname: activity.userDisplayname ?? '',
        fullname: activity.userFullname ?? '',
        email: activity.userEmail,
        imageLink: activity.userImagelink,
        initials: activity.userInitials ?? initialsOf(activity.userDisplayname ?? ''),
        username: activity.userUsername ?? '',
        isImagePreferred: activity.userIsImagePreferred ?? false,
      }
    },
    getActivityProviderForResourceIcon: (activity: Activity): ProviderIcon =>
      providerIconOf(activity.originProvider, getActivityProviderName(activity)),

    /** What a feed offers, and which of it the user sees now. */
    getFilters(mode: ActivityMode, organization: WithSettings): { filters: ActivityFilter[]; filter: ActivityFilter } {
      const filters = areSystemActivitiesHiddenInModeForOrganization({ mode, organization })
        ? [FILTER.COMMENTS]
        : [FILTER.NONE, FILTER.COMMENTS, FILTER.SYSTEM_MESSAGES]
      const stored = AuthenticationService.getUserSettings()[getActivityFilterSettingsKey(mode)] ?? FILTER.NONE
      return { filters, filter: filters.find(filter => filter === stored) ?? (filters[0] as ActivityFilter) }
    },
    updateActivityFilterSettings: ({ mode, filter }: { mode: ActivityMode; filter: ActivityFilter }) =>
      AuthenticationService.updateUserSettings({ [getActivityFilterSettingsKey(mode)]: filter }),
    isActivityTimestampHiddenForOrganization: ({ organization }: { organization: WithSettings }): boolean =>
      settingsOf(organization).hideActivityTimestamps === true,

    /** A comment where the activity happened. */
    replyToActivity(message: string, activity: Activity): Promise<unknown> {
      const { listId, listEntryUUID, workspaceId } = activity
      const uuid = createUUID()
      if (activity.created_in === CREATED_IN.WORKSPACE || !listId)
        return TavrikStore.dispatch(
          TavrikStore.workspaceActivity({ workspaceId: workspaceId as number, uuid }).create({ message }),
        )
      if (activity.created_in === CREATED_IN.LIST_ENTRY && listEntryUUID)
        return TavrikStore.dispatch(
          TavrikStore.entryActivity({ listId, listEntryUuid: listEntryUUID, uuid }).create({ message }),
        )
      return TavrikStore.dispatch(TavrikStore.activity({ listId, uuid }).create({ message }))
    },
    isOwn: ({ userId }: Pick<Activity, 'userId'>): boolean =>
      userId !== null && userId === peek(AuthenticationService.currentUser$)?.id,
  }
}
