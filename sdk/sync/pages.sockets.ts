/** What the store has no part in: it is passed on to the pages. */
import { defineSocketHandlers } from '../interfaces'

/**
 * The ids are renamed to what pages go by: the workspaceId or listId of a broadcast becomes id,
 * and listEntryUuid becomes uuid, next to the listId that an entry needs as well. The message goes
 * through as it came.
 */
export default defineSocketHandlers(({ emitEvent }) => ({
  'socket::broadcast::workspace': ({ workspaceId: id, data: message }) =>
    emitEvent({ name: 'broadcastMessage', resource: 'WORKSPACE', identifiers: { id }, message }),
  'socket::broadcast::list': ({ listId: id, data: message }) =>
    emitEvent({ name: 'broadcastMessage', resource: 'LIST', identifiers: { id }, message }),
  'socket::broadcast::entry': ({ listId, listEntryUuid: uuid, data: message }) =>
    emitEvent({ name: 'broadcastMessage', resource: 'LIST_ENTRY', identifiers: { listId, uuid }, message }),
  reconnected: () => emitEvent({ name: 'reconnectSucceeded' }),
  disconnected: () => emitEvent({ name: 'reconnectFailed' }),
  // Only the type of the error and its data are handed on, no other field of the event.
  error: ({ workerErrorType, data }) => emitEvent({ name: 'workerError', workerErrorType, data }),
}))
