/** Lists and workspaces that everybody may open who knows their password. Whoever shares them says what they allow. */
import type { PasswordAccess } from '#contract/accounts'
import { TavrikError } from '#shared/errors'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { hashPassword, isPasswordRight } from './passwords'
import { openSession, tokenCookie } from './sessions'
import { countAttempt } from './sign-in'

/** Makes the access or changes it. Whoever came in with an old password has to ask for the new one. */
export async function protectAccess(database: Database, { uuid, name, resourceType, resourceId, roleId }: PasswordAccess, password: string): Promise<void> {
  const hashed = await hashPassword(password)
  removeAccess(database, uuid)
  database
    .prepare('INSERT INTO passwordAccesses (uuid, name, resourceType, resourceId, roleId, password) VALUES (?, ?, ?, ?, ?, ?)')
    .run(uuid, name, resourceType, resourceId, roleId, hashed)
}

export function removeAccess(database: Database, uuid: string): void {
  // Whoever is signed in stays so; a guest's session is for the access alone, and goes with it.
  database.prepare('UPDATE sessions SET accessUuid = NULL WHERE accessUuid = ? AND userId IS NOT NULL').run(uuid)
  database.prepare('DELETE FROM passwordAccesses WHERE uuid = ?').run(uuid)
}

/** What a caller's `accessUuid` opens. */
export const readAccess = (database: Database, uuid: string) =>
  database.prepare('SELECT uuid, name, resourceType, resourceId, roleId FROM passwordAccesses WHERE uuid = ?').get(uuid) as PasswordAccess | undefined

export async function unlockAccess(call: AnyCall, uuid: string, password: string): Promise<{ token: string; access: PasswordAccess }> {
  const { database, caller, request, headers } = call
  const giveBack = countAttempt(call, `access ${uuid}`)
  const hashed = database.prepare('SELECT password FROM passwordAccesses WHERE uuid = ?').get(uuid) as { password: string } | undefined
  if (!(await isPasswordRight(password, hashed?.password))) throw new TavrikError('PASSWORD_MISMATCH')
  giveBack()
  // The new token takes the place of the old one, so it stands for the same person.
  const token = openSession(database, { userId: caller.user?.id, accessUuid: uuid, device: request.headers.get('user-agent') ?? '' })
  headers.append('set-cookie', tokenCookie(token, call))
  return { token, access: readAccess(database, uuid) as PasswordAccess }
}
