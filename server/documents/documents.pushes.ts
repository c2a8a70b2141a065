/** A device says what it has of each document, and hears what it lacks and what the server has. */
import { checked } from '#contract/check'
import { documentStateVector, documentUpdate } from '#contract/documents'
import { toBase64 } from '#shared/documents/base64'
import { isEmpty, lackedBy, stateVectorOf } from '#shared/documents/content'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceDocument } from '#shared/lists/resource-types'
import { readWorkspacesWithLists } from '../lists/workspaces'
import { log } from '../log'
import { findRight, workspaceTarget } from '../rights/rights'
import { definePushes } from '../socket/client-pushes'
import { readContent, readingOutside, requireDocument } from './documents'
import { presence } from './presence'

const longestPresence = 100_000

export default definePushes({
  documentStateVectors(call) {
    const { database, caller, message, reply } = call
    const sent = checked(message.data, { stateVectors: { type: 'array' } }).stateVectors.map(each =>
      checked(each, documentStateVector),
    )
    const had = new Map(sent.map(({ workspaceId, stateVector }) => [workspaceId, stateVector as Uint8Array]))
    const ids = readWorkspacesWithLists(database, caller).flatMap(workspace =>
      isWorkspaceDocument(workspace) ? workspace.id : [],
    )
    const stateVectors = ids
      .filter(id => findRight(call, workspaceTarget(id)))
      .map(workspaceId => {
        const content = readContent(database, workspaceId)
        const update = readingOutside(() => lackedBy(had.get(workspaceId), content))
        // Also that there is nothing yet is news: from then on it opens without a connection.
        if (!isEmpty(update) || !had.has(workspaceId))
          reply({ messagetype: 'push', modelName: 'document', data: { workspaceId, update } })
        return { workspaceId, stateVector: stateVectorOf(content) }
      })
    reply({ messagetype: 'push', modelName: 'documentStateVectors', data: { stateVectors } })
  },

  document({ runtime, caller, message, reply }) {
    const { workspaceId, update } = checked(message.data, documentUpdate)
    runtime
      .actAs(caller)('UPDATE_DOCUMENT', { workspaceId }, { update: toBase64(update as Uint8Array) })
      .catch(error => {
        if (!(error instanceof TavrikError)) log('Saving a document', error)
        const known = error instanceof TavrikError ? error : new TavrikError('UNKNOWN_ERROR')
        reply({
          messagetype: 'error',
          incomingMessage: { messagetype: 'push', modelName: 'document', data: { workspaceId } },
          error: known.toRecord(),
        })
      })
  },

  documentAwareness(call) {
    const { runtime, caller, message } = call
    const { workspaceId } = checked(message.data, documentUpdate)
    requireDocument(call, workspaceId, 'getWorkspace')
    if (message.data.update.length > longestPresence) throw new TavrikError('API_VALIDATION_FAILED', 'No short message')
    const update = readingOutside(() =>
      presence(runtime).findOwn(caller.user?.id ?? 0, workspaceId, message.data.update),
    )
    if (!update) return
    const told = { messagetype: 'broadcast', modelName: 'documentAwareness', data: { workspaceId, update } } as const
    runtime.tell.viewers('WORKSPACE', { id: workspaceId }, ({ sessionId }) =>
      sessionId === caller.sessionId ? undefined : told,
    )
  },
})
