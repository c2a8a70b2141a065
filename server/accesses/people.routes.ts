/** Finding other people. Nobody can leaf through those with whom they have nothing to do. */
import { intersection, sortBy } from 'es-toolkit'
import type { Person } from '#contract/people'
import { readSearchedText } from '#shared/search/searched-text'
import { inviteAgain } from '../accounts/invitations'
import { findByAddress, findByName } from '../accounts/people'
import { findInvited } from '../accounts/registration'
import { findOpenPlaces, findPlacesOf, type ReadContext } from '../rights/rights'
import { defineRoutes } from '../routes'
import type { Database } from '../runtime'
import { findShownIds } from './collaborators'
import { getAccount, readPerson, readPersons } from './persons'
import { idsOf } from './records'
import { readRenamed } from './renames'

const maxFound = 50

/**
 * The ids travel as one JSON text, so a single parameter serves any number of them. The table name
 * goes into the SQL itself, which is why its type allows just these three. Unknown and deprecated
 * ids drop out, and the rest come back in ascending order.
 */
const keepLive = (database: Database, table: 'lists' | 'workspaces' | 'users', ids: readonly number[]) =>
  idsOf(
    database,
    `SELECT id FROM ${table} WHERE deprecated_at IS NULL AND id IN (SELECT value FROM json_each(?)) ORDER BY id`,
    JSON.stringify(ids),
  )

/** By their names. */
const readCollaborators = (from: ReadContext): Person[] =>
  sortBy(readPersons(from.database, keepLive(from.database, 'users', findShownIds(from))), [
    ({ fullname }) => fullname.toLowerCase(),
    'id',
  ])

export default defineRoutes({
  'GET users'({ database, caller, user, query: { query = '', includeSelf } }) {
    const wanted = query.trim().toLowerCase()
    // The address is tried only if no name matches. Whoever is found here is returned even if they
    // share nothing with the caller.
    const namedId = findByName(database, wanted) ?? findByAddress(database, wanted)
    // They are to come yet, and have not proved their address: only who works with them finds them by it.
    const invitedId = findInvited(database, wanted)
    // namedId is left out here because that person is put in front below and would otherwise
    // appear twice.
    const others = readCollaborators({ database, caller }).filter(
      ({ id, fullname, username }) =>
        id !== namedId &&
        (id === invitedId || [fullname, username].some(name => readSearchedText(name)(wanted).includes(wanted))),
    )
    // Only an explicit false removes the caller; if includeSelf is missing, they stay.
    const users = [...readPersons(database, namedId ? [namedId] : []), ...others].filter(
      ({ id }) => includeSelf !== false || id !== user.id,
    )
    // The cut comes last, so the person named exactly is kept: one of them and 80 others give that
    // one and the first 49 others.
    return { users: users.slice(0, maxFound) }
  },
  'GET users/:userAllId/public': ({ database, path }) => readPerson(database, path.userAllId),
  async 'POST users/:userAllId/invite'(call) {
    // The path may name the person by any of their ids; getAccount turns it into the numeric one
    // and throws NOT_FOUND for somebody unknown or deleted. The action runs first because it
    // checks the rights and stores the address.
    const person = await call.act('INVITE_USER', { id: getAccount(call.database, call.path.userAllId).id }, call.body)
    await call.write(() => ({ result: inviteAgain(call, person.id) }), { onRepeat() {} })
    return person
  },
  'GET users/me/views/user-assignments/suggested-users': ({ database, caller, user, query: { limit, skip = 0 } }) =>
    readCollaborators({ database, caller })
      .filter(({ id }) => id !== user.id)
      .slice(skip, skip + limit),
  'GET users/me/renamed-people': ({ database, caller, work, query }) =>
    readRenamed({ database, caller, work }, query.since),
  'GET users/me/matching-accesses/:userAllId'({ database, caller, path }) {
    const own = findOpenPlaces({ database, caller })
    const other = findPlacesOf(database, getAccount(database, path.userAllId).id)
    // With own lists [3, 5, 8] and the other's [5, 8, 9], the intersection is [5, 8]; if 8 is
    // deprecated, [5] remains.
    return {
      workspaceIds: keepLive(database, 'workspaces', intersection(own.workspaceIds, other.workspaceIds)),
      listIds: keepLive(database, 'lists', intersection(own.listIds, other.listIds)),
    }
  },
})
