/**
 * How an organization comes to manage an account: it makes one, or asks for one that is there. Either way it only has a
 * claim until the person agrees by the link in a mail, since everybody can name an address.
 */

import type { Account } from '#contract/accounts'
import { checked } from '#contract/check'
import type { BodyOf } from '#contract/define'
import type { ImportedUsers } from '#contract/organizations'
import { importedPerson, maxImportedPeople, type Person } from '#contract/people'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { getAccount, toPerson } from '../accesses/persons'
import { idsOf } from '../accesses/records'
import { attemptWithKey } from '../accounts/attempts'
import { changed } from '../accounts/change'
import { asInviter, checkInvitedName, deliverInvitation, findKnown, nameInMail } from '../accounts/invitations'
import { issueKey, takeKey } from '../accounts/keys'
import { originOf } from '../accounts/links'
import { nameFrom } from '../accounts/names'
import { noteOrigin } from '../accounts/origins'
import { checkNewPassword, hashPassword } from '../accounts/passwords'
import { addPerson, findByAddress, forgetPerson } from '../accounts/people'
import { countMail } from '../accounts/sent-mails'
import type { ResourceChange } from '../action'
import { uuidFrom } from '../core/uuid-from'
import { limits } from '../limits/limits'
import { writeLetter } from '../mail/letters'
import { mailer } from '../mail/mailer.service'
import { organizationTarget, requireRight, type WriteContext } from '../rights/rights'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { addMember, isOwner, moveAccount, openManaged, removeMember, requireManualProvisioning } from './members'
import { findMemberIds, organizations } from './records'
import { passOn } from './succession'

type Call = AnyCall & { user: User }
type Invited = BodyOf<'POST organizations/:organizationId/users'>

/** By the address that the account has now: whoever adds another one of their own has not shown that this one is theirs. */
export const claim = (database: Database, userId: number, organizationId: number) =>
  idsOf(
    database,
    `INSERT OR REPLACE INTO accountClaims (userId, organizationId, email)
      VALUES (?1, ?2, (SELECT email FROM emails WHERE userId = ?1 AND isPrimary)) RETURNING id`,
    userId,
    organizationId,
  )[0] as number

const findClaimedAddress = (database: Database, { id, organizationId = 0 }: User) =>
  (
    database
      .prepare('SELECT email FROM accountClaims WHERE userId = ? AND organizationId = ?')
      .get(id, organizationId) as { email: string | null } | undefined
  )?.email?.toLowerCase()

/** Whether the address under which the organization made the account belongs to its person. */
export function isClaimProved(database: Database, user: User): boolean {
  const claimed = findClaimedAddress(database, user)
  return (
    claimed !== undefined && (user.emails ?? []).some(each => each.isVerified && each.email.toLowerCase() === claimed)
  )
}

/** Whether there was one. */
export const dropClaim = (database: Database, userId: number, organizationId: number | undefined): boolean =>
  database.prepare('DELETE FROM accountClaims WHERE userId = ? AND organizationId = ?').run(userId, organizationId ?? 0)
    .changes > 0

function requireProvisioning(call: Call, organizationId: number): void {
  requireRight(call, organizationTarget(organizationId), 'createOrganizationUsers')
  requireManualProvisioning(call.database, organizationId)
}

export async function createAccount(
  call: Call,
  organizationId: number,
  invited: Invited,
  kind: 'mailFromPerson' | 'mailFromImport' = 'mailFromPerson',
): Promise<Person> {
  const { database, write } = call
  const { name, email } = invited
  requireProvisioning(call, organizationId)
  const uuid = invited.uuid && uuidFrom('account', organizationId, call.user.id, invited.uuid)
  const [made] = uuid ? idsOf(database, 'SELECT id FROM users WHERE uuid = ?', uuid) : []
  // The answer to an earlier attempt got lost.
  if (made) return toPerson(getAccount(database, made))
  checkInvitedName(name)
  if (!findKnown(database, email)) countMail(call, call.user, email, kind)
  const account = await write(({ now }) => {
    if (findKnown(database, email)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
    const id = addPerson(database, { fullname: name.trim(), email, uuid }, now)
    claim(database, id, organizationId)
    noteOrigin(database, id, { provider: 'invitation', inviterId: call.user.id })
    const changes = [
      ...moveAccount({ database, now }, id, organizationId),
      ...addMember({ database, now }, organizationId, id),
    ]
    return { result: getAccount(database, id), changes }
  })
  deliverInvitation(call, call.user, account, organizationTarget(organizationId))
  return toPerson(account)
}

export async function importAccounts(
  call: Call,
  organizationId: number,
  rows: readonly unknown[],
): Promise<ImportedUsers> {
  const { database } = call
  requireProvisioning(call, organizationId)
  if (rows.length > maxImportedPeople)
    throw new TavrikError('API_VALIDATION_FAILED', `At most ${maxImportedPeople} people are imported at once`)
  // One faulty row stops the whole file before anybody gets a mail.
  const people = rows.map(row => {
    const { email, name } = checked(row, importedPerson)
    return { email, name: nameFrom([name], email) }
  })
  const newcomers = people.filter(({ email }) => !findKnown(database, email))
  if (!call.user.isSuperAdmin) limits(call.runtime).check('mailFromImport', `#${call.user.id}`, newcomers.length)
  const imported: ImportedUsers = { created: [], alreadyInOrganization: [], existingOutside: [] }
  for (const person of people) {
    const knownId = findKnown(database, person.email)
    if (!knownId) await createAccount(call, organizationId, person, 'mailFromImport')
    const outcome = !knownId
      ? 'created'
      : findMemberIds(database, organizationId).includes(knownId)
        ? 'alreadyInOrganization'
        : 'existingOutside'
    imported[outcome].push({ email: person.email })
  }
  return imported
}

export async function confirmInvite(
  call: AnyCall,
  { hash, password }: BodyOf<'POST auth/organization-invite'>,
): Promise<{ email: string }> {
  checkNewPassword(password)
  return attemptWithKey(call, 'invitation', hash, async () =>
    joinWithPassword(call, hash, await hashPassword(password)),
  )
}

const joinWithPassword = ({ database, write }: AnyCall, hash: string, hashed: string): Promise<{ email: string }> =>
  write(({ now }) => {
    const { id, registered_at, organizationId, emails } = getAccount(database, takeKey(database, 'invitation', hash))
    const email = emails[0]?.email
    if (registered_at || !email || findByAddress(database, email)) throw new TavrikError('NOT_ELIGIBLE')
    dropClaim(database, id, organizationId)
    const { changes } = changed(database, id, now, () => {
      database
        .prepare(
          `UPDATE users SET registered_at = ?, appTypes = iif(appTypes = '[]', '["base"]', appTypes) WHERE id = ?`,
        )
        .run(now, id)
      database.prepare('UPDATE emails SET isVerified = 1 WHERE userId = ?').run(id)
      database.prepare('INSERT INTO credentials (userId, password) VALUES (?, ?)').run(id, hashed)
    })
    return { result: { email }, changes }
  })

/**
 * As part of a write: what others work in passes to somebody else. An account whose person has not agreed is only let go,
 * since others may have shared something with it.
 */
export function endAccount(writing: WriteContext, organizationId: number, account: Account): ResourceChange[] {
  const { database, now } = writing
  const { id, registered_at } = account
  // Before they leave it: what they own passes to this organization.
  const passed = registered_at ? passOn(writing, id, organizationId) : []
  const left = removeMember(writing, organizationId, account)
  const forgotten = registered_at ? changed(database, id, now, () => forgetPerson(database, id, now)).changes : []
  return [...passed, ...left, ...forgotten]
}

export async function deleteAccount(call: Call, organizationId: number, userId: number): Promise<void> {
  const { database, write } = call
  const account = openManaged(call, organizationId, userId, 'deleteOrganizationUsers')
  requireManualProvisioning(database, organizationId)
  await write(({ now }) => ({ result: undefined, changes: endAccount({ ...call, now }, organizationId, account) }))
}

/** What another organization manages is not asked for. */
function checkFree(database: Database, { id, organizationId = 0, registered_at }: User): void {
  if (!registered_at || !isOwner(database, organizationId, id)) throw new TavrikError('NOT_ELIGIBLE')
}

export async function askForAccount(call: Call, organizationId: number, userUUID: string): Promise<void> {
  const { runtime, database, write } = call
  requireRight(call, organizationTarget(organizationId), 'acquireOrganizationUsers')
  const account = getAccount(database, userUUID)
  checkFree(database, account)
  const to = account.emails.find(({ isPrimary }) => isPrimary)?.email
  if (!to || account.organizationId === organizationId) throw new TavrikError('NOT_ELIGIBLE')
  countMail(call, call.user, to)
  const hash = await write(() => ({
    result: issueKey(database, 'acquisition', claim(database, account.id, organizationId)),
  }))
  const organization = nameInMail(organizations.get(database, organizationId))
  const link = `${originOf(call)}/organization-acquisition/${hash}?organizationId=${organizationId}`
  mailer(runtime).sendLater(() => ({
    to,
    ...writeLetter(
      account.settings.language,
      'acquisition',
      { name: account.fullname, inviter: asInviter(call.user), organization },
      link,
    ),
  }))
}

export const handOverAccount = ({ database, write, user }: Call, organizationId: number, hash: string): Promise<void> =>
  write(({ now }) => {
    const claimId = takeKey(database, 'acquisition', hash)
    const [own] = idsOf(
      database,
      'DELETE FROM accountClaims WHERE userId = ? AND organizationId = ? RETURNING id',
      user.id,
      organizationId,
    )
    if (own !== claimId) throw new TavrikError('HASH_INVALID')
    checkFree(database, user)
    const writing = { database, now }
    return {
      result: undefined,
      changes: [
        ...moveAccount(writing, user.id, organizationId),
        ...addMember(writing, organizationId, user.id, { roleId: 'organizationUser' }),
      ],
    }
  })
