/** Accounts at other sites with which people get into theirs here. */
import { createUUID } from '#shared/utils/random'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { takeJoining } from './outside-sign-ins'

export interface JoinedAccount {
  /** The site's name, and who somebody is there. */
  provider: string
  providerId: string
}

export const findJoined = (database: Database, { provider, providerId }: JoinedAccount): number | undefined =>
  database.prepare('SELECT userId FROM providers WHERE provider = ? AND providerId = ?').get(provider, providerId)
    ?.userId

export const joinAccount = (database: Database, userId: number, { provider, providerId }: JoinedAccount) =>
  database
    .prepare('INSERT OR IGNORE INTO providers (uuid, userId, provider, providerId) VALUES (?, ?, ?, ?)')
    .run(createUUID(), userId, provider, providerId)

/** Whoever has just shown by a password that the account is theirs gets in by the provider, too, from now on. */
export function joinWhatWaits(call: AnyCall, userId: number): void {
  const joining = takeJoining(call, userId)
  if (joining) joinAccount(call.database, userId, joining)
}
