/**
 * Somebody changed a list or workspace. What is kept here is brought up to date; of other lists pages hear that they
 * may be outdated, and the one that shows the list asks what has changed. They hear the same where word of a change may
 * have been missed.
 */
import { reloadEventOf } from '../host/changes'
import { defineSocketHandlers } from '../interfaces'
import { inBackground } from './in-background'

export default defineSocketHandlers(({ inMemoryDb, synchronization, merge, emitEvent, command, tavrikFetch }) => {
  const isKept = (listId: number) => inMemoryDb.isListAvailableOffline({ listId })
  const findNotKept = () => inMemoryDb.getNeededListIds().filter(listId => !isKept(listId))
  const tellOutdated = (name: string, listId: number) =>
    emitEvent({ name: 'legacyEvent', args: [`tavrik-${name}-might-be-outdated`, { listId }] })

  return {
    joined() {
      for (const listId of findNotKept()) {
        tellOutdated('entries', listId)
        for (const resource of ['LIST_ELEMENTS', 'VIEWS'] as const) emitEvent(reloadEventOf(resource, listId))
      }
    },
    /** The person may see more of a list now, less, or nothing. A copy starts over for that. */
    'socket::sync::accesses'() {
      for (const listId of findNotKept()) {
        for (const resource of ['LIST_ELEMENTS', 'LIST_ENTRIES'] as const) emitEvent(reloadEventOf(resource, listId))
        // What a public link allows stands in the list.
        const isForeign = !inMemoryDb.getData().get('LIST', { id: listId })
        if (isForeign)
          emitEvent({
            name: 'resourceChanged',
            resource: 'LIST',
            identifiers: { id: listId },
            changes: { reloadNeeded: true },
          })
      }
    },
    'socket::sync::entries': ({ listIdentifier: listId }) =>
      isKept(listId) ? synchronization.eventuallySynchronizeListEntries({ listId }) : tellOutdated('entries', listId),
    'socket::sync::elements'({ listIdentifier: listId }) {
      if (isKept(listId)) return synchronization.eventuallyTriggerListSynchronization({ listId })
      tellOutdated('elements', listId)
      // Pages remember the fields, also those that don't show the list at this moment.
      emitEvent(reloadEventOf('LIST_ELEMENTS', listId))
    },
    'socket::sync::references': ({ listIdentifier: listId }) =>
      isKept(listId)
        ? synchronization.eventuallyTriggerListSynchronization({ listId })
        : emitEvent(reloadEventOf('LIST_ENTRIES', listId)),
    'socket::push::lists': ({ data, user }) =>
      inBackground(async () => {
        await merge.onListsArrived({ lists: [data], ...(user && { user }) })
        // Its workspace may be on the way, with the list as it was before.
        if (!inMemoryDb.getData().get('WORKSPACE', { id: data.workspaceId }))
          await command('syncAllUserResources', undefined)
      }),
    'socket::push::workspace': ({ data, action, user }) =>
      inBackground(async () => {
        const id = data.id
        const isComplete = data.lists || action === 'delete'
        const lists = isComplete
          ? data.lists
          : await tavrikFetch('GET workspaces/:workspaceAllId/lists', { workspaceAllId: id })
        await inMemoryDb.update(
          step => step.set('WORKSPACE', { id }, action === 'delete' ? null : { ...data, lists: lists ?? [] }),
          user && { user },
        )
      }),
    'socket::push::categories-sort-order': ({ data, user }) =>
      inBackground(async () => {
        const { listId, elementId } = data
        await inMemoryDb.ensureListStateIsLoaded({ listId })
        await inMemoryDb.update(step => step.set('CATEGORY_SORT_ORDER', { listId, elementId }, data), user && { user })
      }),
    'socket::sync::workspaces': () => inBackground(() => command('syncAllUserResources', undefined)),
    'socket::sync::organization'({ organizationId }) {
      if (Number.isFinite(organizationId))
        emitEvent({ name: 'legacyEvent', args: ['tavrik-organization-changed', organizationId] })
      else console.warn('Invalid organization socket update')
    },
  }
})
