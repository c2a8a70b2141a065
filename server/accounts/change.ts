/** Every change of an account goes through here, so that its time is right and whoever follows hears of it. */
import type { Account } from '#contract/accounts'
import type { ResourceChange } from '../action'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { readAccount } from './people'

/** As part of a write. Whoever comes in for the first time has `registered_at` after it, and had none before. */
export function changed(
  database: Database,
  userId: number,
  now: string,
  change: (now: string) => void,
): { result: Account; changes: ResourceChange[] } {
  const before = readAccount(database, userId)
  change(now)
  database.prepare('UPDATE users SET updated_at = ? WHERE id = ?').run(now, userId)
  const after = readAccount(database, userId) as Account
  return { result: after, changes: [{ resource: 'CURRENT_USER', before, after }] }
}

/** As a write of its own, which is done once however often its request arrives. */
export const changeAccount = (
  { write, database }: AnyCall,
  userId: number,
  change: (now: string) => void,
): Promise<Account> =>
  write(({ now }) => changed(database, userId, now, change), {
    onRepeat: () => readAccount(database, userId) as Account,
  })
