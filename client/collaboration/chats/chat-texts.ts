/** How chats are called, what was last said in them, and when. */
import { getEnrichmentSummaryDisplayString, getEntryDisplayString, getLocale, type Needs, text } from '#client/core'
import type { Activity } from '#contract/activities'
import type { List, Workspace } from '#contract/lists'
import {
  type ActivityMode,
  activityModes,
  activityTypes,
  enrichmentTypes,
} from '#shared/constants/data-model/activities'
import { differenceInCalendarDays } from '#shared/dates/days'
import { getUniversalDateTime } from '#shared/dates/zones'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { shorten } from '#shared/text/shorten'
import { type Chat, type ChatPlace, isKeptOnServerOnly, isPrivateChat } from './chat'

const { TYPE } = activityTypes
/** In characters. */
const maxLastMessageLength = 50

type ChatTextNeeds = Needs<
  'AuthenticationService' | 'SharedAppLogic' | 'FormatService' | 'TavrikSharedActivityFormatter'
>

export const modeOf = ({ listId, listEntryUuid }: ChatPlace): ActivityMode => {
  if (listEntryUuid) return activityModes.LIST_ENTRY
  return listId ? activityModes.LIST : activityModes.WORKSPACE
}

export function makeChatTexts(needed: ChatTextNeeds) {
  const { AuthenticationService, SharedAppLogic, FormatService, TavrikSharedActivityFormatter: formatter } = needed
  const { getListName, getWorkspaceName } = SharedAppLogic

  function getChatTitle({ listEntryUuid, listEntry, listId, list, workspace }: Chat): string {
    if (listEntryUuid) return listEntry ? getEntryDisplayString(listEntry, list) : text('ERRORS.NOT_FOUND.NAME')
    return listId ? getListName(list) : getWorkspaceName(workspace)
  }

  function describeEnrichments(
    { enrichmentListEntries = [], list }: Chat,
    { message, enrichments = [] }: Activity,
  ): string {
    const [only] = enrichments
    if (!only) return ''
    const entry =
      !message &&
      enrichments.length === 1 &&
      only.type === enrichmentTypes.LIST_ENTRY &&
      enrichmentListEntries.find(({ listId, uuid }) => listId === only.listId && uuid === only.listEntryUUID)
    return entry
      ? shorten(getEntryDisplayString(entry, entry.listId === list?.id ? list : null), maxLastMessageLength)
      : getEnrichmentSummaryDisplayString(enrichments)
  }

  /** `isWaiting` concerns a chat of which the device has nothing yet. */
  function getLastChatMessage(chat: Chat, isWaiting = false): string {
    const { lastActivity, lastActivityError, synchronization } = chat
    if (!lastActivity) {
      const isKnown = synchronization?.wasSynchronizedAtLeastOnce || isKeptOnServerOnly(chat)
      if (isKnown) return text(lastActivityError ? 'UI.LOADED.FAILED.TITLE' : 'NO_MESSAGES')
      return isWaiting ? text('CHATS.WAITING_FOR_DOWNLOAD') : text('FILES.PREVIEW.DOWNLOADING')
    }
    const { type, changedData, message, userDisplayname = '' } = lastActivity
    if (lastActivity.deprecated_at) return text('DELETED_COMMENT_MESSAGE')
    if (type === TYPE.MEETING)
      return text((changedData as { ended?: boolean } | null)?.ended ? 'CHATS.MEETING_ENDED' : 'CHATS.MEETING_STARTED')
    if (isPrivateChat(chat) && (type === TYPE.ADDED_USER_TO_WORKSPACE || type === TYPE.ADDED_USER_TO_LIST))
      return text('USER_CREATED_CHAT', { user: userDisplayname })
    if (type !== TYPE.COMMENT) return formatter.writeActivity(lastActivity, { modus: modeOf(chat) })
    const said = shorten((message ?? '').replace(/\s+/g, ' '), maxLastMessageLength)
    const carried = describeEnrichments(chat, lastActivity)
    return said && carried ? `${said} (${carried})` : said || carried
  }

  /** Today the time, this week the day, else the date. */
  function formatTimestamp(value: string | null | undefined): string | null {
    const read = getUniversalDateTime({ timezone: AuthenticationService.getTimezone() })
    const date = value ? read(value) : null
    const now = read(Date.now())
    if (!date || !now) return null
    const days = differenceInCalendarDays(now, date)
    if (days === 0) return FormatService.timeLocale(value)
    if (days === 1) return FormatService.dateLocaleHumanized(value, false)
    const { isoWeekday } = getStartOfTheWeek(AuthenticationService.getUserSettings().startOfTheWeek)
    const daysSinceWeekBegan = (now.dayOfWeek - isoWeekday + 7) % 7
    return days > 0 && days <= daysSinceWeekBegan
      ? date.toLocaleString(getLocale(), { weekday: 'long' })
      : FormatService.formatDate(value)
  }

  function getUserStringForActivity(activity: Activity | null | undefined): string {
    if (!activity) return ''
    if (!activity.userId) return formatter.nameProvider(activity.originProvider, activity.originData?.accessName)
    if (activity.userId === AuthenticationService.getCurrentUserId()) return text('YOU')
    return activity.userDisplayname || text('STORE.USER_NOT_CACHED')
  }

  return {
    getListName: (list: List | null | undefined) => getListName(list),
    getWorkspaceName: (workspace: Workspace | null | undefined) => getWorkspaceName(workspace),
    getChatTitle,
    getLastChatMessage,
    formatTimestamp,
    getUserStringForActivity,
    /** For where a reply quotes it. */
    getCommentDisplayString({ message, enrichments = [], deprecated_at }: Activity): string {
      if (deprecated_at) return text('DELETED_COMMENT_MESSAGE')
      return message || (enrichments.length ? getEnrichmentSummaryDisplayString(enrichments) : '')
    },
  }
}
