import type { Account, PublicUser } from '#contract/accounts'
import { TavrikError } from '#shared/errors'
import { validateFullname } from '#shared/text/names'
import { limits } from '../limits/limits'
import { writeLetter } from '../mail/letters'
import { mailer } from '../mail/mailer'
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
  const { database, runtime, caller, write } = call
  if (!caller.user) throw new TavrikError('UNAUTHENTICATED')
  if (validateFullname(fullname)) throw new TavrikError('API_VALIDATION_FAILED', 'fullname did not pass custom check')
  const knownId = findByAddress(database, email) ?? findInvited(database, email)
  const known = knownId && readAccount(database, knownId)
  if (known) return toPublicUser(known)

  const inviter = caller.user.fullname
  limits(runtime).count('mailToAddress', email)
  const invited = await write(({ now }) => {
    const person = readAccount(database, addPerson(database, { fullname, email }, now)) as Account
    return { result: person, changes: [{ resource: 'CURRENT_USER', after: person }] }
  })
  const link = linkTo(call, 'register', { email, verify: invited.shortId, hash: issueKey(database, 'invitation', invited.id), timestamp: Date.now() })
  mailer(runtime).sendLater(() => ({ to: email, ...writeLetter(caller.user?.settings?.language, 'invitation', { name: fullname, inviter }, link) }))
  return toPublicUser(invited)
}
