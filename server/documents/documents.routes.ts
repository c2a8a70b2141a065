import type { AllId } from '#contract/define'
import type { DocumentVersion, SentVersion } from '#contract/documents'
import { toBase64 } from '#shared/documents/base64'
import type { ReadContext } from '../rights/rights'
import { defineRoutes } from '../routes'
import { readContent, requireDocument } from './documents'
import { versions } from './versions'

function getReadable(call: ReadContext & { path: { workspaceId: AllId } }): number {
  const workspaceId = Number(call.path.workspaceId)
  requireDocument(call, workspaceId, 'getWorkspace')
  return workspaceId
}
const named = ({ workspaceId, uuid }: Record<'workspaceId' | 'uuid', AllId>) => ({
  workspaceId: Number(workspaceId),
  uuid: String(uuid),
})
const asSent = (version: DocumentVersion): SentVersion =>
  version && { ...version, snapshot: toBase64(version.snapshot) }

export default defineRoutes({
  'GET documents/:workspaceId': call => ({ content: readContent(call.database, getReadable(call)) }),
  'PUT documents/:workspaceId': ({ act, path, body }) =>
    act('UPDATE_DOCUMENT', { workspaceId: Number(path.workspaceId) }, body),
  'GET documents/:workspaceId/versions': call =>
    versions.findAll(call.database, 'workspaceId = ? AND deprecated_at IS NULL ORDER BY id DESC', getReadable(call)),
  'POST documents/:workspaceId/versions/:uuid': ({ act, path, body }) =>
    act('CREATE_DOCUMENT_VERSION', named(path), body).then(asSent),
  'PUT documents/:workspaceId/versions/:uuid': ({ act, path, body }) =>
    act('UPDATE_DOCUMENT_VERSION', named(path), body).then(asSent),
  'DELETE documents/:workspaceId/versions/:uuid': ({ act, path }) =>
    act('DEPRECATE_DOCUMENT_VERSION', named(path), {}).then(asSent),
})
