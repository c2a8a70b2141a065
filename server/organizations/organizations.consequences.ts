/** What an organization has to say about the accounts that it manages, and who hears of its changes. */
import { isEqual } from 'es-toolkit'
import type { OrganizationPermissions } from '#contract/organizations'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { idsOf } from '../accesses/records'
import type { ResourceChange } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { findRight, organizationTarget, permits } from '../rights/rights'
import type { Database, Tell } from '../runtime'
import { dropClaim, isClaimProved } from './managed-accounts'
import { isOwner, moveAccount, removeMember } from './members'
import { findMemberIds, findOrganizationIdsOf, organizations } from './records'
import { passOn, requireSettled } from './succession'

/** What each permission lets people change. An address that is only proved is no change. */
const governed: readonly [keyof OrganizationPermissions, (user: User) => unknown][] = [
  ['canUsersDeleteThemselves', ({ deprecated_at }) => deprecated_at],
  ['canUsersChangeTheirNames', ({ fullname }) => fullname],
  ['canUsersChangeTheirUsernames', ({ username }) => username],
  ['canUsersChangeTheirEmails', ({ emails }) => emails?.map(({ email, isPrimary }) => [email, isPrimary])],
]

/** Here, because every way of changing an account passes here. Refusing takes the whole write back. */
function checkOwnChange({ database, user }: Consequence, before: User, after: User): void {
  const organization = organizations.get(database, before.organizationId as number)
  const asked = after.deprecated_at ? governed.slice(0, 1) : governed
  const isBarred = ({ appType }: { appType: string }) =>
    organization.settings.installableApps?.[appType] === false &&
    !before.appInstances?.some(held => held.appType === appType)
  const isRefused =
    after.appInstances?.some(isBarred) ||
    asked.some(([permission, read]) => !organization[permission] && !isEqual(read(before), read(after)))
  if (
    isRefused &&
    !permits(findRight({ database, caller: { user } }, organizationTarget(organization.id)), 'updateOrganizationUsers')
  )
    throw new TavrikError('FORBIDDEN_BY_ORGANIZATION')
}

const isConfirmed = ({ emails = [] }: User) => emails.some(({ isPrimary, isVerified }) => isPrimary && isVerified)

const isDeletion = (before: User, after: User) => !before.deprecated_at && Boolean(after.deprecated_at)

function followDeletion(what: Consequence, before: User, after: User): ResourceChange[] {
  const { database, user } = what
  if (user?.id === after.id) {
    checkOwnChange(what, before, after)
    requireSettled(database, before)
  }
  const passed = passOn(what, after.id, before.organizationId)
  const left = findOrganizationIdsOf(database, after.id).flatMap(id =>
    isOwner(database, id, after.id) ? [] : removeMember(what, id, after),
  )
  return [...passed, ...left]
}

function followAccount(what: Consequence, before: User, after: User): ResourceChange[] {
  const { database, user } = what
  if (user?.id === after.id) checkOwnChange(what, before, after)
  // They came in by themselves, not by the organization's link: so they have not agreed to be managed by it.
  if (
    !before.registered_at &&
    after.registered_at &&
    isConfirmed(after) &&
    dropClaim(database, after.id, after.organizationId)
  )
    return moveAccount(what, after.id)
  // Somebody whom the organization signs in has now shown that the address is theirs.
  if (before.registered_at && !isEqual(before.emails, after.emails) && isClaimProved(database, after))
    dropClaim(database, after.id, after.organizationId)
  return []
}

const ofGuests = `SELECT DISTINCT userId AS id FROM accesses WHERE deprecated_at IS NULL AND userId IS NOT NULL AND (
  resourceType = 'Workspace' AND resourceId IN (SELECT id FROM workspaces WHERE organizationId = ?1)
  OR resourceType = 'List' AND resourceId IN (
    SELECT lists.id FROM lists JOIN workspaces ON workspaces.id = workspaceId WHERE organizationId = ?1))`

/** Whoever is shut out by other addresses hears nothing of the organization any more: so all ask now what they may see. */
function tellOfAddresses(database: Database, tell: Tell, { resource, before, after }: ResourceChange): void {
  if (resource !== 'ORGANIZATION' || !before || !after) return
  const [former, present] = [before, after].map(({ settings }) => settings.ipAddressRestrictions ?? [])
  if (isEqual(former, present)) return
  const organizationId = after.id
  for (const userId of new Set([
    ...findMemberIds(database, organizationId),
    ...idsOf(database, ofGuests, organizationId),
  ])) {
    tell.user(userId, { messagetype: 'sync', modelName: 'organization', organizationId })
    tell.user(userId, { messagetype: 'sync', modelName: 'accesses' })
    tell.user(userId, { messagetype: 'sync', modelName: 'workspaces' })
  }
}

export default defineConsequences({
  recordFirst: what =>
    what.changes.flatMap(({ resource, before, after }) =>
      resource === 'CURRENT_USER' && before && after && isDeletion(before, after)
        ? followDeletion(what, before, after)
        : [],
    ),
  record: what =>
    what.changes.flatMap(({ resource, before, after }) =>
      resource === 'CURRENT_USER' && before && after && !isDeletion(before, after)
        ? followAccount(what, before, after)
        : [],
    ),
  tell({ database, changes, tell }) {
    for (const change of changes) {
      tellOfAddresses(database, tell, change)
      const { resource, after } = change
      const id = resource === 'ORGANIZATION' ? after?.id : resource === 'GROUP' ? after?.organizationId : undefined
      if (id)
        tell.viewers('ORGANIZATION', { id }, { messagetype: 'sync', modelName: 'organization', organizationId: id })
    }
  },
})
