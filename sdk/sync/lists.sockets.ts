/**
 * Somebody changed a list or workspace. What is kept here is brought up to date; of other lists pages hear that they may be
 * outdated, and the one that shows the list asks what has changed.
 */
import { defineSocketHandlers } from '../interfaces'
import { inBackground } from './in-background'

export default defineSocketHandlers(({ inMemoryDb, synchronization, merge, emitEvent, command, tavrikFetch }) => {
  const follow =
    (name: string, synchronize: (list: { listId: number }) => void) =>
    ({ listIdentifier: listId }: { listIdentifier: number }): void => {
      if (inMemoryDb.isListAvailableOffline({ listId })) synchronize({ listId })
      else emitEvent({ name: 'legacyEvent', args: [`tavrik-${name}-might-be-outdated`, { listId }] })
    }

  return {
    'socket::sync::entries': follow('entries', list => synchronization.eventuallySynchronizeListEntries(list)),
    'socket::sync::elements': follow('elements', list => synchronization.eventuallyTriggerListSynchronization(list)),
    'socket::push::lists': ({ data, user }) => inBackground(() => merge.onListsArrived({ lists: [data], ...(user && { user }) })),
    'socket::push::workspace': ({ data, action, user }) =>
      inBackground(async () => {
        const id = data.id as number
        const isComplete = data.lists || action === 'delete'
        const lists = isComplete ? data.lists : await tavrikFetch('GET workspaces/:workspaceAllId/lists', { workspaceAllId: id })
        await inMemoryDb.update(step => step.set('WORKSPACE', { id }, action === 'delete' ? null : { ...data, lists: lists ?? [] }), user && { user })
      }),
    'socket::push::categories-sort-order': ({ data, user }) =>
      inBackground(async () => {
        const { listId, elementId } = data
        await inMemoryDb.ensureListStateIsLoaded({ listId })
        await inMemoryDb.update(step => step.set('CATEGORY_SORT_ORDER', { listId, elementId }, data), user && { user })
      }),
    'socket::sync::workspaces': () => inBackground(() => command('syncAllUserResources', undefined)),
    'socket::sync::organization'({ organizationId }) {
      if (Number.isFinite(organizationId)) emitEvent({ name: 'legacyEvent', args: ['tavrik-organization-changed', organizationId] })
      else console.warn('Invalid organization socket update')
    },
  }
})
