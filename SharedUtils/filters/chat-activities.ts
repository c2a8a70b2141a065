/** Which activities a chat shows: what people write there, who comes and goes, and that the thing itself was made. */
import { type ActivityCreatedIn, type ActivityType, activityTypes } from '../constants/data-model/activities'

const { TYPE } = activityTypes
const chatTypes: readonly ActivityType[] = [
  TYPE.COMMENT,
  TYPE.MEETING,
  TYPE.ADDED_USER_TO_WORKSPACE,
  TYPE.ADDED_GROUP_TO_WORKSPACE,
  TYPE.ADDED_USER_TO_LIST,
  TYPE.ADDED_GROUP_TO_LIST,
  TYPE.REMOVED_USER_FROM_WORKSPACE,
  TYPE.REMOVED_GROUP_FROM_WORKSPACE,
  TYPE.REMOVED_USER_FROM_LIST,
  TYPE.REMOVED_GROUP_FROM_LIST,
]

interface ChatFilter {
  /** Whose chat it is: a workspace's, a list's or an entry's. */
  createdInForChatFilter?: ActivityCreatedIn | null
}

export const isChatActivity = ({
  activity,
  createdInForChatFilter = null,
}: ChatFilter & { activity: { type: number; created_in?: number } }): boolean =>
  (chatTypes as readonly number[]).includes(activity.type) ||
  (createdInForChatFilter !== null &&
    activity.type === TYPE.CREATED_AT &&
    activity.created_in === createdInForChatFilter)

/** Two people need no word about who came and went. */
export const isPrivateChatActivity = ({ activity }: { activity: { type: number } }): boolean =>
  activity.type === TYPE.COMMENT || activity.type === TYPE.MEETING

/** A WHERE that is being put together: all its conditions must hold. */
export interface WhereClause {
  conditions: string[]
  values: (number | string)[]
}
/** Asks the same of a table of activities. */
export function whereActivityChatFilter(
  query: WhereClause,
  { createdInForChatFilter = null }: ChatFilter = {},
): WhereClause {
  const types = `type IN (${chatTypes.join()})`
  if (createdInForChatFilter === null) query.conditions.push(types)
  else {
    query.conditions.push(`(${types} OR (type = ${TYPE.CREATED_AT} AND created_in = ?))`)
    query.values.push(createdInForChatFilter)
  }
  return query
}
