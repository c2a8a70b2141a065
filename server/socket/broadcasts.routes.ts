/** Passed on to all who see the place, and kept nowhere. Whoever may not write there has nothing to announce. */
import { TavrikError } from '#shared/errors/errors'
import { getVisibleList, readSeen } from '../entries/visible-list'
import { getId } from '../lists/records'
import { listTarget, requireRight, workspaceTarget } from '../rights/rights'
import { defineRoutes } from '../routes'
import type { Caller } from '../runtime'

const maxMessageLength = 10_000

/** Who sends it is for the session to say, not for the message. */
function signed({ body, caller }: { body: object; caller: Caller }): object {
  return { ...checked(body), userId: caller.user?.id ?? null }
}

function checked(message: object): object {
  if (typeof message !== 'object' || message === null || JSON.stringify(message).length > maxMessageLength)
    throw new TavrikError('API_VALIDATION_FAILED', 'No short message')
  return message
}

export default defineRoutes({
  'PUT workspaces/:workspaceAllId/broadcast'(call) {
    const workspaceId = getId(call.database, 'workspaces', call.path.workspaceAllId)
    requireRight(call, workspaceTarget(workspaceId), 'createWorkspaceActivities')
    const message = { messagetype: 'broadcast', modelName: 'workspace', workspaceId, data: signed(call) } as const
    call.tell.viewers('WORKSPACE', { id: workspaceId }, message)
  },
  'PUT lists/:listAllId/broadcast'(call) {
    const listId = getId(call.database, 'lists', call.path.listAllId)
    requireRight(call, listTarget(listId), 'createListActivities')
    const message = { messagetype: 'broadcast', modelName: 'list', listId, data: signed(call) } as const
    call.tell.viewers('LIST', { id: listId }, message)
  },
  'PUT lists/:listAllId/entries/:entryAllId/broadcast'(call) {
    const { database, path } = call
    const listId = getId(database, 'lists', path.listAllId)
    requireRight(call, listTarget(listId), 'createListActivities')
    const { uuid } = getVisibleList(call, listId).getEntry(String(path.entryAllId))
    const about = { listId, listEntryUuid: uuid }
    const message = { messagetype: 'broadcast', modelName: 'entry', ...about, data: signed(call) } as const
    call.tell.viewers('LIST', { id: listId }, caller => readSeen({ database, caller }, { listId, uuid }) && message)
  },
})
