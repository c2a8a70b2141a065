/*
 * Builds the accessor area for documents and their versions. Commands on documents are spread in
 * directly, while versions are reached in two steps: first the workspace, or the workspace and a
 * uuid, then the method. Versions are loaded and followed per workspace, but created, updated and
 * deprecated one at a time.
 */
import type { IdentifiersFor } from '#contract/define'
import type { DocumentUpdate, DocumentVersion } from '#contract/documents'
import { toBase64 } from '#shared/documents/base64'
import type { Blocks, RecordChanges } from './building-blocks'

const makeDocumentAccessors = ({ makeCommands, makeLoader, makeSubscribe, makeActionBuilder }: Blocks) => ({
  ...makeCommands(
    'getDocument',
    'getDocuments',
    'updateDocument',
    'broadcastAwarenessUpdate',
    'syncDocuments',
    'syncWorkspacesWithListsAndDocuments',
  ),
  documentVersions: ({ workspaceId }: IdentifiersFor<'DOCUMENT_VERSIONS_PER_WORKSPACE'>) => ({
    load: makeLoader('load', 'DOCUMENT_VERSIONS_PER_WORKSPACE', { workspaceId }),
    subscribe: makeSubscribe({
      resource: 'DOCUMENT_VERSIONS_PER_WORKSPACE',
      identifiers: { workspaceId },
      transform: ({ changes }) => changes as RecordChanges<DocumentVersion>,
    }),
  }),
  documentVersion: ({ workspaceId, uuid }: IdentifiersFor<'DOCUMENT_VERSION'>) => ({
    // The binary snapshot goes through `toBase64` before it enters the payload. It is written
    // after the other fields, so the payload holds the converted one beside an optional name.
    create: ({ snapshot, ...others }: { snapshot: Uint8Array; name?: string }) =>
      makeActionBuilder({ workspaceId, uuid }, 'CREATE_DOCUMENT_VERSION')({ ...others, snapshot: toBase64(snapshot) }),
    update: makeActionBuilder({ workspaceId, uuid }, 'UPDATE_DOCUMENT_VERSION'),
    deprecate: makeActionBuilder({ workspaceId, uuid }, 'DEPRECATE_DOCUMENT_VERSION'),
  }),
})
export default makeDocumentAccessors

declare module '#client/store' {
  interface AccessorAreas {
    documents: ReturnType<typeof makeDocumentAccessors>
  }
}
declare module '#client/core' {
  // The number is part of the event name, so `tavrik-document-update-7` and
  // `tavrik-document-update-8` are followed separately.
  interface ApplicationEvents {
    /** What was written elsewhere, or in a window here. */
    [name: `tavrik-document-update-${number}`]: [DocumentUpdate]
    [name: `tavrik-awareness-update-${number}`]: [{ update: Uint8Array }]
  }
}
