/** How accounts came to be: by an invitation, or from the directory of an organization. */
import type { Database } from '../runtime'

export interface NewOrigin {
  provider: 'invitation' | 'scim' | 'saml'
  inviterId?: number
}

/** The first counts. An invitation to a list notes itself, as an inviter. */
export function noteOrigin(database: Database, userId: number, { provider, inviterId }: NewOrigin): void {
  database
    .prepare('INSERT OR IGNORE INTO accountOrigins (userId, provider, inviterId) VALUES (?, ?, ?)')
    .run(userId, provider, inviterId ?? null)
}

/** For a query about `users`. */
export const originOfUser = `coalesce(
  (SELECT provider FROM accountOrigins WHERE userId = users.id), (SELECT 'invitation' FROM inviters WHERE userId = users.id), 'none')`
export const inviterOfUser = `coalesce(
  (SELECT inviterId FROM accountOrigins WHERE userId = users.id), (SELECT inviterId FROM inviters WHERE userId = users.id))`
