import type { AllId } from '#contract/define'
import type { DocumentVersion, SentVersion } from '#contract/documents'
import { toBase64 } from '#shared/documents/base64'
import type { ReadContext } from '../rights/rights'
import { type AnyCall, defineRoutes } from '../routes'
import type { aboutDocuments } from './answers'
import { requireDocument } from './documents'
import { readDocument } from './reading'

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

const read = (call: AnyCall & { path: { workspaceId: AllId } }, name: keyof typeof aboutDocuments) =>
  readDocument(
    call.runtime,
    call.caller,
    name,
    { workspaceId: getReadable(call) },
    call.request.headers.get('accept') ?? undefined,
  )

export default defineRoutes({
  'GET documents/:workspaceId': call => read(call, 'documents/content') as Promise<{ content: Uint8Array }>,
  'PUT documents/:workspaceId': ({ act, path, body }) =>
    act('UPDATE_DOCUMENT', { workspaceId: Number(path.workspaceId) }, body),
  'GET documents/:workspaceId/versions': call => read(call, 'documents/versions') as Promise<DocumentVersion[]>,
  'POST documents/:workspaceId/versions/:uuid': ({ act, path, body }) =>
    act('CREATE_DOCUMENT_VERSION', named(path), body).then(asSent),
  'PUT documents/:workspaceId/versions/:uuid': ({ act, path, body }) =>
    act('UPDATE_DOCUMENT_VERSION', named(path), body).then(asSent),
  'DELETE documents/:workspaceId/versions/:uuid': ({ act, path }) =>
    act('DEPRECATE_DOCUMENT_VERSION', named(path), {}).then(asSent),
})
