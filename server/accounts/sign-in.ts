/** How people get in, and how they show that they are still the same. */
import type { Account, SignedIn } from '#contract/accounts'
import type { BodyOf } from '#contract/define'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { joinWhatWaits } from '../identity/joined-accounts'
import { takeSignInCode } from '../identity/outside-sign-ins'
import { offerSingleSignOn, requirePasswordWay } from '../identity/ways-in'
import { limits } from '../limits/limits'
import { mailer } from '../mail/mailer.service'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { attempt } from './attempts'
import { takeKey } from './keys'
import { findUnlocked } from './password-accesses'
import { isPasswordRight } from './passwords'
import { findByAddress, findByName, readAccount } from './people'
import { readRegistration, sendRegistrationLink } from './registration'
import { takeCode } from './second-factor'
import { confirmSession, type NewSession, openSession, tokenCookie } from './sessions'

/**
 * A wrong name and a wrong password have the same answer, and take equally long. So does a registration that waits for
 * its mail.
 */
export async function signIn(call: AnyCall, given: BodyOf<'POST auth/login'>): Promise<SignedIn> {
  const user = await attempt(call, given.emailOrUsername, forgive => checkSignIn(call, given, forgive))
  joinWhatWaits(call, user.id)
  return letIn(call, user, { isConfirmed: true })
}

async function checkSignIn(
  call: AnyCall,
  { emailOrUsername, password, token }: BodyOf<'POST auth/login'>,
  forgive: () => void,
): Promise<Account> {
  const { runtime, database } = call
  const name = emailOrUsername.trim()
  offerSingleSignOn(runtime, name)
  const userId = findByAddress(database, name) ?? findByName(database, name)
  const registration = readRegistration(database, 'email', name)
  const isRight = await isPasswordRight(password, passwordOf(database, userId))
  // Only after a failure, but then for everybody: each check takes long, and a whole office may wait for theirs.
  const isWaiting =
    !isRight && mailer(runtime).reachesPeople && (await isPasswordRight(password, registration?.password))
  if (registration && isWaiting) {
    forgive()
    sendRegistrationLink(call, registration)
    throw new TavrikError(
      'FORBIDDEN',
      undefined,
      'Please confirm your e-mail address first. We have sent you the link again.',
    )
  }
  const user = userId && isRight && readAccount(database, userId)
  if (!user) throw new TavrikError('PASSWORD_MISMATCH')
  requirePasswordWay(database, user.id)
  if (user.isTwoFactorAuthenticationEnabled) {
    if (!token) {
      forgive()
      throw new TavrikError('TWO_FA_NO_TOKEN')
    }
    // From whichever network: only who has the password comes this far.
    limits(runtime).count('codeOfAccount', `#${user.id}`)
    takeCode(database, user.id, token)
    limits(runtime).giveBack('codeOfAccount', `#${user.id}`)
  }
  forgive()
  return user
}

export const signInWithKey = (call: AnyCall, key: string, appSecret?: string): SignedIn =>
  signInAs(call, takeSignInCode(call, key, appSecret) ?? takeKey(call.database, 'session', key))

/** Whoever asks has shown who they are. */
export function signInAs(call: AnyCall, userId: number, suite?: string): SignedIn {
  const user = readAccount(call.database, userId)
  if (!user) throw new TavrikError('HASH_INVALID')
  return letIn(call, user, { suite })
}

export function letIn(call: AnyCall, user: Account, session: Pick<NewSession, 'suite' | 'isConfirmed'> = {}): SignedIn {
  const { database, caller, request, headers } = call
  // A guest who signs in while they read a list that they have unlocked goes on reading it.
  const accessUuid = caller.user ? undefined : findUnlocked(database, caller)?.uuid
  const device = request.headers.get('user-agent') ?? ''
  const token = openSession(database, { userId: user.id, accessUuid, device, ...session })
  headers.append('set-cookie', tokenCookie(token, call))
  return { token, user }
}

/** Before whatever a found telephone must not be enough for. Whoever never chose a password has none to type. */
export async function confirmPassword(call: AnyCall & { user: User }, password: string): Promise<void> {
  const { id, isPasswordGenerated } = call.user
  if (isPasswordGenerated && password === '') return
  await attempt(call, `#${id}`, async forgive => {
    if (!(await isPasswordRight(password, passwordOf(call.database, id)))) throw new TavrikError('PASSWORD_MISMATCH')
    forgive()
    confirmSession(call.database, call.caller)
  })
}

const passwordOf = (database: Database, userId = 0) =>
  (
    database.prepare('SELECT password FROM credentials WHERE userId = ?').get(userId) as
      | { password: string | null }
      | undefined
  )?.password
