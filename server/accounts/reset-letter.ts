import type { Account } from '#contract/accounts'
import { writeLetter } from '../mail/letters'
import type { Mail } from '../mail/mailer.service'
import type { AnyCall } from '../routes'
import { issueKey } from './keys'
import { linkTo } from './links'

/** The way to a new password, for somebody who has shown that the address is theirs. */
export function writeResetLetter(call: AnyCall, to: string, { id, shortId, fullname, settings }: Account): Mail {
  const hash = issueKey(call.database, 'password', id)
  const link = linkTo(call, 'passwordresetFinish', { userShortId: shortId, hash })
  return { to, ...writeLetter(settings.language, 'resetPassword', { name: fullname }, link) }
}
