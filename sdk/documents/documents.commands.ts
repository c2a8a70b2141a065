/** Keeps a copy of each document here: both sides say what they have, and the other one sends the rest. */
import { isEqual } from 'es-toolkit'
import { maxStateVectors, type StateVectors } from '#contract/socket'
import { isWorkspaceDocument } from '#shared/lists/resource-types'
import { defineCommands } from '../interfaces'
import { takeWorkspaces } from '../storage/merge'
import { askUntilCurrent } from '../storage/overtaken'
import { placeOf } from '../storage/state'
import { inBackground } from '../sync/in-background'
import { oneAtATime } from '../sync/one-at-a-time'
import { loadLibrary } from './copies'
import { whenCopiesMatter } from './open-documents'

export default defineCommands(collaborators => {
  const { inMemoryDb, documentCopies, openDocuments, SocketService, tavrikFetch } = collaborators

  /** Nothing while the person's workspaces are not known. */
  const findIds = () =>
    inMemoryDb
      .getData()
      .get('WORKSPACES_WITH_LISTS', {})
      ?.flatMap(workspace => (isWorkspaceDocument(workspace) && !workspace.deprecated_at ? workspace.id : []))

  /** What can be read of each. */
  async function readCopies(): Promise<{ workspaceId: number; content: Uint8Array }[]> {
    const { joinUpdates, isReadable, emptyContent } = await loadLibrary()
    return Promise.all(
      (await documentCopies.getIds()).map(async workspaceId => {
        const updates = (await documentCopies.read(workspaceId)).filter(isReadable)
        return { workspaceId, content: updates.length > 1 ? joinUpdates(updates) : (updates[0] ?? emptyContent) }
      }),
    )
  }

  async function sendDocumentStateVectors(): Promise<null> {
    await inMemoryDb.initialLoad
    // It is done again whenever the connection is back.
    if (!findIds()?.length || !SocketService.isOnline()) return null
    const { stateVectorOf } = await loadLibrary()
    const stateVectors = (await readCopies()).slice(0, maxStateVectors).map(({ workspaceId, content }) => ({
      workspaceId,
      stateVector: stateVectorOf(content),
    }))
    // What is written after the answer must be heard.
    SocketService.joinRoomsForMe()
    SocketService.write({ messagetype: 'push', modelName: 'documentStateVectors', data: { stateVectors } })
    return null
  }

  const syncDocuments = oneAtATime(async () => {
    for (const workspaceId of await documentCopies.getIds())
      if (findIds()?.includes(workspaceId) === false) await documentCopies.remove(workspaceId)
    return sendDocumentStateVectors()
  })

  function pushDocumentUpdate({ workspaceId, update }: { workspaceId: number; update: object }): null {
    SocketService.write({
      messagetype: 'push',
      modelName: 'document',
      data: { workspaceId, update: update as Uint8Array },
    })
    return null
  }

  let knownIds: number[] | undefined
  inMemoryDb.onChange((changes, { isFromDevice }) => {
    if (!changes.some(({ resource }) => placeOf(resource).home === 'WORKSPACES_WITH_LISTS')) return
    const before = knownIds ?? []
    knownIds = findIds()?.toSorted()
    if (!isFromDevice && knownIds && !isEqual(before, knownIds))
      inBackground(() => whenCopiesMatter(collaborators).then(syncDocuments))
  })

  return {
    syncDocuments,
    sendDocumentStateVectors,
    pushDocumentUpdate,
    async syncWorkspacesWithListsAndDocuments() {
      const token = inMemoryDb.getData().get('ACCESS_TOKEN', {})
      const workspaces = await askUntilCurrent(inMemoryDb, ['WORKSPACES_WITH_LISTS'], () =>
        tavrikFetch('GET users/me/workspacesWithLists'),
      )
      await inMemoryDb.update(step => step.get('ACCESS_TOKEN', {}) === token && takeWorkspaces(step, workspaces))
      return syncDocuments()
    },
    /** The copies hold only what the server once had: it lacks some of that when it was set back to a backup. */
    async receiveDocumentStateVectors({ stateVectors }) {
      const had = new Map(
        (stateVectors as StateVectors['stateVectors']).map(({ workspaceId, stateVector }) => [
          workspaceId,
          stateVector,
        ]),
      )
      const { lackedBy, isEmpty } = await loadLibrary()
      for (const { workspaceId, content } of await readCopies()) {
        // Of those that it does not name the user has lost sight.
        if (!had.has(workspaceId) || !findIds()?.includes(workspaceId)) continue
        const update = lackedBy(had.get(workspaceId), content)
        if (!isEmpty(update)) pushDocumentUpdate({ workspaceId, update })
      }
      return null
    },
    async updateLocalDocument({ workspaceId, update }) {
      if (!inMemoryDb.getData().get('CURRENT_USER', {})) return null
      const kept = documentCopies.keep(workspaceId, update as Uint8Array)
      const opened = await openDocuments.find(workspaceId)
      const hadGaps = opened?.hasGaps()
      opened?.add(update as Uint8Array)
      await kept
      // Not again when the answer has changed nothing.
      if (opened?.hasGaps() && !hadGaps) inBackground(sendDocumentStateVectors)
      return null
    },
  }
})
