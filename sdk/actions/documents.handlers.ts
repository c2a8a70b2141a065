import type { DocumentVersion, SentVersion } from '#contract/documents'
import { fromBase64 } from '#shared/documents/base64'
import { textEllipsis } from '#shared/formats/entries'
import { loadLibrary } from '../documents/copies'
import { updateOf } from '../documents/open-documents'
import { emitVersionEvent } from '../documents/versions'
import { type Data, type DataStep, defineHandlers } from '../interfaces'
import { inBackground } from '../sync/in-background'

const failed =
  (what: string) =>
  (data: Data, { identifiers }: { identifiers: { workspaceId: number } }) => ({
    translateId: `STORE.ERROR_MESSAGES.${what}_FAILED`,
    translateValues: { name: data.get('WORKSPACE', { id: identifiers.workspaceId })?.name ?? textEllipsis },
  })
const read = (sent: SentVersion): DocumentVersion => ({ ...sent, snapshot: fromBase64(sent.snapshot) })

export default defineHandlers(collaborators => {
  const ofVersion = (what: string, isNew = false) => ({
    merge: (_: DataStep, version: DocumentVersion) => emitVersionEvent(collaborators, isNew, version),
    getErrorMessage: failed(`${what}_DOCUMENT_VERSION`),
  })
  return {
    UPDATE_DOCUMENT: {
      // Whoever reads the document finds it in the queue.
      optimistic() {},
      optimisticServerResponse: () => null,
      async save({ askQuietly, identifiers, payload }) {
        await askQuietly('PUT documents/:workspaceId', payload, identifiers)
        // Before it leaves the queue. A copy that misses it after all gets it from the server.
        inBackground(() =>
          collaborators.command('updateLocalDocument', { ...identifiers, update: fromBase64(payload.update) }),
        )
        return null
      },
      /** Of one that is archived, or not shared with the user any more, nobody here knows the name. */
      getErrorMessage: (data, action) =>
        data.get('WORKSPACE', { id: action.identifiers.workspaceId })
          ? failed('UPDATE_DOCUMENT')(data, action)
          : { translateId: 'STORE.ERROR_MESSAGES.DOCUMENT_GONE' },
      // With what was typed since: that waits behind it.
      async readTyped({ identifiers: { workspaceId } }) {
        const { joinUpdates, readTyped } = await loadLibrary()
        const { getQueued, typed } = collaborators.openDocuments
        return readTyped(joinUpdates([...getQueued(workspaceId).map(updateOf), ...typed.get(workspaceId)]))
      },
    },
    CREATE_DOCUMENT_VERSION: {
      ...ofVersion('SAVE', true),
      save: ({ askQuietly, identifiers, payload }) =>
        askQuietly('POST documents/:workspaceId/versions/:uuid', payload, identifiers).then(read),
    },
    UPDATE_DOCUMENT_VERSION: {
      ...ofVersion('SAVE'),
      save: ({ askQuietly, identifiers, payload }) =>
        askQuietly('PUT documents/:workspaceId/versions/:uuid', payload, identifiers).then(read),
    },
    DEPRECATE_DOCUMENT_VERSION: {
      ...ofVersion('DEPRECATE'),
      save: ({ askQuietly, identifiers }) =>
        askQuietly('DELETE documents/:workspaceId/versions/:uuid', identifiers).then(read),
    },
  }
})
