/**
 * How people get an account. Whether an address has one already is told to its owner only, by mail: what was asked for
 * lies apart until somebody comes with the link. A server that sends no mails has to say it, and makes the account at
 * once.
 */
import type { Account } from '#contract/accounts'
import type { BodyOf } from '#contract/define'
import { requestHeaders } from '#contract/socket'
import { fullnameMaximumLength } from '#contract/users'
import { findApp } from '#shared/apps/apps'
import { TavrikError } from '#shared/errors/errors'
import { getLocalizedUserSettings } from '#shared/settings/settings'
import { validateFullname } from '#shared/text/names'
import { limits, networkOf } from '../limits/limits'
import { writeLetter } from '../mail/letters'
import { mailer } from '../mail/mailer.service'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { attemptWithKey } from './attempts'
import { changed } from './change'
import { findKey, issueKey, takeKey } from './keys'
import { linkTo } from './links'
import { checkNewPassword, hashPassword } from './passwords'
import { addPerson, beginAccount, findByAddress, makeShortId } from './people'
import { writeResetLetter } from './reset-letter'
import { countMailOfGuest } from './sent-mails'
import { ifSecure } from './sessions'

interface Application {
  email: string
  fullname: string
  /** Hashed. */
  password: string
  settings: string
  timezone: string | null
  /** In which app they registered. It is installed when they first use it, after the setup that it offers. */
  appType: string
}
/** One that waits for its link to be opened. */
export interface Registration extends Application {
  id: number
  shortId: string
}
const waitsFor = 7 * 86_400_000

export async function register(call: AnyCall, { email, hash, ...given }: BodyOf<'POST auth/register'>) {
  const { runtime, database, write } = call
  const fullname = given.fullname.trim()
  if (validateFullname(fullname) || fullname.length > fullnameMaximumLength)
    throw new TavrikError('API_VALIDATION_FAILED', 'fullname did not pass custom check')
  checkNewPassword(given.password)
  const appType = call.request.headers.get(requestHeaders.appType) ?? ''
  const prepare = async () => ({
    fullname,
    password: await hashPassword(given.password),
    settings: JSON.stringify(
      getLocalizedUserSettings(given.language ?? 'en', call.request.headers.get('accept-language')),
    ),
    timezone: given.timezone ?? null,
    appType: findApp(appType) ? appType : 'base',
  })

  // Whoever bears the link of an invitation is no stranger, and causes no mail. A whole company comes on one morning.
  if (hash) {
    return attemptWithKey(call, 'invitation', hash, async () => {
      const application = await prepare()
      return write(({ now }) => {
        const invitedId = takeKey(database, 'invitation', hash)
        return openAccount(database, { ...application, email: addressOf(database, invitedId) }, now, invitedId)
      })
    })
  }
  if (!email) throw new TavrikError('MISSING_PARAMETERS')
  limits(runtime).count('mailFromNetwork', networkOf(call.address))
  const application = await prepare()
  // Nobody has shown that the address is theirs: what was shared with it waits for whoever has the invitation.
  if (!mailer(runtime).reachesPeople) return write(({ now }) => openAccount(database, { ...application, email }, now))
  const registration = keep(database, { ...application, email })
  call.headers.append('set-cookie', registrantCookie(call, registration.id))
  sendRegistrationLink(call, registration)
  return { fullname, emails: [{ email, isVerified: false }] }
}

/** Remains with the browser in which somebody registered. */
const registrantCookie = (call: AnyCall, id: number) =>
  `registrant=${issueKey(call.database, 'registrant', id)}; Path=/api; HttpOnly; SameSite=Lax; Max-Age=${waitsFor / 1000}${ifSecure(call)}`

/** What was registered for this address in the browser that asks now. */
function findOwnRegistration({ database, request }: AnyCall, email: string): Registration | undefined {
  const key = /(?:^|; )registrant=([^;]+)/.exec(request.headers.get('cookie') ?? '')?.[1]
  const id = key && findKey(database, 'registrant', key)
  const registration = id ? readRegistration(database, 'id', id) : undefined
  return registration?.email.toLowerCase() === email.toLowerCase() ? registration : undefined
}

/**
 * Makes the account of a registration whose link was opened. Anybody can register an address: a password counts only in
 * the browser in which it was chosen. Elsewhere the link lets its owner in, and a letter asks for a password.
 */
export async function completeRegistration(call: AnyCall, key: string): Promise<Account> {
  const { write, database, runtime } = call
  let isPasswordOwn = false
  const account = await write(({ now }) => {
    const registration = readRegistration(database, 'id', takeKey(database, 'registration', key))
    if (!registration) throw new TavrikError('HASH_INVALID')
    const { email, shortId } = registration
    const own = findOwnRegistration(call, email)
    isPasswordOwn = own !== undefined
    database.prepare('DELETE FROM registrations WHERE email = ?').run(email)
    const application = { ...(own ?? registration), shortId, password: own?.password ?? null }
    return openAccount(database, application, now, findInvited(database, email))
  })
  if (!isPasswordOwn) mailer(runtime).sendLater(() => writeResetLetter(call, account.emails[0]?.email ?? '', account))
  return account
}

/** Answers in the same way for an address that has an account: its owner gets another letter. */
export function sendRegistrationLink(call: AnyCall, { id, shortId, email, fullname, settings }: Registration): void {
  const { runtime, database } = call
  countMailOfGuest(call, email)
  const { language } = JSON.parse(settings)
  mailer(runtime).sendLater(() => {
    if (findByAddress(database, email))
      return {
        to: email,
        ...writeLetter(language, 'alreadyRegistered', { name: fullname }, linkTo(call, 'login', { email })),
      }
    const link = linkTo(call, 'verifyEmail', {
      emailShortId: shortId,
      timestamp: Date.now(),
      hash: issueKey(database, 'registration', id),
      didRegister: 'true',
    })
    return { to: email, ...writeLetter(language, 'confirmRegistration', { name: fullname }, link) }
  })
}

function keep(
  database: Database,
  { email, fullname, password, settings, timezone, appType }: Application,
): Registration {
  database.prepare('DELETE FROM registrations WHERE created_at < ?').run(Date.now() - waitsFor)
  return database
    .prepare(
      'INSERT INTO registrations (shortId, email, fullname, password, settings, timezone, appType, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?) RETURNING *',
    )
    .get(makeShortId(), email, fullname, password, settings, timezone, appType, Date.now())
}

/** The latest one, when asked by address: only its password counts. */
export const readRegistration = (
  database: Database,
  by: 'id' | 'shortId' | 'email',
  value: number | string,
): Registration | undefined =>
  database.prepare(`SELECT * FROM registrations WHERE ${by} = ? ORDER BY id DESC LIMIT 1`).get(value)

type NewAccount = Omit<Application, 'password'> & { password: string | null; shortId?: string }

/**
 * Whoever was invited, and has shown it, has an account already, with all that was shared with it, and now comes in.
 */
function openAccount(
  database: Database,
  { email, shortId, fullname, password, settings, timezone }: NewAccount,
  now: string,
  invitedId?: number,
) {
  if (findByAddress(database, email)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  const id = invitedId ?? addPerson(database, { fullname, email }, now)
  return changed(database, id, now, () => {
    beginAccount(database, id, { settings, password }, now)
    database.prepare('UPDATE users SET fullname = ?, timezone = ? WHERE id = ?').run(fullname, timezone, id)
    database
      .prepare('UPDATE emails SET isVerified = 1, shortId = coalesce(?, shortId) WHERE userId = ?')
      .run(shortId ?? null, id)
  })
}

export const findInvited = (database: Database, email: string) =>
  (
    database
      .prepare('SELECT users.id FROM users JOIN emails ON userId = users.id WHERE email = ? AND registered_at IS NULL')
      .get(email) as { id: number } | undefined
  )?.id

const addressOf = (database: Database, userId: number) =>
  (database.prepare('SELECT email FROM emails WHERE userId = ?').get(userId) as { email: string }).email
