/** How a password is changed by who knows the old one, and chosen anew by who does not. */
import type { BodyOf } from '#contract/define'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { limits, networkOf } from '../limits/limits'
import { mailer } from '../mail/mailer.service'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { attemptWithKey } from './attempts'
import { changeAccount } from './change'
import { issueKey, takeKey, withdrawKeys } from './keys'
import { pathTo } from './links'
import { checkNewPassword, hashPassword } from './passwords'
import { findByAddress, findByName, readAccount } from './people'
import { writeResetLetter } from './reset-letter'
import { countMailOfGuest } from './sent-mails'
import { endSessionsOf } from './sessions'
import { confirmPassword, letIn } from './sign-in'

/** Every other device has to sign in again. */
export async function changePassword(
  call: AnyCall & { user: User },
  { oldPassword, ...chosen }: BodyOf<'PUT users/me/password'>,
): Promise<{ token: string }> {
  checkChosen(chosen)
  await confirmPassword(call, oldPassword)
  const hashed = await hashPassword(chosen.newPassword)
  const user = await changeAccount(call, call.user.id, () => setPassword(call.database, call.user.id, hashed))
  return { token: letIn(call, user, { isConfirmed: true }).token }
}

/** Says the same for every address: only its owner learns whether it has an account. */
export function sendResetLink(call: AnyCall, email: string): void {
  const { runtime, database } = call
  limits(runtime).count('mailFromNetwork', networkOf(call.address))
  countMailOfGuest(call, email)
  mailer(runtime).sendLater(() => {
    const userId = findByAddress(database, email)
    const user = userId && readAccount(database, userId)
    return user ? writeResetLetter(call, email, user) : undefined
  })
}

/** For the console of whoever runs the server. */
export function makeResetPath(database: Database, emailOrUsername: string): string {
  const userId = findByName(database, emailOrUsername) ?? findByAddress(database, emailOrUsername)
  const user = userId && readAccount(database, userId)
  if (!user) throw new TavrikError('NOT_FOUND', `There is no account ${emailOrUsername}`)
  return pathTo('passwordresetFinish', { userShortId: user.shortId, hash: issueKey(database, 'password', user.id) })
}

export async function resetPassword(
  call: AnyCall,
  { userShortId, hash, ...chosen }: BodyOf<'POST auth/passwordreset/finish'>,
): Promise<void> {
  checkChosen(chosen)
  const { database } = call
  await attemptWithKey(call, 'password', hash, async id => {
    const isTheirs = database.prepare('SELECT 1 FROM users WHERE id = ? AND shortId = ?').get(id, userShortId)
    if (!isTheirs) throw new TavrikError('HASH_INVALID')
    const hashed = await hashPassword(chosen.newPassword)
    await changeAccount(call, id, () => {
      takeKey(database, 'password', hash)
      setPassword(database, id, hashed)
    })
  })
}

function checkChosen({
  newPassword,
  newPasswordConfirmation,
}: {
  newPassword: string
  newPasswordConfirmation: string
}): void {
  if (newPassword !== newPasswordConfirmation)
    throw new TavrikError('API_VALIDATION_FAILED', 'newPasswordConfirmation differs from newPassword')
  checkNewPassword(newPassword)
}

/** Whoever got in with the old one, or has a link to choose another, is out. */
function setPassword(database: Database, userId: number, hashed: string): void {
  database
    .prepare(
      'INSERT INTO credentials (userId, password) VALUES (?, ?) ON CONFLICT DO UPDATE SET password = excluded.password',
    )
    .run(userId, hashed)
  endSessionsOf(database, userId)
  withdrawKeys(database, 'password', userId)
}
