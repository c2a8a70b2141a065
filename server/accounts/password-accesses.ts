/**
 * Lists that everybody may open who knows their password, until it expires. Whoever shares them says what they allow.
 */
import type { PasswordData } from '#contract/accesses'
import type { PasswordAccess } from '#contract/accounts'
import { TavrikError } from '#shared/errors/errors'
import type { StoredAccess } from '../accesses/records'
import { addRecord, findRecords } from '../lists/records'
import type { AnyCall } from '../routes'
import type { Caller, Database } from '../runtime'
import { attempt } from './attempts'
import { hashPassword, hashPasswordAtOnce, isPasswordRight } from './passwords'
import { openSession, tokenCookie } from './sessions'

/** Done before their write began, by the data that the password came with. */
const hashedAhead = new WeakMap<PasswordData, string>()
export async function hashAhead(given: PasswordData): Promise<void> {
  hashedAhead.set(given, await hashPassword(given.password))
}
export const hashGiven = (given: PasswordData): string => hashedAhead.get(given) ?? hashPasswordAtOnce(given.password)

type Protected = PasswordAccess & Partial<StoredAccess> & { expires_at?: string | null }

const findAccess = (database: Database, uuid: string) =>
  findRecords(database, 'accesses', "uuid = ? AND provider = 'password' AND deprecated_at IS NULL", uuid)[0]

/** Makes the access, or gives it another password. Whoever came in with an old one has to ask for the new one. */
export function protectAccess(
  database: Database,
  { name, expires_at = null, ...given }: Protected,
  hashed: string,
  now = new Date().toISOString(),
): StoredAccess {
  const access =
    findAccess(database, given.uuid) ??
    addRecord(database, 'accesses', {
      ...given,
      provider: 'password',
      providerData: { name, expires_at },
      created_at: now,
      updated_at: now,
    })
  forgetPassword(database, access.uuid)
  database.prepare('INSERT INTO passwordAccesses (uuid, password) VALUES (?, ?)').run(access.uuid, hashed)
  return access
}

export function forgetPassword(database: Database, uuid: string): void {
  // Whoever is signed in stays so, and a guest goes on as one: with an ended session nothing public would open either.
  database.prepare('UPDATE sessions SET accessUuid = NULL WHERE accessUuid = ?').run(uuid)
  database.prepare('DELETE FROM passwordAccesses WHERE uuid = ?').run(uuid)
}

/** The access whose password this caller gave, as long as it holds. */
export function findUnlocked(database: Database, { accessUuid }: Caller): StoredAccess | undefined {
  const access = accessUuid ? findAccess(database, accessUuid) : undefined
  const end = access?.providerData?.expires_at
  return end && Date.parse(end) <= Date.now() ? undefined : access
}

export async function unlockAccess(
  call: AnyCall,
  accessUuid: string,
  password: string,
): Promise<{ token: string; access: PasswordAccess }> {
  const { database, caller, request, headers } = call
  const hashed = database.prepare('SELECT password FROM passwordAccesses WHERE uuid = ?').get(accessUuid) as
    | { password: string }
    | undefined
  await attempt(call, `access ${accessUuid}`, async forgive => {
    if (!(await isPasswordRight(password, hashed?.password))) throw new TavrikError('PASSWORD_MISMATCH')
    forgive()
  })
  const access = findUnlocked(database, { accessUuid })
  if (!access) throw new TavrikError('NOT_FOUND')
  // The new token takes the place of the old one, so it stands for the same person, and both end together.
  const former = database.prepare('SELECT coalesce(suite, name) AS suite FROM sessions WHERE id = ?')
  const { suite } = (former.get(caller.sessionId ?? 0) ?? {}) as { suite?: string }
  const token = openSession(database, {
    userId: caller.user?.id,
    accessUuid,
    device: request.headers.get('user-agent') ?? '',
    ...(suite !== undefined && { suite }),
  })
  headers.append('set-cookie', tokenCookie(token, call))
  return {
    token,
    access: {
      uuid: accessUuid,
      name: access.providerData?.name ?? '',
      resourceType: 'List',
      resourceId: access.resourceId,
      roleId: access.roleId,
    },
  }
}
