/** Which activities a feed shows, in which order, and where a page of it begins. The server asks its table the same. */
import { groupBy, keyBy } from 'es-toolkit'
import type { Activity, ActivityPage } from '#contract/activities'
import { type ActivityCreatedIn, type ActivityType, activityTypes } from '../constants/data-model/activities'
import { isChatActivity, isPrivateChatActivity } from '../filters/chat-activities'
import { readSearchedText } from '../search/searched-text'

const { TYPE, FILTER, CREATED_IN } = activityTypes

export interface FeedQuestion {
  filter?: number
  /** A part of a comment's text. */
  query?: string
  created_in?: readonly unknown[] | null
  includeDeprecatedActivities?: boolean
  skip?: number
  limit?: number
  /** The page lies around this one. */
  targetActivityUuid?: string
  includeParentActivities?: boolean
}
/** Whose chat a feed is: it tells that this was made. Null where it tells of nothing of the kind. */
export type ChatLevel = ActivityCreatedIn | null

export const deletionTypes: readonly ActivityType[] = [TYPE.DELETED_AT, TYPE.DELETED_ENTRIES]
/** What happens to fields is told only to whoever asks for it, and no device keeps it. */
export const keptLevels: readonly unknown[] = [CREATED_IN.WORKSPACE, CREATED_IN.LIST, CREATED_IN.LIST_ENTRY]
export const levelsOf = ({ created_in }: FeedQuestion): readonly unknown[] =>
  created_in?.length ? created_in : keptLevels

export const isComment = ({ type }: Pick<Activity, 'type'>): boolean => type === TYPE.COMMENT

export function passesFilter(
  activity: Pick<Activity, 'type' | 'created_in'>,
  filter: number | undefined,
  level: ChatLevel,
): boolean {
  if (filter === FILTER.COMMENTS) return isComment(activity)
  if (filter === FILTER.SYSTEM_MESSAGES) return !isComment(activity)
  if (filter === FILTER.DELETED_AT) return deletionTypes.includes(activity.type)
  if (filter === FILTER.CHAT) return isChatActivity({ activity, createdInForChatFilter: level })
  return filter !== FILTER.PRIVATE_CHAT || isPrivateChatActivity({ activity })
}

/** A comment that has moved along with its entry keeps the time at which it was written. */
export const writtenAt = ({ origin_created_at, created_at }: Activity) => origin_created_at ?? created_at
const timeOf = (activity: Activity) => Date.parse(writtenAt(activity) ?? '') || 0
/** What is not sent yet will get a higher number than all others. */
const numberOf = ({ id }: Activity) => id ?? Number.MAX_SAFE_INTEGER

export const newestFirst = (activities: readonly Activity[]): Activity[] =>
  activities
    .map(activity => ({ activity, time: timeOf(activity) }))
    .sort((one, other) => other.time - one.time || numberOf(other.activity) - numberOf(one.activity))
    .map(({ activity }) => activity)

/**
 * Comments go along when their entry moves, and its archived original keeps them, too. A search finds each once: where it
 * goes on, or else in the latest of the archived entries. `found`: the newest first.
 */
export function withoutMovedOriginals(found: readonly Activity[]): Activity[] {
  const isArchived = ({ listEntryDeprecated_at }: Activity) => Boolean(listEntryDeprecated_at)
  const asWritten = (comment: Activity) => `${comment.userId} ${writtenAt(comment)} ${comment.message}`
  const same = groupBy(found, asWritten)
  return found.filter(comment => {
    const versions = same[asWritten(comment)] ?? []
    return !isArchived(comment) || (versions.every(isArchived) && versions[0] === comment)
  })
}

const wholeNumber = (number: number) => Math.min(Math.max(Math.trunc(number), 0), Number.MAX_SAFE_INTEGER)

/** `findPosition`: of an activity in the whole feed, or -1. */
export function placePage(
  { skip = 0, limit = 25, targetActivityUuid }: FeedQuestion,
  findPosition: (uuid: string) => number,
) {
  const start = targetActivityUuid === undefined ? skip : findPosition(targetActivityUuid) - Math.round(limit / 2)
  return { start: wholeNumber(start), length: wholeNumber(limit) }
}

export const parentUuidsOf = (activities: readonly Activity[]): string[] =>
  activities.flatMap(({ parentUUID }) => parentUUID ?? [])

/** A page out of all that a feed's places hold. */
export function pageOf(held: readonly Activity[], question: FeedQuestion, level: ChatLevel): ActivityPage {
  const { filter, includeDeprecatedActivities = true, includeParentActivities } = question
  const text = question.query?.toLowerCase()
  const levels = levelsOf(question)
  const isShown = (activity: Activity) =>
    levels.includes(activity.created_in) &&
    passesFilter(activity, filter, level) &&
    (includeDeprecatedActivities || !activity.deprecated_at) &&
    (!text || readSearchedText(activity.message ?? '')(text).includes(text))
  const all = newestFirst(held.filter(isShown))
  const { start, length } = placePage(question, target => all.findIndex(({ uuid }) => uuid === target))
  const activities = all.slice(start, start + length)
  const page = { activities, thereAreMoreResults: all.length > start + length, total: all.length, skipped: start }
  if (!includeParentActivities) return page
  const wanted = new Set(parentUuidsOf(activities))
  const parents = all.filter(({ uuid }) => wanted.has(uuid))
  return { ...page, parentActivitiesByUuid: keyBy(parents, ({ uuid }) => uuid) }
}
