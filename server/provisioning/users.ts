/**
 * People as the directory of their organization sees and changes them. Only accounts that the organization manages are there.
 * Its owner and the administrators of the platform can be put into groups, but nobody else changes or shuts their accounts.
 */
import type { Account } from '#contract/accounts'
import { TavrikError } from '#shared/errors/errors'
import { isEmailAddress } from '#shared/text/email-address'
import { endAccess } from '../accesses/accesses'
import { getAccount } from '../accesses/persons'
import { idsOf, placeOf, type StoredAccess } from '../accesses/records'
import { changed } from '../accounts/change'
import { deliverInvitation } from '../accounts/invitations'
import { withdrawKeys } from '../accounts/keys'
import { nameFrom } from '../accounts/names'
import { noteOrigin } from '../accounts/origins'
import { addPerson, findByAddress, makeShortId, readAccount } from '../accounts/people'
import { endSessionsOf } from '../accounts/sessions'
import type { ResourceChange } from '../action'
import { sendFirstLink } from '../identity/first-link'
import { limits } from '../limits/limits'
import { findRecords } from '../lists/records'
import { claim, endAccount } from '../organizations/managed-accounts'
import { addMember, isOwner, moveAccount } from '../organizations/members'
import { passShares } from '../organizations/pass-shares'
import { findGroups, organizations } from '../organizations/records'
import { findOrganizationAround, organizationTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { attributeOf, type DirectoryResource } from './attributes'
import { type Directory, type DirectoryWriteContext, write } from './directory'
import { ScimError } from './scim-error'

export const userSchema = 'urn:ietf:params:scim:schemas:core:2.0:User'

interface Provisioned {
  userName: string
  externalId: string | null
  givenName: string | null
  familyName: string | null
}
const findProvisioned = (database: Database, userId: number) =>
  database.prepare('SELECT * FROM provisionedUsers WHERE userId = ?').get(userId) as Provisioned | undefined

const primaryOf = ({ emails }: Account) => emails.find(({ isPrimary }) => isPrimary) ?? emails[0]

export function showUser({ database, organizationId, locate }: Directory, account: Account): DirectoryResource {
  const provisioned = findProvisioned(database, account.id)
  const email = primaryOf(account)?.email
  const { givenName, familyName, externalId } = provisioned ?? {}
  const groups = findGroups(
    database,
    'organizationId = ? AND NOT isAllUsers AND deprecated_at IS NULL AND id IN (SELECT groupId FROM groupUsers WHERE userId = ?)',
    organizationId,
    account.id,
  )
  return {
    schemas: [userSchema],
    id: account.uuid,
    ...(externalId && { externalId }),
    userName: provisioned?.userName ?? email ?? account.username,
    name: { formatted: account.fullname, ...(givenName && { givenName }), ...(familyName && { familyName }) },
    displayName: account.fullname,
    active: !account.deactivated_at,
    emails: account.emails.map(({ email: value, isPrimary }) => ({ value, type: 'work', primary: isPrimary })),
    groups: groups.map(({ uuid, name }) => ({
      value: uuid,
      display: name,
      type: 'direct',
      $ref: locate('Groups', uuid),
    })),
    meta: {
      resourceType: 'User',
      created: account.created_at,
      lastModified: account.updated_at,
      location: locate('Users', account.uuid),
    },
  }
}

const managed = 'organizationId = ?1 AND deprecated_at IS NULL'
/** The order in which they came. */
const findUserIds = ({ database, organizationId }: Directory): number[] =>
  idsOf(database, `SELECT id FROM users WHERE ${managed} ORDER BY created_at, id`, organizationId)

/** Directories look for one person at a time, by one of these. Nobody else needs to be read for that. */
const ofOne: Readonly<Record<string, string>> = {
  id: 'uuid = ?2',
  username: `(id IN (SELECT userId FROM provisionedUsers WHERE userName = ?2)
    OR id IN (SELECT userId FROM emails WHERE email = ?2) OR username = ?2)`,
  externalid: 'id IN (SELECT userId FROM provisionedUsers WHERE externalId = ?2)',
  emails: 'id IN (SELECT userId FROM emails WHERE email = ?2)',
}
export function findCandidateIds(directory: Directory, filter: string): number[] {
  const [, name = '', value = ''] =
    /^\s*(id|userName|externalId|emails)(?:\.value)?\s+eq\s+"([^"\\]*)"\s*$/i.exec(filter) ?? []
  const where = ofOne[name.toLowerCase()]
  if (where)
    return idsOf(
      directory.database,
      `SELECT id FROM users WHERE ${managed} AND ${where} ORDER BY created_at, id`,
      directory.organizationId,
      value,
    )
  return findUserIds(directory)
}

export function getUser({ database, organizationId }: Directory, uuid: string): Account {
  const [id] = idsOf(database, `SELECT id FROM users WHERE ${managed} AND uuid = ?2`, organizationId, uuid)
  const account = id === undefined ? undefined : readAccount(database, id)
  if (!account) throw new ScimError(404, undefined, 'The organization manages no such account')
  return account
}

function checkReach({ database, organizationId }: Directory, { id, isSuperAdmin }: Account): void {
  if (isSuperAdmin || isOwner(database, organizationId, id))
    throw new ScimError(403, undefined, 'The account of an owner or administrator is not changed from outside')
}

interface ProvisionedUser extends Provisioned {
  email: string
  fullname: string
  isActive: boolean
}

const textOf = (resource: unknown, name: string): string | undefined => {
  const value = attributeOf(resource, name)
  return typeof value === 'string' && value.trim() ? value.trim().slice(0, 1000).replaceAll('\0', '') : undefined
}

function readEmail(resource: DirectoryResource): string | undefined {
  const emails = [attributeOf(resource, 'emails') ?? []].flat()
  const main = emails.find(each => /^true$/i.test(String(attributeOf(each, 'primary')))) ?? emails[0]
  return typeof main === 'string' ? main : textOf(main, 'value')
}

/** Some directories send "True" for true. */
function readActive(resource: DirectoryResource): boolean {
  const active = attributeOf(resource, 'active') ?? true
  const isKnown = typeof active === 'boolean' || /^(true|false)$/i.test(String(active))
  if (!isKnown) throw new ScimError(400, 'invalidValue', 'active has to be true or false')
  return String(active).toLowerCase() === 'true'
}

function readWanted(resource: DirectoryResource): ProvisionedUser {
  const userName = textOf(resource, 'userName')
  if (!userName) throw new ScimError(400, 'invalidValue', 'userName is required')
  const email = readEmail(resource) ?? userName
  if (!isEmailAddress(email)) throw new ScimError(400, 'invalidValue', 'A person needs an e-mail address')
  const name = attributeOf(resource, 'name')
  const givenName = textOf(name, 'givenName') ?? null
  const familyName = textOf(name, 'familyName') ?? null
  const both = [givenName, familyName].filter(Boolean).join(' ')
  return {
    userName,
    externalId: textOf(resource, 'externalId') ?? null,
    givenName,
    familyName,
    email,
    fullname: nameFrom([textOf(resource, 'displayName'), textOf(name, 'formatted'), both], email),
    isActive: readActive(resource),
  }
}

function checkFree({ database, organizationId }: Directory, { userName }: ProvisionedUser, userId = 0): void {
  const where = `${managed} AND id != ?3 AND ${ofOne.username}`
  if (idsOf(database, `SELECT id FROM users WHERE ${where}`, organizationId, userName, userId).length)
    throw new ScimError(409, 'uniqueness', 'The organization has somebody of this name already')
}

function keepProvisioned({ database, organizationId }: Directory, userId: number, wanted: ProvisionedUser): void {
  const { userName, externalId, givenName, familyName } = wanted
  database
    .prepare(
      `INSERT OR REPLACE INTO provisionedUsers (userId, organizationId, userName, externalId, givenName, familyName)
        VALUES (?, ?, ?, ?, ?, ?)`,
    )
    .run(userId, organizationId, userName, externalId, givenName, familyName)
}

function shut({ database }: DirectoryWriteContext, userId: number, isActive: boolean, now: string): void {
  database.prepare('UPDATE users SET deactivated_at = ? WHERE id = ?').run(isActive ? null : now, userId)
  if (!isActive) endSessionsOf(database, userId)
}

export async function createUser(directory: Directory, resource: DirectoryResource): Promise<Account> {
  const { database, organizationId } = directory
  const wanted = readWanted(resource)
  const account = await write(directory, writing => {
    checkFree(directory, wanted)
    // Somebody else's account is theirs: the organization can ask for it in the program.
    if (findByAddress(database, wanted.email) !== undefined)
      throw new ScimError(409, 'uniqueness', 'Somebody has an account with this address already')
    const id = addPerson(database, wanted, writing.now)
    claim(database, id, organizationId)
    noteOrigin(database, id, { provider: 'scim' })
    keepProvisioned(directory, id, wanted)
    const changes = [...moveAccount(writing, id, organizationId), ...addMember(writing, organizationId, id)]
    if (!wanted.isActive) shut(writing, id, false, writing.now)
    return { result: getAccount(database, id), changes }
  })
  if (wanted.isActive) sendInvitation(directory, account)
  return account
}

/** With single sign-on people come in without a mail, and confirm their address afterwards. */
function sendInvitation({ call, database, organizationId }: Directory, account: Account): void {
  if (organizations.get(database, organizationId).samlIsEnabled) return
  const [ownerId] = idsOf(
    database,
    `SELECT userId AS id FROM accesses WHERE resourceType = 'Organization' AND resourceId = ? AND roleId = 'organizationOwner'
      AND deprecated_at IS NULL`,
    organizationId,
  )
  const owner = ownerId === undefined ? undefined : readAccount(database, ownerId)
  if (!owner) return
  try {
    limits(call.runtime).count('mailFromPerson', `organization ${organizationId}`)
    deliverInvitation(call, owner, account, organizationTarget(organizationId))
  } catch (error) {
    // Whoever administers the organization can send it again.
    if (TavrikError.from(error).key !== 'API_LIMIT_EXCEEDED') throw error
  }
}

/**
 * Nobody has confirmed the new address. Until somebody does, it takes the place of one that is not confirmed either, and
 * stands beside one that is.
 *
 * Always true: what was sent to or shared with the former address reaches nobody who has the new one, nor the other way
 * round. Else a directory could get at what is meant for others by naming their address for a while.
 */
function changeAddress(
  { database, organizationId }: Directory,
  writing: DirectoryWriteContext,
  account: Account,
  email: string,
): ResourceChange[] {
  if (findByAddress(database, email) !== undefined)
    throw new ScimError(409, 'uniqueness', 'Somebody has an account with this address already')
  const primary = primaryOf(account)
  const isOpen = !primary?.isVerified
  const left = primary && isOpen ? leaveShares(writing, organizationId, account, primary.email) : []
  if (primary && isOpen) {
    // Its links go with the former one.
    database.prepare('DELETE FROM emails WHERE id = ?').run(primary.id)
    withdrawKeys(database, 'invitation', account.id)
  }
  database
    .prepare('INSERT INTO emails (shortId, userId, email, isPrimary, isVerified) VALUES (?, ?, ?, ?, 0)')
    .run(makeShortId(), account.id, email, Number(isOpen))
  if (isOpen) claim(database, account.id, organizationId)
  return left
}

/** What outsiders shared waits for whoever has the address, as if the organization had never named it. */
function leaveShares(
  writing: DirectoryWriteContext,
  organizationId: number,
  account: Account,
  email: string,
): ResourceChange[] {
  const { database, now } = writing
  const isOutside = (access: StoredAccess) => findOrganizationAround(database, placeOf(access)) !== organizationId
  const isShared =
    findRecords(database, 'accesses', 'deprecated_at IS NULL AND userId = ?', account.id).some(isOutside) ||
    idsOf(
      database,
      'SELECT id FROM groups JOIN groupUsers ON groupId = id WHERE userId = ? AND organizationId != ?',
      account.id,
      organizationId,
    ).length > 0
  if (!isShared) return []
  const waitingId = addPerson(database, { fullname: account.fullname, email }, now)
  const passed = passShares(writing, account.id, waitingId, isOutside)
  const ended = findRecords(database, 'accesses', 'deprecated_at IS NULL AND userId = ?', account.id)
    .filter(isOutside)
    .map(access => endAccess(writing, access))
  return [{ resource: 'CURRENT_USER', after: getAccount(database, waitingId) }, ...passed, ...ended]
}

export async function changeUser(
  directory: Directory,
  account: Account,
  resource: DirectoryResource,
): Promise<Account> {
  const { database, call } = directory
  const wanted = readWanted(resource)
  checkReach(directory, account)
  const isOtherAddress = !account.emails.some(each => each.email.toLowerCase() === wanted.email.toLowerCase())
  const after = await write(directory, writing => {
    checkFree(directory, wanted, account.id)
    let left: ResourceChange[] = []
    const { result, changes } = changed(database, account.id, writing.now, now => {
      keepProvisioned(directory, account.id, wanted)
      if (isOtherAddress) left = changeAddress(directory, writing, account, wanted.email)
      database.prepare('UPDATE users SET fullname = ? WHERE id = ?').run(wanted.fullname, account.id)
      if (wanted.isActive === Boolean(account.deactivated_at)) shut(writing, account.id, wanted.isActive, now)
    })
    return { result, changes: [...changes, ...left] }
  })
  // The letter to the former address lets nobody in any more.
  if (isOtherAddress && wanted.isActive) {
    if (after.registered_at) sendFirstLink(call, after)
    else sendInvitation(directory, after)
  }
  return after
}

export async function deleteUser(directory: Directory, account: Account): Promise<void> {
  const { database, organizationId } = directory
  checkReach(directory, account)
  await write(directory, writing => {
    const changes = endAccount(writing, organizationId, account)
    database.prepare('DELETE FROM provisionedUsers WHERE userId = ?').run(account.id)
    return { result: undefined, changes }
  })
}
