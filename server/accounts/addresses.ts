/** The e-mail addresses of an account: added, proved, made the primary one, removed. */
import type { Account, EmailAddress } from '#contract/accounts'
import type { AllId } from '#contract/define'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { writeLetter } from '../mail/letters'
import { mailer } from '../mail/mailer.service'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { changeAccount } from './change'
import { nameInMail } from './invitations'
import { issueKey, takeKey } from './keys'
import { linkTo } from './links'
import { findByAddress, makeShortId } from './people'
import { countMail } from './sent-mails'

type UserCall = AnyCall & { user: User }

export async function addAddress(call: UserCall, email: string): Promise<Account> {
  const { runtime, database } = call
  // One under which an organization has made the account is left to its letter, even in a folder: others wait for that.
  const isVerified = !mailer(runtime).reachesPeople && !isClaimed(database, call.user.id, email)
  const user = await changeAccount(call, call.user.id, () => {
    if (isVerified && findByAddress(database, email) !== undefined) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
    database
      .prepare(
        'INSERT INTO emails (shortId, userId, email, isPrimary, isVerified) VALUES (?, ?, ?, 0, ?) ON CONFLICT DO NOTHING',
      )
      .run(makeShortId(), call.user.id, email, Number(isVerified))
  })
  const added = user.emails.find(address => address.email.toLowerCase() === email.toLowerCase())
  if (added && !added.isVerified) await sendAddressLink(call, added)
  return user
}

const isClaimed = (database: Database, userId: number, email: string) =>
  database.prepare('SELECT 1 FROM accountClaims WHERE userId = ? AND email = ?').get(userId, email) !== undefined

export async function sendAddressLink(call: UserCall, { id, shortId, email, isVerified }: EmailAddress): Promise<void> {
  if (isVerified) throw new TavrikError('NOT_ELIGIBLE')
  const { runtime, user } = call
  countMail(call, user, email)
  const link = linkTo(call, 'verifyEmail', {
    emailShortId: shortId,
    timestamp: Date.now(),
    hash: issueKey(call.database, 'email', id),
  })
  const { language } = user.settings ?? {}
  const values = { name: user.fullname, email }
  const organization = findMaker(call.database, user.id, email)
  await mailer(runtime).send({
    to: email,
    ...(organization === undefined
      ? writeLetter(language, 'confirmAddress', values, link)
      : writeLetter(language, 'confirmMember', { ...values, organization }, link)),
  })
}

/** The organization that has made the account for this address: who confirms it agrees to that. */
function findMaker(database: Database, userId: number, email: string): string | undefined {
  const maker = database
    .prepare(
      `SELECT name FROM organizations JOIN users ON organizationId = organizations.id
      WHERE users.id = ?1 AND organizations.id IN (SELECT organizationId FROM accountClaims WHERE userId = ?1 AND email = ?2)`,
    )
    .get(userId, email) as { name: string } | undefined
  return maker && nameInMail(maker)
}

/** The link itself is the proof: whoever opens it need not be signed in. */
export async function proveAddress(call: AnyCall, emailAllId: AllId, hash: string): Promise<Account> {
  const { database } = call
  const address = database.prepare('SELECT * FROM emails WHERE id = ?1 OR shortId = ?1').get(emailAllId) as
    | { id: number; userId: number; email: string; isVerified: number }
    | undefined
  if (!address) throw new TavrikError('HASH_INVALID')
  if (address.isVerified) throw new TavrikError('NOT_ELIGIBLE')
  return changeAccount(call, address.userId, () => {
    if (takeKey(database, 'email', hash) !== address.id) throw new TavrikError('HASH_INVALID')
    if (findByAddress(database, address.email) !== undefined) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
    database.prepare('UPDATE emails SET isVerified = 1 WHERE id = ?').run(address.id)
  })
}

export function makePrimary(call: UserCall, { id, isVerified }: EmailAddress): Promise<Account> {
  if (!isVerified) throw new TavrikError('NOT_ELIGIBLE')
  const { database, user } = call
  return changeAccount(call, user.id, () =>
    database.prepare('UPDATE emails SET isPrimary = (id = ?) WHERE userId = ?').run(id, user.id),
  )
}

export function findOwnAddress(user: User, emailAllId: AllId): EmailAddress {
  const address = user.emails?.find(({ id, shortId }) => id === emailAllId || shortId === emailAllId)
  if (!address) throw new TavrikError('NOT_FOUND')
  return address
}
