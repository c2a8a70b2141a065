/** Which ways in an organization leaves to the accounts that it manages. Its owner can always use a password. */
import { TavrikError } from '#shared/errors/errors'
import { idsOf } from '../accesses/records'
import { findByAddress, findByName } from '../accounts/people'
import { mailer } from '../mail/mailer.service'
import type { Database, Runtime } from '../runtime'

interface Ways {
  organizationId: number
  canUsersLoginWithPassword: number
  samlIsEnabled: number
  hasPassword: number
  isOwner: number
}

const findWays = (database: Database, userId: number) =>
  database
    .prepare(
      `SELECT organizationId, canUsersLoginWithPassword, samlIsEnabled, password IS NOT NULL AS hasPassword, EXISTS (
        SELECT 1 FROM accesses WHERE resourceType = 'Organization' AND resourceId = organizationId AND accesses.userId = users.id
          AND roleId = 'organizationOwner' AND accesses.deprecated_at IS NULL) AS isOwner
      FROM users JOIN organizations ON organizations.id = organizationId LEFT JOIN credentials ON credentials.userId = users.id
      WHERE users.id = ?`,
    )
    .get(userId) as Ways | undefined

/** Accounts that organizations have made for this address, which nobody has confirmed yet. */
const findMade = (database: Database, email: string) =>
  idsOf(
    database,
    `SELECT users.id FROM users JOIN accountClaims USING (organizationId)
    WHERE accountClaims.userId = users.id AND accountClaims.email = ? AND deprecated_at IS NULL ORDER BY users.id`,
    email,
  )

/**
 * Any organization can say that it has an account for an address, and would have its owner led to a site of its choice.
 * So only a confirmed address counts, as soon as people can confirm theirs.
 */
function findNamed(runtime: Runtime, name: string): number[] {
  const { database } = runtime
  const userId = findByAddress(database, name) ?? findByName(database, name)
  if (userId !== undefined) return [userId]
  return mailer(runtime).reachesPeople ? [] : findMade(database, name)
}

/** Where this person can sign in over SAML. */
export function findSamlOrganizationIds(runtime: Runtime, name: string): number[] {
  const { database } = runtime
  const named = findNamed(runtime, name)
  if (!named.length) throw new TavrikError('NOT_FOUND')
  const ids = named.flatMap(id => {
    const ways = findWays(database, id)
    return ways?.samlIsEnabled ? [ways.organizationId] : []
  })
  if (!ids.length) throw new TavrikError('FORBIDDEN')
  return [...new Set(ids)]
}

/** Asked before the password: whoever signs in elsewhere has none, or is not to use it. */
export function offerSingleSignOn(runtime: Runtime, name: string): void {
  const isRequired = findNamed(runtime, name).some(id => {
    const ways = findWays(runtime.database, id)
    return ways?.samlIsEnabled && !ways.isOwner && !(ways.canUsersLoginWithPassword && ways.hasPassword)
  })
  if (isRequired) throw new TavrikError('SAML_LOGIN_REQUIRED')
}

export function requirePasswordWay(database: Database, userId: number): void {
  const ways = findWays(database, userId)
  if (ways && !ways.canUsersLoginWithPassword && !ways.isOwner) throw new TavrikError('FORBIDDEN_BY_ORGANIZATION')
}
