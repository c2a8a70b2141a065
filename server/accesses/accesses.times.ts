/*
 * Tells how recently the accesses of a list, a workspace or a person changed. For places the
 * answer is the greatest updated_at found in the tables, or null where nothing matches. For a
 * person it is a pair of stamps, built from the accesses and organizations read for that caller.
 * The list answer joins three such times and is withheld from callers who lack the right.
 */
import { remembered } from '../core/remembered'
import { defineTimes, rememberStamp } from '../lists/times'
import { readOrganizations } from '../organizations/organizations'
import { permits } from '../rights/rights'
import type { Database } from '../runtime'
import { readOwnAccesses } from './read'
import type { AccessTarget } from './records'

/**
 * MAX without GROUP BY gives one row even when nothing matches, so .time can be read for a place
 * without accesses and is then null. Ended accesses count as well: endAccess renews updated_at, so
 * taking one back moves this time forward.
 */
const findTime = (database: Database, resourceType: AccessTarget['resourceType'], resourceId: number): string | null =>
  database
    .prepare('SELECT MAX(updated_at) AS time FROM accesses WHERE resourceType = ? AND resourceId = ?')
    .get(resourceType, resourceId).time

/** Whoever got another role may see more of each access now, or less: also where the list, or a folder around it, was moved. */
const findTimeOfPlaces = remembered(
  ['lists', 'workspaces', 'accesses'],
  (database, listId: number) =>
    (
      database
        .prepare(
          `WITH RECURSIVE around (id) AS (
            SELECT workspaceId FROM lists WHERE id = ?1
            UNION SELECT parentWorkspaceId FROM workspaces JOIN around ON workspaces.id = around.id WHERE parentWorkspaceId IS NOT NULL)
          SELECT MAX(updated_at) AS time FROM (
            SELECT updated_at FROM lists WHERE id = ?1
            UNION ALL SELECT updated_at FROM workspaces WHERE id IN around
            UNION ALL SELECT updated_at FROM accesses WHERE resourceType = 'Workspace' AND resourceId IN around AND groupId IS NOT NULL)`,
        )
        .get(listId) as { time: string }
    ).time,
)
const findTimeOfOwn = (database: Database, userId: number): string | null =>
  database.prepare('SELECT MAX(updated_at) AS time FROM accesses WHERE userId = ?').get(userId).time

const findStampOfAccesses = rememberStamp(from => [readOwnAccesses(from), readOrganizations(from)])
/**
 * Only the type and id of each place enter this stamp, so a changed role alone leaves its input as
 * it was.
 */
const findStampOfPlaces = rememberStamp(from =>
  readOwnAccesses(from).map(({ resourceType, resourceId }) => [resourceType, resourceId]),
)

export default defineTimes({
  list({ database, caller, id, right }) {
    if (!permits(right, 'getListAccesses')) return { listAccesses: null }
    const times = [
      findTime(database, 'List', id),
      findTimeOfPlaces(database, id),
      caller.user ? findTimeOfOwn(database, caller.user.id) : null,
    ]
    // Nulls must go before sorting, because the default sort compares null as the text 'null',
    // which would come after a time that starts with a digit. From ['3', null, '5'] this yields
    // '5'; from three nulls at(-1) yields undefined, which becomes null.
    return {
      listAccesses:
        times
          .filter(time => time !== null)
          .sort()
          .at(-1) ?? null,
    }
  },
  workspace: ({ database, id }) => ({ accesses: findTime(database, 'Workspace', id) }),
  person: call => ({ accesses: findStampOfAccesses(call), places: findStampOfPlaces(call) }),
})
