/**
 * What editors ask. What somebody types is a change like any other: it waits in the queue, also across restarts and a
 * lost session, until the server has it or its user drops it. Keystrokes join the action that waits, so that an hour
 * without a connection is one change.
 */
import type { ActionObject } from '#contract/define'
import type { DispatchedAction } from '#contract/store'
import { toBase64 } from '#shared/documents/base64'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { ownerOf } from '../host/owner'
import { defineCommands } from '../interfaces'
import { inBackground } from '../sync/in-background'
import { oneAtATime } from '../sync/one-at-a-time'
import { loadLibrary } from './copies'
import { recordOf, updateOf } from './open-documents'

function makeAction(workspaceId: number, update: Uint8Array): DispatchedAction {
  const action: ActionObject<'UPDATE_DOCUMENT'> = {
    action: 'UPDATE_DOCUMENT',
    identifiers: { workspaceId },
    payload: { update: toBase64(update) },
  }
  return { ...(action as unknown as ActionObject), uuid: createUUID() }
}

export default defineCommands(
  ({ settings, inMemoryDb, optimisticState, documentCopies, openDocuments, tavrikFetch, SocketService, emitEvent }) => {
    const getUserId = () => inMemoryDb.getData().get('CURRENT_USER', {})?.id

    async function queue(workspaceId: number, update: Uint8Array): Promise<void> {
      const { joinUpdates } = await loadLibrary()
      const last = openDocuments.getQueued(workspaceId).at(-1)
      if (
        last &&
        (await optimisticState.amendAction({
          uuid: last.uuid,
          payload: { update: toBase64(joinUpdates([updateOf(last), update])) },
        }))
      )
        return
      await optimisticState.dispatch(makeAction(workspaceId, update))
    }

    const queueTyped = oneAtATime(async () => {
      const { joinUpdates } = await loadLibrary()
      for (const workspaceId of openDocuments.typed.getIds()) {
        const taken = openDocuments.typed.get(workspaceId)
        if (!taken.length) continue
        await queue(workspaceId, joinUpdates([...taken]))
        openDocuments.typed.remove(workspaceId, taken)
      }
    })

    return {
      async getDocument({ workspaceId }) {
        const found = await openDocuments.find(workspaceId)
        if (!found) {
          const userId = getUserId()
          const { content } = await tavrikFetch.inMessagePack('GET documents/:workspaceId', { workspaceId })
          if (userId === getUserId()) inBackground(() => documentCopies.keep(workspaceId, content))
          const opened = await openDocuments.open(workspaceId)
          opened.add(content)
        }
        const { isEmpty } = await loadLibrary()
        return recordOf(workspaceId, await openDocuments.open(workspaceId), isEmpty)
      },
      async getDocuments() {
        const { openContent, isReadable, isEmpty } = await loadLibrary()
        const read = async (workspaceId: number) => {
          const waiting = openDocuments.getQueued(workspaceId).map(updateOf)
          const updates = [...waiting, ...openDocuments.typed.get(workspaceId)]
          const known = [...(await documentCopies.read(workspaceId)), ...updates]
          return recordOf(workspaceId, openContent(known.filter(isReadable)), isEmpty)
        }
        return Promise.all((await documentCopies.getIds()).map(read))
      },
      async updateDocument(params) {
        const { workspaceId, userUuid } = params
        const update = params.update as Uint8Array
        if (userUuid && userUuid !== inMemoryDb.getData().get('CURRENT_USER', {})?.uuid) {
          await optimisticState.dispatch(makeAction(workspaceId, update), ownerOf({ uuid: userUuid }, settings))
          return null
        }
        const userId = getUserId()
        const opened = await openDocuments.open(workspaceId)
        if (userId !== getUserId()) throw new TavrikError('UNAUTHENTICATED')
        let news: Uint8Array
        let hasAdded: boolean
        try {
          news = opened.findNews(update)
          hasAdded = opened.add(update) !== undefined
        } catch (error) {
          openDocuments.forget(workspaceId)
          throw new TavrikError(
            'API_VALIDATION_FAILED',
            `This is no part of a document: ${TavrikError.from(error).message}`,
          )
        }
        // An editor may hand in the whole text, also for those who only read.
        if (hasAdded || opened.hasGaps()) {
          openDocuments.typed.add(workspaceId, opened.hasGaps() ? update : news)
          // For the other windows here. To the one that wrote it, it is nothing new.
          emitEvent({ name: 'legacyEvent', args: [`tavrik-document-update-${workspaceId}`, { workspaceId, update }] })
        }
        if (openDocuments.typed.getIds().length) await queueTyped()
        return null
      },
      broadcastAwarenessUpdate({ workspaceId, update }) {
        if (SocketService.isOnline())
          SocketService.write({
            messagetype: 'push',
            modelName: 'documentAwareness',
            data: { workspaceId, update: update as Uint8Array },
          })
        return null
      },
    }
  },
)
