import { sortBy } from 'es-toolkit'
import type { LoadParamsOf } from '#contract/define'
import { hasAllId } from '#contract/lists'
import type { ListView, UserView } from '#contract/views'
import { TavrikError } from '#shared/errors/errors'
import { bySortOrder, isSeenBy } from '#shared/views/order'
import { isUserViewType, viewTypes } from '#shared/views/view-types'
import { type Collaborators, defineLoaders, type LoadersByResource } from '../interfaces'
import { showAtOnce } from '../storage/show-at-once'
import { readLive, takeSome } from '../storage/take-views'
import { makeLoadAll } from './views.sources'

function found<View>(view: View | undefined): View {
  if (!view) throw new TavrikError('NOT_FOUND', 'View not found')
  return view
}

function makeListViewLoaders(collaborators: Collaborators): LoadersByResource {
  const { inMemoryDb, optimisticState, tavrikFetch } = collaborators
  const loadAll = makeLoadAll(collaborators)
  const getUser = () => optimisticState.getData().get('CURRENT_USER', {})
  const show = (views: ListView[] = []) => bySortOrder(views.filter(view => isSeenBy(view, getUser())))
  const load = async ({ listId }: { listId: number }) =>
    show(
      await loadAll('VIEWS', { listId }, () =>
        tavrikFetch('GET users/me/lists/:listAllId/views', { listAllId: listId }),
      ),
    )

  async function findPreferred(listId: number, wish: LoadParamsOf<'VIEWS', 'loadPreferred'>): Promise<ListView> {
    const { similarViewAllId, autoCreatePreferredViewType } = wish
    const type = wish.viewType === undefined || wish.viewType === 'any' ? undefined : Number(wish.viewType)
    const lastUsedUuid = optimisticState.getData().get('LAST_USED_VIEW_UUID_PER_LIST', { listId })
    const held = show(readLive(optimisticState.getData(), 'VIEWS', { listId }))
    const named = held.filter(view => similarViewAllId !== undefined && hasAllId(view, similarViewAllId))
    const ranked = [...named, ...held.filter(({ uuid }) => uuid === lastUsedUuid)]
    const here = [...ranked, ...held].find(view => view.type === type) ?? ranked[0]
    // A view that a link names may be newer than this copy.
    const isAnswer =
      (similarViewAllId === undefined || named.length > 0) &&
      (type === undefined || here?.type === type || !autoCreatePreferredViewType)

    if (here && isAnswer && inMemoryDb.isListAvailableOffline({ listId })) {
      // For the person's other devices. Nothing depends on it.
      if (here.id && getUser())
        tavrikFetch('PUT users/me/lists/:listAllId/views/preferred', { viewId: here.id }, { listAllId: listId }).catch(
          () => {},
        )
      return here
    }
    try {
      const close = similarViewAllId ?? (type === undefined ? lastUsedUuid : undefined)
      const view = await tavrikFetch('GET users/me/lists/:listAllId/views/preferred', {
        ...wish,
        similarViewAllId: close,
        listAllId: listId,
      })
      await showAtOnce(inMemoryDb, step => takeSome(step, 'VIEWS', { listId }, [view]), { staysInMemory: true })
      return optimisticState.getData().get('VIEW', { listId, uuid: view.uuid }) ?? view
    } catch (error) {
      const standIn = here ?? held[0]
      if (standIn) return standIn
      throw error
    }
  }

  return {
    VIEWS: {
      load,
      async loadPreferred({ listId }, wish) {
        await optimisticState.initialLoad
        await inMemoryDb.ensureListStateIsLoaded({ listId })
        const view = await findPreferred(listId, wish)
        // Guests come to a form by a link of its own, and to the list for its entries.
        if (view.type === viewTypes.FORM && !getUser()) return view
        await showAtOnce(inMemoryDb, step => step.set('LAST_USED_VIEW_UUID_PER_LIST', { listId }, view.uuid), {
          forcePersist: true,
        })
        return view
      },
    },
    VIEW: { load: async ({ listId, uuid }) => found((await load({ listId })).find(view => view.uuid === uuid)) },
  }
}

function makeWorkspaceViewLoaders(collaborators: Collaborators): LoadersByResource {
  const { optimisticState, tavrikFetch } = collaborators
  const loadAll = makeLoadAll(collaborators)
  const load = async ({ workspaceId }: { workspaceId: number }) =>
    bySortOrder(
      await loadAll('WORKSPACE_VIEWS', { workspaceId }, () =>
        tavrikFetch('GET workspaces/:workspaceAllId/views', { workspaceAllId: workspaceId }),
      ),
    )
  return {
    WORKSPACE_VIEWS: {
      load,
      async loadPreferred(workspace) {
        const views = await load(workspace)
        const lastUsedUuid = optimisticState.getData().get('LAST_USED_VIEW_UUID_PER_WORKSPACE', workspace)
        return views.find(({ uuid }) => uuid === lastUsedUuid) ?? views[0] ?? null
      },
      loadUsingAllId: async (workspace, { viewAllId }) =>
        found((await load(workspace)).find(view => hasAllId(view, viewAllId))),
    },
    WORKSPACE_VIEW: {
      load: async ({ workspaceId, uuid }) => found((await load({ workspaceId })).find(view => view.uuid === uuid)),
    },
  }
}

function makeUserViewLoaders({ inMemoryDb, optimisticState, tavrikFetch }: Collaborators): LoadersByResource {
  async function load(): Promise<UserView[]> {
    await optimisticState.initialLoad
    const views = readLive(optimisticState.getData(), 'USER_VIEWS', {}) ?? []
    return sortBy(bySortOrder(views.filter(({ type }) => isUserViewType(type))), [
      ({ isPublic }) => Number(Boolean(isPublic)),
    ])
  }
  function choose(views: readonly UserView[], viewType: number | undefined): UserView | undefined {
    const fitting = views.filter(({ type }) => viewType === undefined || type === viewType)
    const lastUsedUuid = optimisticState.getData().get('LAST_USED_USER_VIEW_UUID', {})
    return fitting.find(({ uuid }) => uuid === lastUsedUuid) ?? fitting[0]
  }
  return {
    USER_VIEWS: {
      load,
      async loadUsingAllId(_, { viewAllId }) {
        await optimisticState.initialLoad
        const held = Object.values(optimisticState.getData().get('USER_VIEWS', {}) ?? {}).find(view =>
          hasAllId(view, viewAllId),
        )
        return held ?? tavrikFetch('GET users/me/views/:viewAllId', { viewAllId })
      },
      loadPreferred: async (_, { viewType }) =>
        choose(await load(), viewType) ?? choose(await tavrikFetch('GET users/me/views'), viewType) ?? null,
      loadPreferredOrCreate: async (_, { viewType }) =>
        choose(await load(), viewType) ?? tavrikFetch('GET users/me/views/preferred', { viewType }),
    },
    CURRENT_USER: {
      loadUserCalendarView: () => tavrikFetch('GET users/me/calendar/preferred'),
      loadUserTagsView: () => tavrikFetch('GET users/me/views/tags/preferred'),
      loadUserAssignmentsView: () => tavrikFetch('GET users/me/views/user-assignments/preferred'),
      async loadAllListViews(_, { viewType }) {
        await inMemoryDb.initialLoad
        const views = inMemoryDb.isIndexedDBSupported()
          ? ((await inMemoryDb.device.getAll('listViews')) as ListView[])
          : []
        return views.filter(
          ({ type, deprecated_at }) => !deprecated_at && (viewType === undefined || type === viewType),
        )
      },
    },
  }
}

export default defineLoaders(collaborators => ({
  ...makeListViewLoaders(collaborators),
  ...makeWorkspaceViewLoaders(collaborators),
  ...makeUserViewLoaders(collaborators),
}))
