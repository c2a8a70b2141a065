/** Bringing in somebody who has no account yet. */
import type { Account, EmailAddress } from '#contract/accounts'
import type { AllId } from '#contract/define'
import type { Person } from '#contract/people'
import { fullnameMaximumLength, type User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { validateFullname } from '#shared/text/names'
import { knowsUser } from '../accesses/collaborators'
import { getAccount, toPerson } from '../accesses/persons'
import { idsOf } from '../accesses/records'
import { writeLetter } from '../mail/letters'
import { mailer } from '../mail/mailer.service'
import { findMemberIds } from '../organizations/records'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { issueKey } from './keys'
import { linkTo, originOf } from './links'
import { addPerson, findByAddress } from './people'
import { findInvited } from './registration'
import { countMail } from './sent-mails'

/** Whoever has this address, or was invited under it. */
export const findKnown = (database: Database, email: string): number | undefined =>
  findByAddress(database, email) ?? findInvited(database, email)

const findInviter = (database: Database, userId: number): unknown =>
  database.prepare('SELECT inviterId FROM inviters WHERE userId = ?').get(userId)?.inviterId

export function noteInviter(database: Database, userId: number, inviterId: number, email: string): void {
  database
    .prepare('INSERT OR REPLACE INTO inviters (userId, inviterId, email) VALUES (?, ?, ?)')
    .run(userId, inviterId, email)
}

export function checkInvitedName(fullname: string): void {
  if (validateFullname(fullname) || fullname.length > fullnameMaximumLength)
    throw new TavrikError('API_VALIDATION_FAILED', 'fullname did not pass custom check')
}

/** Who sends mails to strangers must not advertise with their name. */
export const asInviter = ({ fullname, username }: User): string => (validateFullname(fullname) ? username : fullname)

/**
 * The person with this address, to share something with. Somebody who is not here yet gets an account that waits for
 * them, and a mail with the way in.
 */
export async function invite(call: AnyCall, { fullname, email }: { fullname: string; email: string }): Promise<Person> {
  const { database, caller, write } = call
  const { user } = caller
  if (!user) throw new TavrikError('UNAUTHENTICATED')
  checkInvitedName(fullname)
  const knownId = findKnown(database, email)
  if (knownId) {
    const known = getAccount(database, knownId, { evenIfDeleted: true })
    // Somebody else may have claimed the address, for whatever reason: that mail is not this one.
    if (!known.registered_at && findInviter(database, knownId) !== user.id) {
      sendInvitation(call, user, known)
      noteInviter(database, knownId, user.id, email)
    }
    return toPerson(known)
  }

  // Before anything is kept: who is told to try later finds nobody invited yet.
  countMail(call, user, email)
  const invited = await write(({ now }) => {
    const person = getAccount(database, addPerson(database, { fullname, email }, now))
    noteInviter(database, person.id, user.id, email)
    return { result: person, changes: [{ resource: 'CURRENT_USER', after: person }] }
  })
  deliverInvitation(call, user, invited)
  return toPerson(invited)
}

export function inviteAgain(call: AnyCall & { user: User }, userAllId: AllId): void {
  const invited = getAccount(call.database, userAllId)
  if (findInviter(call.database, invited.id) !== call.user.id && !knowsUser(call, invited.id))
    throw new TavrikError('FORBIDDEN')
  if (invited.registered_at || !invited.emails.length) throw new TavrikError('NOT_ELIGIBLE')
  sendInvitation(call, call.user, invited)
}

function sendInvitation(call: AnyCall, inviter: User, invited: Account): void {
  countMail(call, inviter, (invited.emails[0] as EmailAddress).email)
  deliverInvitation(call, inviter, invited)
}

/**
 * Somebody whose account an organization has made only chooses a password; the others register. The mail has been
 * counted.
 */
export function deliverInvitation(
  call: AnyCall,
  inviter: User,
  { id, shortId, fullname, emails, settings, organizationId = 0 }: Account,
): void {
  const { runtime, database } = call
  const [{ email }] = emails as [EmailAddress]
  const hash = issueKey(database, 'invitation', id)
  const claims = idsOf(
    database,
    'SELECT id FROM accountClaims WHERE userId = ? AND organizationId = ?',
    id,
    organizationId,
  )
  // Who is invited into a list decides nothing about an organization that claims the address.
  const isForOrganization = claims.length > 0 && findMemberIds(database, organizationId).includes(inviter.id)
  const link = isForOrganization
    ? `${originOf(call)}/organization-invite/${hash}?userShortId=${shortId}`
    : linkTo(call, 'register', { email, verify: shortId, hash, timestamp: Date.now() })
  // Who has no account yet has chosen no language either.
  const language = settings.language ?? inviter.settings?.language
  mailer(runtime).sendLater(() => ({
    to: email,
    ...writeLetter(language, 'invitation', { name: fullname, inviter: asInviter(inviter) }, link),
  }))
}
