/*
 * Builds the store's accessors for the views of lists, of workspaces and of the user, each bound
 * to its identifiers. The plural ones load a whole set, tell of changes to it and can stream it as
 * a complete, ordered array. The singular ones listen to the same set and pick out one view by its
 * uuid. Writing goes through action builders, whose result the caller dispatches.
 */
import { sortBy, uniqBy } from 'es-toolkit'
import type { Stop } from '#client/core'
import type { IdentifiersFor, ResourceName } from '#contract/define'
import type { ListView, SavedView, UserView, WorkspaceView } from '#contract/views'
import { bySortOrder } from '#shared/views/order'
import { type Blocks, type RecordChanges, unconcerned } from './building-blocks'
import { findRecord } from './find-record'

type Order = <View extends SavedView>(views: readonly View[]) => View[]
/**
 * A missing `sortOrder` counts as 0. The sort is stable, so views with equal numbers stay in the
 * order in which they came.
 */
const keepingTies: Order = views => sortBy(views, [({ sortOrder }) => sortOrder ?? 0])

function makeViewAccessors({ makeLoader, makeLoaders, makeSubscribe, makeActionBuilder, makeCommands }: Blocks) {
  /** Views as they change: `subscribe` tells what became of single ones, `stream` all of them each time. */
  function follow<View extends SavedView>(
    resource: ResourceName,
    identifiers: object,
    load: () => Promise<View[]>,
    order: Order,
  ) {
    const subscribe = makeSubscribe({
      resource,
      identifiers,
      // Passes the changes on as they are; the type is asserted here, not checked.
      transform: ({ changes }) => changes as RecordChanges<View>,
    })
    function stream(observer: (views: View[]) => void): Stop {
      let views: View[] = []
      // A load cannot be called back, so one that answers after the end must find this set, or the
      // observer would still be called.
      let isEnded = false
      const hold = (next: View[]) => {
        views = order(next)
        if (!isEnded) observer(views)
      }
      // Whoever has to know of a failure loads by themselves.
      const loadAll = () => void load().then(hold, () => {})
      const stop = subscribe(({ added = [], changed = [], removed = [], reloadNeeded }) => {
        // Whatever else the message holds is passed over. The views held so far stay until the
        // load answers, and also if it fails.
        if (reloadNeeded) return loadAll()
        // A view that was deprecated arrives as a changed one, not necessarily as removed, so both
        // are looked at.
        const isLeft = (view: View) => !view.deprecated_at && !removed.some(({ uuid }) => uuid === view.uuid)
        // `uniqBy` keeps the first of each uuid, so the new records must come before those held.
        // With a and b held and a newer a arriving, the list is new a, old a, b, and the old a
        // drops out.
        hold(uniqBy([...added, ...changed, ...views], ({ uuid }) => uuid).filter(isLeft))
      })
      // Only after subscribing, so that no change falls unheard between the load and the
      // subscription.
      loadAll()
      return () => {
        isEnded = true
        stop()
      }
    }
    return { load, subscribe, stream }
  }

  /** Where all views have come anew, nobody is told of this one by itself. */
  const followOne = <View extends SavedView>(
    resource: ResourceName,
    identifiers: object,
    uuid: string,
    loadAll: () => Promise<View[]>,
  ) =>
    makeSubscribe<View>({
      resource,
      identifiers,
      // After a reload the message names no single record, so the whole set is loaded and
      // searched. A view that is no longer in it gives `unconcerned`.
      transform: async ({ changes }) =>
        changes.reloadNeeded
          ? ((await loadAll()).find(view => view.uuid === uuid) ?? unconcerned)
          : findRecord(changes, { uuid } as Partial<View>),
    })

  // Used for the list's views and for following one of them, so that both load the set in the same
  // way.
  const loadListViews = (listId: number) => makeLoader('load', 'VIEWS', { listId }, 'long')
  const loadWorkspaceViews = (workspaceId: number) => makeLoader('load', 'WORKSPACE_VIEWS', { workspaceId }, 'long')
  const loadUserViews = makeLoader('load', 'USER_VIEWS', {})

  return {
    ...makeCommands('setLastUsedWorkspaceView', 'setLastUsedUserView'),

    listViews: ({ listId }: IdentifiersFor<'VIEWS'>) => ({
      ...follow<ListView>('VIEWS', { listId }, loadListViews(listId), keepingTies),
      loadPreferred: makeLoader('loadPreferred', 'VIEWS', { listId }),
      reorder: makeActionBuilder({ listId }, 'REORDER_LIST_VIEW'),
    }),
    // Loads the single `VIEW` but subscribes to the `VIEWS` of its list, because changes are told
    // for the set and `followOne` finds its uuid there.
    listView({ listId, uuid }: IdentifiersFor<'VIEW'>) {
      const identifiers = { listId, uuid }
      return {
        load: makeLoader('load', 'VIEW', identifiers, 'short'),
        subscribe: followOne<ListView>('VIEWS', { listId }, uuid, loadListViews(listId)),
        create: makeActionBuilder(identifiers, 'CREATE_LIST_VIEW'),
        update: makeActionBuilder(identifiers, 'UPDATE_LIST_VIEW'),
        deprecate: makeActionBuilder(identifiers, 'DEPRECATE_LIST_VIEW'),
        migrateMindmap: makeActionBuilder(identifiers, 'MIGRATE_MINDMAP_VIEW'),
        copy: makeActionBuilder(identifiers, 'COPY_LIST_VIEW'),
      }
    },

    workspaceViews: ({ workspaceId }: IdentifiersFor<'WORKSPACE_VIEWS'>) => ({
      ...follow<WorkspaceView>('WORKSPACE_VIEWS', { workspaceId }, loadWorkspaceViews(workspaceId), keepingTies),
      ...makeLoaders('WORKSPACE_VIEWS', { workspaceId }, ['loadUsingAllId', 'loadPreferred']),
      reorder: makeActionBuilder({ workspaceId }, 'REORDER_WORKSPACE_VIEW'),
    }),
    workspaceView({ workspaceId, uuid }: IdentifiersFor<'WORKSPACE_VIEW'>) {
      const identifiers = { workspaceId, uuid }
      return {
        load: makeLoader('load', 'WORKSPACE_VIEW', identifiers, 'short'),
        subscribe: followOne<WorkspaceView>('WORKSPACE_VIEWS', { workspaceId }, uuid, loadWorkspaceViews(workspaceId)),
        create: makeActionBuilder(identifiers, 'CREATE_WORKSPACE_VIEW'),
        update: makeActionBuilder(identifiers, 'UPDATE_WORKSPACE_VIEW'),
        deprecate: makeActionBuilder(identifiers, 'DEPRECATE_WORKSPACE_VIEW'),
      }
    },

    // Unlike those of lists and workspaces, these are ordered by the shared `bySortOrder`.
    userViews: () => ({
      ...follow<UserView>('USER_VIEWS', {}, loadUserViews, bySortOrder),
      ...makeLoaders('USER_VIEWS', {}, ['loadUsingAllId', 'loadPreferred', 'loadPreferredOrCreate']),
      reorder: makeActionBuilder({}, 'REORDER_USER_VIEW'),
    }),
    // The view model picks one of the three singular accessors by the ids that a view has. Each of
    // them must therefore offer `subscribe` and `update`.
    userView: ({ uuid }: IdentifiersFor<'USER_VIEW'>) => ({
      subscribe: followOne<UserView>('USER_VIEWS', {}, uuid, loadUserViews),
      create: makeActionBuilder({ uuid }, 'CREATE_USER_VIEW'),
      update: makeActionBuilder({ uuid }, 'UPDATE_USER_VIEW'),
      deprecate: makeActionBuilder({ uuid }, 'DEPRECATE_USER_VIEW'),
    }),

    currentUser: () =>
      makeLoaders('CURRENT_USER', {}, [
        'loadUserCalendarView',
        'loadUserTagsView',
        'loadUserAssignmentsView',
        'loadAllListViews',
      ]),
  }
}
export default makeViewAccessors

/**
 * The type is taken from the function itself, so an accessor added above is known to the store's
 * types without being listed here.
 */
declare module '#client/store' {
  interface AccessorAreas {
    views: ReturnType<typeof makeViewAccessors>
  }
}
