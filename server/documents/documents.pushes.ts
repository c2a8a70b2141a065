/** A device says what it has of each document, and hears what it lacks and what the server has. */

import { checked } from '#contract/check'
import { documentStateVector, documentUpdate } from '#contract/documents'
import { maxStateVectors } from '#contract/socket'
import { toBase64 } from '#shared/documents/base64'
import { isEmpty } from '#shared/documents/content'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceDocument } from '#shared/lists/resource-types'
import { nextRound } from '../core/pieces'
import { turns } from '../core/turns'
import { readWorkspacesWithLists } from '../lists/workspaces'
import { log } from '../log'
import { findRight, workspaceTarget } from '../rights/rights'
import type { Caller } from '../runtime'
import { defineService } from '../service'
import { definePushes, type PushCall } from '../socket/client-pushes'
import { readingOutside, requireDocument } from './documents'
import { presence } from './presence'
import { findLack } from './reading'

const maxPresenceBytes = 100_000

/** Each person's devices are answered one after the other. Of those that wait only the last one is: the others ask again. */
const comparing = defineService(({ own }) => {
  let isEnded = false
  const waiting = new Map<unknown, (() => Promise<void>) | undefined>()
  own(() => {
    isEnded = true
  })
  return {
    async begin({ user, sessionId }: Caller, answer: () => Promise<void>): Promise<void> {
      const whose = `${user?.id} ${sessionId}`
      const isRunning = waiting.has(whose)
      waiting.set(whose, answer)
      if (isRunning) return
      for (let next = waiting.get(whose); next && !isEnded; next = waiting.get(whose)) {
        waiting.set(whose, undefined)
        await next().catch(error => {
          // What a device got wrong itself is nothing for the log: it could fill it.
          if (!(error instanceof TavrikError)) log('What a device lacks of its documents', error)
        })
      }
      waiting.delete(whose)
    },
  }
})

type Call = PushCall<'documentStateVectors'>
async function tellLacking(call: Call, had: ReadonlyMap<number, Uint8Array>): Promise<void> {
  const { runtime, database, caller, reply } = call
  const ids = readWorkspacesWithLists(database, caller).flatMap(workspace =>
    isWorkspaceDocument(workspace) ? workspace.id : [],
  )
  const stateVectors: { workspaceId: number; stateVector: Uint8Array }[] = []
  for (const workspaceId of ids) {
    // Others have their turn between two documents.
    await nextRound()
    if (!database.isOpen || !findRight(call, workspaceTarget(workspaceId))) continue
    const { update, stateVector } = await findLack(runtime, caller, { workspaceId, stateVector: had.get(workspaceId) })
    // Also that there is nothing yet is news: from then on it opens without a connection.
    if (!isEmpty(update) || !had.has(workspaceId))
      reply({ messagetype: 'push', modelName: 'document', data: { workspaceId, update } })
    stateVectors.push({ workspaceId, stateVector })
  }
  reply({ messagetype: 'push', modelName: 'documentStateVectors', data: { stateVectors } })
}

export default definePushes({
  documentStateVectors(call) {
    const { stateVectors } = checked(call.message.data, { stateVectors: { type: 'array', max: maxStateVectors } })
    const sent = stateVectors.map(each => checked(each, documentStateVector))
    const had = new Map(sent.map(({ workspaceId, stateVector }) => [workspaceId, stateVector as Uint8Array]))
    comparing(call.runtime).begin(call.caller, () => tellLacking(call, had))
  },

  document(call) {
    const { runtime, caller, message, reply } = call
    const { workspaceId, update } = checked(message.data, documentUpdate)
    turns(runtime)
      .wait(caller)
      // Others have theirs between two documents.
      .then(nextRound)
      .then(() => {
        return runtime.actAs(caller)('UPDATE_DOCUMENT', { workspaceId }, { update: toBase64(update as Uint8Array) })
      })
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
    if (message.data.update.length > maxPresenceBytes)
      throw new TavrikError('API_VALIDATION_FAILED', 'No short message')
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
