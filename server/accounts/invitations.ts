import type { Account, EmailAddress, PublicUser } from '#contract/accounts'
import type { AllId } from '#contract/define'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors'
import { validateFullname } from '#shared/text/names'
import { limits } from '../limits/limits'
import { writeLetter } from '../mail/letters'
import { mailer } from '../mail/mailer.service'
import type { AnyCall } from '../routes'
import { issueKey } from './keys'
import { linkTo } from './links'
import { addPerson, findByAddress, readAccount, toPublicUser } from './people'
import { findInvited } from './registration'

/**
 * The person with this address, to share something with. Somebody who is not here yet gets an account that waits for him,
 * and a mail with the way in.
 */
export async function invite(call: AnyCall, { fullname, email }: { fullname: string; email: string }): Promise<PublicUser> {
  const { database, caller, write } = call
  if (!caller.user) throw new TavrikError('UNAUTHENTICATED')
  if (validateFullname(fullname)) throw new TavrikError('API_VALIDATION_FAILED', 'fullname did not pass custom check')
  const knownId = findByAddress(database, email) ?? findInvited(database, email)
  const known = knownId && readAccount(database, knownId)
  if (known) return toPublicUser(known)

  const invited = await write(({ now }) => {
    const person = readAccount(database, addPerson(database, { fullname, email }, now)) as Account
    return { result: person, changes: [{ resource: 'CURRENT_USER', after: person }] }
  })
  sendInvitation(call, caller.user, invited)
  return toPublicUser(invited)
}

export function inviteAgain(call: AnyCall & { user: User }, userAllId: AllId): void {
  const { id } = (call.database.prepare('SELECT id FROM users WHERE id = ?1 OR uuid = ?1 OR shortId = ?1').get(userAllId) ?? {}) as { id?: number }
  const invited = id === undefined ? undefined : readAccount(call.database, id)
  if (!invited || invited.registered_at) throw new TavrikError('NOT_ELIGIBLE')
  sendInvitation(call, call.user, invited)
}

function sendInvitation(call: AnyCall, { fullname: ownName, username, settings }: User, { id, shortId, fullname, emails }: Account): void {
  const { runtime, database } = call
  const [{ email }] = emails as [EmailAddress]
  limits(runtime).count('mailToAddress', email)
  // Who sends mails to strangers must not advertise with his name.
  const inviter = validateFullname(ownName) ? username : ownName
  const link = linkTo(call, 'register', { email, verify: shortId, hash: issueKey(database, 'invitation', id), timestamp: Date.now() })
  mailer(runtime).sendLater(() => ({ to: email, ...writeLetter(settings?.language, 'invitation', { name: fullname, inviter }, link) }))
}
