import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { replaceDiacriticsWithAsciiCharacters } from '#shared/text/ascii'
import { readPerson, toPerson } from '../../accesses/persons'
import { idsOf } from '../../accesses/records'
import { changed } from '../../accounts/change'
import { defineAction } from '../../action'
import { openManaged, requireManualProvisioning } from '../members'

export default defineAction(
  'UPDATE_USER_IN_ORGANIZATION',
  ({ database, caller, now, identifiers: { id }, payload }) => {
    openManaged({ database, caller }, payload.organizationId, id, neededRights.UPDATE_USER_IN_ORGANIZATION)
    requireManualProvisioning(database, payload.organizationId)
    const username = payload.username ? replaceDiacriticsWithAsciiCharacters(payload.username) : null
    if (username && idsOf(database, 'SELECT id FROM users WHERE username = ? AND id != ?', username, id).length)
      throw new TavrikError('RESOURCE_ALREADY_EXISTS')
    const { result, changes } = changed(database, id, now, () =>
      database
        .prepare(
          'UPDATE users SET fullname = coalesce(?, fullname), username = coalesce(?, username), initials = coalesce(?, initials) WHERE id = ?',
        )
        .run(payload.fullname?.trim() ?? null, username, payload.initials ?? null, id),
    )
    return { result: toPerson(result), changes }
  },
  { onRepeat: ({ database, identifiers }) => readPerson(database, identifiers.id) },
)
