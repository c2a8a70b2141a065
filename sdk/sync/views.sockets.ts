/*
 * Writes pushed views and filters into the in-memory store. The handlers work inside inBackground
 * and pass the data to takeSome within one update; those for a list or workspace first wait until
 * its state is loaded. Both kinds that belong to a list share followInList, which also emits
 * resourceChanged for additions if the list is not available offline.
 */
import type { User } from '#contract/users'
import { defineSocketHandlers } from '../interfaces'
import { type MemberOf, takeSome } from '../storage/take-views'
import { inBackground } from './in-background'

interface Pushed<T> {
  data: T[]
  action?: string
  user?: User
}

export default defineSocketHandlers(({ inMemoryDb, emitEvent }) => {
  const followInList =
    <Name extends 'VIEWS' | 'LIST_FILTERS'>(resource: Name) =>
    ({ listIdentifier: listId, data, action, user }: Pushed<MemberOf<Name>> & { listIdentifier: number }) =>
      inBackground(async () => {
        if (action === 'activate') return
        await inMemoryDb.ensureListStateIsLoaded({ listId })
        // Has to be read before the update: afterwards the pushed records could be found in
        // memory, and only action 'create' would still mark one as new.
        const held = inMemoryDb.getData().get(resource as 'VIEWS', { listId })
        await inMemoryDb.update(step => takeSome(step, resource, { listId } as never, data), { user })
        // Of a list that is not kept here, what is new to memory counts as just read: that these are new to people is
        // said here.
        const added = data.filter(({ uuid, deprecated_at }) => !deprecated_at && (action === 'create' || !held?.[uuid]))
        // Deprecated records are not in added, even with action 'create', so a push of nothing
        // else emits no event.
        if (added.length && !inMemoryDb.isListAvailableOffline({ listId })) {
          emitEvent({ name: 'resourceChanged', resource, identifiers: { listId }, changes: { added } })
        }
      })

  return {
    'socket::push::views': followInList('VIEWS'),
    'socket::push::filters': followInList('LIST_FILTERS'),
    'socket::push::workspaceViews': ({ workspaceIdentifier: workspaceId, data }) =>
      inBackground(async () => {
        await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId })
        await inMemoryDb.update(step => takeSome(step, 'WORKSPACE_VIEWS', { workspaceId }, data))
      }),
    'socket::push::userViews': ({ data }) =>
      inBackground(() => inMemoryDb.update(step => takeSome(step, 'USER_VIEWS', {}, data))),
  }
})
