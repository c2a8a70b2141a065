import { text } from '#client/core'

/** "3 users and 1 group" */
export function getSummaryForAccessCounts({ users = 0, groups = 0 }: { users?: number; groups?: number }): string {
  if (users > 0) return groups > 0 ? text('USER_AND_GROUP_COUNT', { users, groups }) : text('USER_COUNT', { users })
  return groups > 0 ? text('GROUP_COUNT', { groups }) : text('NO_ACCESSES')
}
