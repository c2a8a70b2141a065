/** Bringing in somebody who has no account yet. */
import type { Account, EmailAddress } from '#contract/accounts'
import type { AllId } from '#contract/define'
import type { Person } from '#contract/people'
import { fullnameMaximumLength, type User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { validateFullname } from '#shared/text/names'
import { knowsUser } from '../accesses/collaborators'
import { getAccount, toPerson } from '../accesses/persons'
import { findAccessesReaching, idsOf, placeOf } from '../accesses/records'
import { getRecord } from '../lists/records'
import { writeLetter } from '../mail/letters'
import { mailer } from '../mail/mailer.service'
import { findMemberIds, organizations } from '../organizations/records'
import { type AccessTarget, findRight, findUserIds } from '../rights/rights'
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

const addressOf = ({ emails }: Account): string => (emails[0] as EmailAddress).email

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
/** Of an organization; empty for one that advertises. */
export const nameInMail = ({ name }: { name: string }): string => (validateFullname(name) ? '' : name)

/** What mail programs would turn into a link or an address. */
const advertisement = /www|:\/\/|@|\.\p{L}{2,}/iu
const maxPlaceNameLength = 100

/** Only to somebody who is in there. Nor do they get the name of a chat, or one that advertises. */
function findPlaceName(database: Database, place: AccessTarget, userId: number): string | undefined {
  if (!findUserIds(database, place).includes(userId)) return undefined
  const { resourceType, resourceId } = place
  const found: { name?: string; resourceType?: string | null } =
    resourceType === 'Organization'
      ? organizations.get(database, resourceId)
      : getRecord(database, resourceType === 'List' ? 'lists' : 'workspaces', resourceId)
  const name = found.resourceType === 'privateChat' ? '' : (found.name?.replace(/\s+/g, ' ').trim() ?? '')
  return name && name.length <= maxPlaceNameLength && !advertisement.test(name) ? name : undefined
}

/** The last that was shared with them, of all where the inviter is too. */
const findSharedPlace = (call: AnyCall, userId: number): AccessTarget | undefined =>
  findAccessesReaching(call.database, userId)
    .map(placeOf)
    .findLast(place => findRight(call, place) && findPlaceName(call.database, place, userId))

/**
 * The person with this address, to share something with. Somebody who is not here yet gets an account that waits for
 * them, and a mail with the way in. It is written once `admit` has let them in, so that it can name the place.
 */
export async function invite(
  call: AnyCall,
  { fullname, email }: { fullname: string; email: string },
  admit: (person: Person) => Promise<AccessTarget | undefined>,
): Promise<Person> {
  const { database, caller, write } = call
  const { user } = caller
  if (!user) throw new TavrikError('UNAUTHENTICATED')
  checkInvitedName(fullname)
  const knownId = findKnown(database, email)
  if (knownId) {
    const known = getAccount(database, knownId, { evenIfDeleted: true })
    // Somebody else may have claimed the address, for whatever reason: that mail is not this one.
    if (known.registered_at || findInviter(database, knownId) === user.id) {
      await admit(toPerson(known))
      return toPerson(known)
    }
    countMail(call, user, addressOf(known))
    noteInviter(database, knownId, user.id, email)
    return admitAndTell(call, user, known, admit)
  }

  // Before anything is kept: who is told to try later finds nobody invited yet.
  countMail(call, user, email)
  const invited = await write(({ now }) => {
    const person = getAccount(database, addPerson(database, { fullname, email }, now))
    noteInviter(database, person.id, user.id, email)
    return { result: person, changes: [{ resource: 'CURRENT_USER', after: person }] }
  })
  return admitAndTell(call, user, invited, admit)
}

/** Who could not be let in has an account that waits for them all the same. */
async function admitAndTell(
  call: AnyCall,
  inviter: User,
  invited: Account,
  admit: (person: Person) => Promise<AccessTarget | undefined>,
): Promise<Person> {
  let place: AccessTarget | undefined
  try {
    place = await admit(toPerson(invited))
  } finally {
    deliverInvitation(call, inviter, invited, place)
  }
  return toPerson(invited)
}

export function inviteAgain(call: AnyCall & { user: User }, userAllId: AllId): void {
  const invited = getAccount(call.database, userAllId)
  if (findInviter(call.database, invited.id) !== call.user.id && !knowsUser(call, invited.id))
    throw new TavrikError('FORBIDDEN')
  if (invited.registered_at || !invited.emails.length) throw new TavrikError('NOT_ELIGIBLE')
  countMail(call, call.user, addressOf(invited))
  deliverInvitation(call, call.user, invited, findSharedPlace(call, invited.id))
}

/**
 * Somebody whose account an organization has made only chooses a password; the others register. The mail has been
 * counted.
 */
export function deliverInvitation(
  call: AnyCall,
  inviter: User,
  invited: Account,
  place: AccessTarget | undefined,
): void {
  const { runtime, database } = call
  const { id, shortId, fullname, settings, organizationId = 0 } = invited
  const email = addressOf(invited)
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
    : linkTo(call, 'register', { fullname, email, verify: shortId, hash, timestamp: Date.now() })
  // Who has no account yet has chosen no language either.
  const language = settings.language ?? inviter.settings?.language
  const values = { name: fullname, inviter: asInviter(inviter), place: place && findPlaceName(database, place, id) }
  mailer(runtime).sendLater(() => ({ to: email, ...writeLetter(language, 'invitation', values, link) }))
}
