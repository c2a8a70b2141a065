/**
 * What editors ask. What somebody types is a change like any other: it waits in the queue, also across restarts and a
 * lost session,
 * until the server has it or he drops it. Keystrokes join the action that waits, so that an hour without a connection
 * is one change.
 */
import type { ActionObject, PayloadOf } from '#contract/define'
import type { QueuedAction } from '#contract/store'
import { fromBase64, toBase64 } from '#shared/documents/base64'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { defineCommands } from '../interfaces'
import { inBackground } from '../sync/in-background'
import { oneAtATime } from '../sync/one-at-a-time'
import { loadLibrary, toDocument } from './copies'

const updateOf = ({ payload }: QueuedAction) => fromBase64((payload as unknown as PayloadOf<'UPDATE_DOCUMENT'>).update)

export default defineCommands(
  ({ inMemoryDb, optimisticState, documentCopies, tavrikFetch, SocketService, emitEvent }) => {
    /**
     * Not in the queue yet. What it could not take, on a full disk say, goes with the next keystroke, which builds on
     * it.
     */
    let typed: readonly { workspaceId: number; userId: number | undefined; update: Uint8Array }[] = []
    const getUserId = () => inMemoryDb.getData().get('CURRENT_USER', {})?.id
    const findTyped = (workspaceId: number) =>
      typed.filter(each => each.workspaceId === workspaceId && each.userId === getUserId())
    const findQueued = (workspaceId: number) =>
      optimisticState
        .getQueue()
        .filter(
          ({ action, identifiers }) =>
            action === 'UPDATE_DOCUMENT' && (identifiers as { workspaceId: number }).workspaceId === workspaceId,
        )

    /** In the order in which an update goes from one place to the next: so it is found in one of them. */
    const readAccepted = async (workspaceId: number) =>
      [...findQueued(workspaceId).map(updateOf), ...(await documentCopies.read(workspaceId))].reverse()
    const readAll = async (workspaceId: number) => [
      ...findTyped(workspaceId).map(({ update }) => update),
      ...(await readAccepted(workspaceId)),
    ]

    async function queue(workspaceId: number, updates: Uint8Array[]): Promise<void> {
      const userId = getUserId()
      const { openContent, joinUpdates, isReadable } = await loadLibrary()
      const opened = openContent((await readAccepted(workspaceId)).filter(isReadable))
      const given = joinUpdates(updates)
      // An editor hands in the whole text when it opens, also for those who only read.
      const added = opened.add(given)
      const update = opened.hasGaps() ? given : added
      if (!update) return
      if (userId !== getUserId()) throw new TavrikError('UNAUTHENTICATED')
      const last = findQueued(workspaceId).at(-1)
      if (
        last &&
        (await optimisticState.amendAction({
          uuid: last.uuid,
          payload: { update: toBase64(joinUpdates([updateOf(last), update])) },
        }))
      )
        return
      const action: ActionObject<'UPDATE_DOCUMENT'> = {
        action: 'UPDATE_DOCUMENT',
        identifiers: { workspaceId },
        payload: { update: toBase64(update) },
      }
      await optimisticState.dispatch({ ...(action as unknown as ActionObject), uuid: createUUID() })
    }

    const queueTyped = oneAtATime(async () => {
      for (const workspaceId of new Set(typed.map(each => each.workspaceId))) {
        const taken = findTyped(workspaceId)
        if (!taken.length) continue
        await queue(
          workspaceId,
          taken.map(({ update }) => update),
        )
        typed = typed.filter(each => !taken.includes(each))
      }
    })

    return {
      async getDocument({ workspaceId }) {
        if (!(await readAll(workspaceId)).length) {
          const userId = getUserId()
          const { content } = await tavrikFetch.inMessagePack('GET documents/:workspaceId', { workspaceId })
          if (userId === getUserId()) inBackground(() => documentCopies.keep(workspaceId, content))
        }
        return (await toDocument(workspaceId, await readAll(workspaceId))).document
      },
      async getDocuments() {
        const withUnsent = async (workspaceId: number) =>
          (await toDocument(workspaceId, await readAll(workspaceId))).document
        return Promise.all(
          (await documentCopies.getAll()).map(copy =>
            findQueued(copy.workspaceId).length ? withUnsent(copy.workspaceId) : copy,
          ),
        )
      },
      async updateDocument(params) {
        const { workspaceId, update } = params as { workspaceId: number; update: Uint8Array }
        const userId = getUserId()
        if (!(await loadLibrary()).isReadable(update))
          throw new TavrikError('API_VALIDATION_FAILED', 'This is no part of a document')
        typed = [...typed, { workspaceId, userId, update }]
        // For the other windows here. To the one that wrote it, it is nothing new.
        emitEvent({ name: 'legacyEvent', args: [`tavrik-document-update-${workspaceId}`, { workspaceId, update }] })
        await queueTyped()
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
