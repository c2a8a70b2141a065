/** How each message of a chat is shown: pure functions of the message, the one above it, and the place of the chat. */
import type { Activity } from '#contract/activities'
import { isComment, writtenAt } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { dayAt, getZone, writeDay } from '#shared/dates/zones'
import type { ChatPlace } from './chat'

const { LIST_ENTRY, LIST, WORKSPACE } = activityTypes.CREATED_IN

export interface ChatView {
  place: ChatPlace
  /** In a chat of two nobody needs to read who wrote. */
  isPrivate: boolean
  currentUserId: number | undefined
  /** Where its days begin and end. */
  timezone: string
}

/** One line of a chat: the beginning of a day, or a message. */
export type ChatRow = DayRow | MessageRow
export interface DayRow {
  kind: 'day'
  key: string
  /** YYYY-MM-DD */
  day: string
}
export interface MessageRow {
  kind: 'message'
  key: string
  activity: Activity
  isOwn: boolean
  isSystem: boolean
  isNested: boolean
  showsName: boolean
  showsPrefix: boolean
  /** The time, and of own messages how far they have come, below the last of several. */
  showsState: boolean
}

/** What was written further down, such as in an entry, and is told here too. */
export function isNested({ listId, listEntryUUID }: Activity, place: ChatPlace): boolean {
  if (place.listEntryUuid) return false
  return place.listId ? Boolean(listEntryUUID) : Boolean(listId)
}
const isInSamePlace = (one: Activity, other: Activity) =>
  one.workspaceId === other.workspaceId && one.listId === other.listId && one.listEntryUUID === other.listEntryUUID

const isSystem = (activity: Activity) => !isComment(activity)
const timeOf = (activity: Activity) => Date.parse(writtenAt(activity) ?? '') || 0
const dayOf = (activity: Activity, timezone: string) => writeDay(dayAt(getZone(timezone).wallClock(timeOf(activity))))
const minuteOf = (activity: Activity) => writtenAt(activity)?.slice(0, 16)
/** After such a pause somebody begins anew, and one reads when. */
const pauseMs = 10 * 60_000
const isLater = (activity: Activity, above: Activity) => timeOf(activity) - timeOf(above) > pauseMs

export function shouldShowUserName(activity: Activity, above: Activity | undefined, view: ChatView): boolean {
  if (activity.userId === view.currentUserId || isSystem(activity) || view.isPrivate) return false
  if (!above || isSystem(above)) return true
  return (
    above.userId !== activity.userId ||
    isNested(above, view.place) !== isNested(activity, view.place) ||
    isLater(activity, above)
  )
}

export const shouldShowPrefixForNestedChat = (
  activity: Activity,
  above: Activity | undefined,
  { place }: ChatView,
): boolean => isNested(activity, place) && !isSystem(activity) && !(above && isInSamePlace(above, activity))

/** What several messages of one minute have in common stands below the last of them. */
function isFollowedByAlike(activity: Activity, below: Activity | undefined): boolean {
  return (
    below !== undefined &&
    !isSystem(below) &&
    below.userId === activity.userId &&
    minuteOf(below) === minuteOf(activity) &&
    getDeliveryState(below) === getDeliveryState(activity)
  )
}

export type DeliveryState = 'waiting' | 'created' | 'delivered' | 'read'
/** Of a person with several devices one is enough. */
export function getDeliveryState({ id, receivers }: Pick<Activity, 'id' | 'receivers'>): DeliveryState {
  if (id === undefined) return 'waiting'
  if (!receivers?.length) return 'created'
  const readers = new Set(receivers.flatMap(({ userId, read_at }) => (read_at ? userId : [])))
  return receivers.every(({ userId }) => readers.has(userId)) ? 'read' : 'delivered'
}

/** From the newest on; the rows come from the oldest on. */
export function arrangeRows(newestFirst: readonly Activity[], view: ChatView): ChatRow[] {
  const messages = newestFirst.toReversed()
  const days = messages.map(message => dayOf(message, view.timezone))
  return messages.flatMap((activity, index): ChatRow[] => {
    const day = days[index] as string
    const isFirstOfDay = day !== days[index - 1]
    const above = isFirstOfDay ? undefined : messages[index - 1]
    const below = day === days[index + 1] ? messages[index + 1] : undefined
    const isOwn = activity.userId !== null && activity.userId === view.currentUserId
    const row: MessageRow = {
      kind: 'message',
      key: activity.uuid,
      activity,
      isOwn,
      isSystem: isSystem(activity),
      isNested: isNested(activity, view.place),
      showsName: shouldShowUserName(activity, above, view),
      showsPrefix: shouldShowPrefixForNestedChat(activity, above, view),
      showsState: (isOwn || view.isPrivate) && !isSystem(activity) && !isFollowedByAlike(activity, below),
    }
    return isFirstOfDay ? [{ kind: 'day', key: day, day }, row] : [row]
  })
}

export interface ReactionGroup {
  emoji: string
  currentUserReacted: boolean
  count: number
  userIds: readonly number[]
}
export function getGroupedReactions({ reactions = [] }: Activity, currentUserId: number | undefined): ReactionGroup[] {
  const emojis = [...new Set(reactions.map(({ emoji }) => emoji))].sort((one, other) => (one < other ? -1 : 1))
  return emojis.map(emoji => {
    const userIds = reactions.filter(each => each.emoji === emoji).map(({ userId }) => userId)
    const currentUserReacted = userIds.some(id => id === currentUserId)
    const others = userIds.filter(id => id !== currentUserId)
    return {
      emoji,
      currentUserReacted,
      count: userIds.length,
      userIds: currentUserReacted ? [currentUserId as number, ...others] : others,
    }
  })
}

/** The level at which a chat tells that it was made. */
export function getChatLevel({ listId, listEntryUuid }: ChatPlace) {
  if (listEntryUuid) return LIST_ENTRY
  return listId ? LIST : WORKSPACE
}
export function belongsToChat({ listId, listEntryUUID, workspaceId }: Activity, place: ChatPlace): boolean {
  if (place.listEntryUuid) return listId === place.listId && listEntryUUID === place.listEntryUuid
  return place.listId ? listId === place.listId : workspaceId === place.workspaceId
}
