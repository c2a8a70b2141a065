/** People's records: how they are kept, what they themselves see, and what others see. */
import { randomUUID } from 'node:crypto'
import { omit, pick } from 'es-toolkit'
import type { Account, EmailAddress, PublicUser } from '#contract/accounts'
import { findWrongSettings } from '#contract/user-settings'
import type { EntryReader } from '#shared/filters/context'
import { usernameDisallowedCharsRegex, usernameMaximumLength, usernameMinimumLength } from '#shared/formats/usernames'
import type { StoredSettings } from '#shared/settings/settings'
import { replaceDiacriticsWithAsciiCharacters } from '#shared/text/ascii'
import { initialsOf } from '#shared/text/names'
import { publicKeys } from '../core/as-known'
import { nextHiddenId } from '../core/hidden-ids'
import type { Caller, Database } from '../runtime'
import { translatorFor } from '../texts'
import { withdrawKeys } from './keys'
import { randomBase32 } from './one-time-codes'

/** What SQLite keeps of an `Account`: truths as numbers, the rest of what it doesn't know as JSON. */
type StoredNumbers<Numbers extends string> = Record<Numbers, number>
type PersonRow = Omit<
  Account,
  'displayname' | 'emails' | 'settings' | 'appInstances' | 'initials' | 'providers' | PersonTruths
> &
  StoredNumbers<PersonTruths> & {
    initials: string | null
    settings: string
    appTypes: string
    providers: string
    isSample: number
  }
type PersonTruths = 'isImagePreferred' | 'isSuperAdmin' | 'isTwoFactorAuthenticationEnabled' | 'isPasswordGenerated'
type EmailRow = Omit<EmailAddress, 'isPrimary' | 'isVerified'> & StoredNumbers<'isPrimary' | 'isVerified'>

export const readerOf = ({ user, timezone }: Caller): EntryReader => user ?? { timezone: timezone ?? null }

/** Begins with a letter: a text of digits would be taken for a number in an address. */
export const makeShortId = () => `u${randomBase32(11).toLowerCase()}`

/** Others act by them, too: what an earlier version took and nobody can read counts as not chosen. */
function readSettings(stored: string): StoredSettings {
  const settings = JSON.parse(stored)
  const wrong = findWrongSettings(settings)
  return wrong.length ? omit(settings, wrong) : settings
}

/** All that `readAccount` reads. */
export const accountTables = ['users', 'credentials', 'providers', 'sessions', 'emails']

export function readAccount(database: Database, id: number): Account | undefined {
  const row = database
    .prepare(
      `SELECT users.*, password IS NULL AS isPasswordGenerated, twoFactorSecret IS NOT NULL AS isTwoFactorAuthenticationEnabled,
        (SELECT json_group_array(json_object('uuid', uuid, 'provider', provider)) FROM providers WHERE userId = users.id) AS providers,
        (SELECT strftime('%Y-%m-%dT%H:%M:%fZ', created_at / 1000.0, 'unixepoch') FROM sessions WHERE userId = users.id AND delegate = 'apiKey') AS apiKeyCreated_at
      FROM users LEFT JOIN credentials ON userId = id WHERE id = ?`,
    )
    .get(id) as PersonRow | undefined
  if (!row) return undefined
  const { appTypes, isSample: _, ...person } = row
  const emails = database
    .prepare('SELECT id, shortId, email, isPrimary, isVerified FROM emails WHERE userId = ? ORDER BY id')
    .all(id) as EmailRow[]
  return {
    ...person,
    displayname: row.fullname,
    initials: row.initials ?? initialsOf(row.fullname),
    settings: readSettings(row.settings),
    providers: JSON.parse(row.providers),
    appInstances: (JSON.parse(appTypes) as string[]).map(appType => ({ appType })),
    emails: emails.map(email => ({ ...email, isPrimary: email.isPrimary === 1, isVerified: email.isVerified === 1 })),
    isImagePreferred: row.isImagePreferred === 1,
    isSuperAdmin: row.isSuperAdmin === 1,
    isTwoFactorAuthenticationEnabled: row.isTwoFactorAuthenticationEnabled === 1,
    isPasswordGenerated: row.isPasswordGenerated === 1,
  }
}

export const toPublicUser = (account: Account): PublicUser => pick(account, [...publicKeys, 'shortId'])

/** Only a proved address names a person: everybody can claim one. */
export const findByAddress = (database: Database, email: string): number | undefined =>
  database.prepare('SELECT userId FROM emails WHERE email = ? AND isVerified = 1').get(email)?.userId

/** Nobody reaches the account that owns the templates. */
export const findByName = (database: Database, username: string): number | undefined =>
  database.prepare('SELECT id FROM users WHERE username = ? AND deprecated_at IS NULL AND isSample >= 0').get(username)
    ?.id

/** Somebody whose address is not proved yet. */
export function addPerson(
  database: Database,
  { fullname, email, uuid = randomUUID() }: { fullname: string; email: string; uuid?: string | undefined },
  now: string,
): number {
  const id = nextHiddenId(database, 'users')
  database
    .prepare(
      'INSERT INTO users (id, uuid, shortId, username, fullname, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?)',
    )
    .run(id, uuid, makeShortId(), freeUsername(database, email, fullname), fullname, now, now)
  database
    .prepare('INSERT INTO emails (shortId, userId, email, isPrimary, isVerified) VALUES (?, ?, ?, 1, 0)')
    .run(makeShortId(), id, email)
  return id
}

/**
 * They come in for the first time. Whoever is the first of all administers the platform, in whichever way they came.
 */
export function beginAccount(
  database: Database,
  id: number,
  { settings, password = null }: { settings: string; password?: string | null },
  now: string,
): void {
  database
    .prepare(
      `UPDATE users SET settings = ?1, registered_at = ?2, isSuperAdmin = NOT EXISTS (
        SELECT 1 FROM users WHERE isSample = 0 AND registered_at IS NOT NULL AND deprecated_at IS NULL) WHERE id = ?3`,
    )
    .run(settings, now, id)
  database.prepare('INSERT INTO credentials (userId, password) VALUES (?, ?)').run(id, password)
}

const asUsername = (name: string) =>
  replaceDiacriticsWithAsciiCharacters(name)
    .toLowerCase()
    .replace(usernameDisallowedCharsRegex, '-')
    .slice(0, usernameMaximumLength - 10)

/**
 * The first part of the address, or the whole name where that is too short: "zoe" becomes "zoe-braun". Of whom only a first
 * name is known, it says where they are: "zoe-example".
 */
function freeUsername(database: Database, email: string, fullname: string): string {
  const [short = '', host = ''] = email.split('@')
  const candidates = [short, fullname.trim(), `${short}-${host.split('.')[0]}`].map(asUsername)
  const base = candidates.find(name => name.length >= usernameMinimumLength) ?? 'user'
  for (let number = 2, name = base; ; name = `${base}-${number++}`)
    if (findByAnyName(database, name) === undefined) return name
}
const findByAnyName = (database: Database, username: string) =>
  database.prepare('SELECT id FROM users WHERE username = ?').get(username)

export const keepApps = (database: Database, userId: number, appTypes: readonly string[]) =>
  database.prepare('UPDATE users SET appTypes = ? WHERE id = ?').run(JSON.stringify([...new Set(appTypes)]), userId)

/** What others made together with this person stays; who it was is forgotten. They read of it in that person's language. */
export function forgetPerson(database: Database, userId: number, now: string): void {
  const name = translatorFor(readAccount(database, userId))('DELETED_ACCOUNT')
  database
    .prepare(
      `UPDATE users SET username = 'deleted-' || shortId, fullname = ?, initials = NULL, imageLink = NULL, isImagePreferred = 0,
      timezone = NULL, settings = '{}', appTypes = '[]', isSuperAdmin = 0, deprecated_at = ? WHERE id = ?`,
    )
    .run(name, now, userId)
  // The platform's own applications go on, in the name of another administrator.
  database
    .prepare(
      `UPDATE oauthClients SET userId = coalesce((SELECT id FROM users WHERE isSuperAdmin = 1 AND deprecated_at IS NULL ORDER BY id LIMIT 1), userId)
      WHERE userId = ? AND isFirstParty = 1`,
    )
    .run(userId)
  for (const table of [
    'emails',
    'credentials',
    'backupCodes',
    'sessions',
    'outsideSignIns',
    'providers',
    'newsletterReaders',
    'oauthClients',
    'connectorTokens',
    'calendarGrants',
    'backgrounds',
    'userViews',
  ])
    database.prepare(`DELETE FROM ${table} WHERE userId = ?`).run(userId)
  for (const opens of ['session', 'password', 'invitation'] as const) withdrawKeys(database, opens, userId)
  // The list goes on saying what it was in step with, and that this has ended.
  database.prepare("UPDATE calendarSyncs SET refreshToken = '', next_at = 0 WHERE userId = ?").run(userId)
  database.prepare('DELETE FROM webhooks WHERE created_by = ?').run(userId)
}
