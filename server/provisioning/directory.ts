/** One organization as its directory sees it: whoever knows the secret. It reaches nothing beyond that organization. */
import { originProviders } from '#shared/constants/data-model/activities'
import { originOf } from '../accounts/links'
import { makeToken, readToken } from '../accounts/tokens'
import type { ResourceChange } from '../action'
import { organizations } from '../organizations/records'
import type { AnyCall } from '../routes'
import type { Caller, Database } from '../runtime'
import { ScimError } from './scim-error'

export interface Directory {
  call: AnyCall
  database: Database
  organizationId: number
  /** Where a resource is found. */
  locate(type: 'Users' | 'Groups', id: string): string
}
/** As part of a write. */
export interface DirectoryWriteContext {
  database: Database
  caller: Caller
  now: string
}

/** Told once. The former one ends. */
export function issueSecret(database: Database, organizationId: number): string {
  const { name, token, hash } = makeToken()
  database.prepare('INSERT OR REPLACE INTO provisioningSecrets VALUES (?, ?, ?)').run(organizationId, name, hash)
  return token
}
export const withdrawSecret = (database: Database, organizationId: number) =>
  database.prepare('DELETE FROM provisioningSecrets WHERE organizationId = ?').run(organizationId)

/** For an unknown secret, an unknown organization and one without provisioning the answer is the same. */
export function openDirectory(call: AnyCall, organizationId: number): Directory {
  const { database, request } = call
  const { name, fits } = readToken(request.headers.get('authorization')?.replace(/^Bearer\s+/i, '') ?? '')
  const held = database
    .prepare('SELECT hash FROM provisioningSecrets WHERE organizationId = ? AND name = ?')
    .get(organizationId, name) as { hash: string } | undefined
  if (!held || !fits(held.hash) || !organizations.find(database, organizationId)?.scimIsEnabled)
    throw new ScimError(401, undefined, 'The secret does not fit this organization')
  const base = `${originOf(call)}/api/scim/v2/organizations/${organizationId}`
  return { call, database, organizationId, locate: (type, id) => `${base}/${type}/${id}` }
}

/** In one transaction, in the name of the directory. */
export function write<T>(
  { call, database }: Directory,
  change: (writing: DirectoryWriteContext) => { result: T; changes: ResourceChange[] },
) {
  const caller = { origin: { provider: originProviders.scim.id } }
  return call.runtime.writeAs(caller)(({ now }) => change({ database, caller, now }))
}
