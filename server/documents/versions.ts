import type { IdentifiersFor } from '#contract/define'
import type { DocumentVersion } from '#contract/documents'
import { TavrikError } from '#shared/errors/errors'
import type { ActionCall, ResourceChange } from '../action'
import { table } from '../core/table'
import type { WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { requireDocument } from './documents'

type VersionIdentifiers = IdentifiersFor<'DOCUMENT_VERSION'>

export const versions = table<DocumentVersion>('documentVersions')

export const findVersion = (
  database: Database,
  { workspaceId, uuid }: VersionIdentifiers,
): DocumentVersion | undefined => versions.findAll(database, 'workspaceId = ? AND uuid = ?', workspaceId, uuid)[0]

export function addVersion(
  { database, user, now }: Pick<ActionCall<'CREATE_DOCUMENT_VERSION'>, 'database' | 'user' | 'now'>,
  { workspaceId, uuid }: VersionIdentifiers,
  { name = null, snapshot }: Pick<DocumentVersion, 'snapshot'> & Partial<DocumentVersion>,
): { result: DocumentVersion; changes: ResourceChange[] } {
  const after = versions.add(database, {
    uuid,
    workspaceId,
    name,
    snapshot,
    created_by: user.id,
    created_at: now,
    updated_at: now,
  })
  return { result: after, changes: [{ resource: 'DOCUMENT_VERSION', after }] }
}

export function changeVersion(
  call: WriteContext & { identifiers: VersionIdentifiers },
  values: Partial<DocumentVersion>,
): { result: DocumentVersion; changes: ResourceChange[] } {
  const { database, identifiers, now } = call
  requireDocument(call, identifiers.workspaceId, 'updateDocuments')
  const before = findVersion(database, identifiers)
  if (!before || before.deprecated_at) throw new TavrikError('NOT_FOUND', 'There is no such version')
  const after = versions.change(database, before.id as number, { ...values, updated_at: now })
  return { result: after, changes: [{ resource: 'DOCUMENT_VERSION', before, after }] }
}
