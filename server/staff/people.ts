/** Accounts and organizations as the platform's staff see them: all of them, whoever has a part in them. */
import type { Account } from '#contract/accounts'
import type { StaffOrganization, StaffPerson, StaffUser, StaffWorkspace } from '#contract/staff'
import { TavrikError } from '#shared/errors/errors'
import { getAccount } from '../accesses/persons'
import { idsOf } from '../accesses/records'
import { changeAccount } from '../accounts/change'
import { findKnown } from '../accounts/invitations'
import { forgetPerson } from '../accounts/people'
import { removeSecondFactor } from '../accounts/second-factor'
import { organizations } from '../organizations/records'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'

const lastSeen = 'SELECT max(last_at) AS at FROM activeDays WHERE userId = ?'

export function showUser(database: Database, account: Account): StaffUser {
  const { id, fullname, username, isSuperAdmin, isTwoFactorAuthenticationEnabled, registered_at } = account
  return {
    id,
    fullname,
    username,
    isSuperAdmin,
    isTwoFactorAuthenticationEnabled,
    registered_at,
    emails: account.emails.map(({ email }) => ({ email })),
    organizationId: account.organizationId as number,
    last_seen: (database.prepare(lastSeen).get(id) as { at: string | null }).at,
  }
}

/** Whoever can't be found is no error: the question was whether there is such a person. The system itself is none. */
export function findUser(database: Database, id: number | undefined): StaffUser | undefined {
  const known =
    id !== undefined &&
    idsOf(database, 'SELECT id FROM users WHERE id = ? AND deprecated_at IS NULL AND isSample >= 0', id)[0]
  return known ? showUser(database, getAccount(database, known)) : undefined
}
export const findUserByAddress = (database: Database, email: string): StaffUser | undefined =>
  findUser(database, findKnown(database, email.trim()))

/** Else nobody could appoint another one. The accounts to try everything with count only while nobody else is here. */
function requireOtherAdministrator(database: Database, userId: number): void {
  const others =
    'SELECT id FROM users WHERE isSuperAdmin = 1 AND registered_at IS NOT NULL AND deprecated_at IS NULL AND id != ?'
  const own = database.prepare('SELECT isSample FROM users WHERE id = ?').get(userId) as { isSample: number }
  if (idsOf(database, own.isSample ? others : `${others} AND isSample = 0`, userId).length) return
  const why = 'This is the last administrator of the platform: appoint another one first.'
  throw new TavrikError('NOT_ELIGIBLE', why, why)
}

/** What the person owned passes to others, as when an organization deletes an account that it manages. */
export async function deleteUser(call: AnyCall, userId: number): Promise<void> {
  const { database } = call
  if (!findUser(database, userId)) throw new TavrikError('NOT_FOUND', 'There is no such person')
  await changeAccount(call, userId, now => {
    if (getAccount(database, userId).isSuperAdmin) requireOtherAdministrator(database, userId)
    forgetPerson(database, userId, now)
  })
}

export async function resetSecondFactor(call: AnyCall, userId: number): Promise<StaffUser> {
  getAccount(call.database, userId)
  return showUser(call.database, await changeAccount(call, userId, () => removeSecondFactor(call.database, userId)))
}

const workspacesOfUser = `SELECT id, name, organizationId, created_by FROM workspaces
  WHERE deprecated_at IS NULL AND resourceType != 'privateChat' AND id IN (
    SELECT resourceId FROM accesses WHERE resourceType = 'Workspace' AND userId = ? AND deprecated_at IS NULL)
  ORDER BY name COLLATE NOCASE, id`
export const readWorkspaces = (database: Database, userId: number): StaffWorkspace[] =>
  database.prepare(workspacesOfUser).all(userId) as unknown as StaffWorkspace[]

const personFields = `users.id, fullname, username, users.organizationId,
  (SELECT json_group_array(json_object('email', email)) FROM emails WHERE userId = users.id) AS emails`
const members = `SELECT ${personFields}, (SELECT roleId FROM accesses
    WHERE resourceType = 'Organization' AND resourceId = ?1 AND userId = users.id AND deprecated_at IS NULL) AS roleId
  FROM users WHERE deprecated_at IS NULL AND id IN (SELECT userId FROM groupUsers JOIN groups ON groups.id = groupId WHERE groups.organizationId = ?1 AND isAllUsers)
  ORDER BY id`
/** They work in its lists or workspaces, and belong to another organization. Private chats are nobody's business. */
const guests = `WITH places AS (SELECT id FROM workspaces WHERE organizationId = ?1 AND resourceType != 'privateChat' AND deprecated_at IS NULL)
  SELECT ${personFields} FROM users WHERE deprecated_at IS NULL AND id IN (
    SELECT userId FROM accesses WHERE deprecated_at IS NULL AND resourceType = 'Workspace' AND resourceId IN places
    UNION SELECT userId FROM accesses WHERE deprecated_at IS NULL AND resourceType = 'List' AND resourceId IN (
      SELECT id FROM lists WHERE workspaceId IN places AND deprecated_at IS NULL))
  AND id NOT IN (SELECT userId FROM groupUsers JOIN groups ON groups.id = groupId WHERE groups.organizationId = ?1 AND isAllUsers)
  ORDER BY id`

const readPeople = (database: Database, query: string, organizationId: number): StaffPerson[] =>
  (database.prepare(query).all(organizationId) as unknown as (Omit<StaffPerson, 'emails'> & { emails: string })[]).map(
    person => ({ ...person, emails: JSON.parse(person.emails) }),
  )

export function showOrganization(database: Database, id: number): StaffOrganization {
  const { name, showAsOrganization, created_at } = organizations.get(database, id)
  const frozen = database.prepare('SELECT frozen_at FROM frozenOrganizations WHERE organizationId = ?').get(id)
  return {
    id,
    name,
    showAsOrganization,
    created_at: created_at as string,
    frozen_at: (frozen?.frozen_at as string | undefined) ?? null,
    users: readPeople(database, members, id),
    externalUsers: readPeople(database, guests, id),
  }
}

const organizationsOnPage = 20
/** The account that owns the templates has one as well, in which nobody is. */
const allOfPeople = `SELECT id, 0 AS isOwn FROM organizations
  WHERE id NOT IN (SELECT organizationId FROM users WHERE isSample < 0 AND organizationId IS NOT NULL)`
const ofWhoever = (emails: string) =>
  `SELECT groups.organizationId AS id, max(users.organizationId = groups.organizationId) AS isOwn
  FROM emails JOIN users ON users.id = emails.userId JOIN groupUsers ON groupUsers.userId = users.id
  JOIN groups ON groups.id = groupId AND isAllUsers WHERE ${emails} GROUP BY 1`

/**
 * A whole address means its owner alone, and their own organization first: what is found may be frozen or changed next.
 * A part of one finds everybody who has it.
 */
export function findOrganizations(
  database: Database,
  { skip = 0, email = '' }: { skip?: number; email?: string },
): { total: number; organizations: StaffOrganization[] } {
  const wanted = email.trim()
  const isWhole = database.prepare('SELECT 1 FROM emails WHERE email = ?').get(wanted) !== undefined
  const found = isWhole ? ofWhoever('email = ?') : ofWhoever('instr(lower(email), lower(?)) > 0')
  const [query, values] = wanted ? [found, [wanted]] : [allOfPeople, []]
  const { total } = database.prepare(`SELECT count(*) AS total FROM (${query})`).get(...values) as { total: number }
  const page = `SELECT id FROM (${query}) ORDER BY isOwn DESC, id LIMIT ${organizationsOnPage} OFFSET ?`
  return { total, organizations: idsOf(database, page, ...values, skip).map(id => showOrganization(database, id)) }
}
