/**
 * `FilterDialogService`: the saved filters of the open list, as people make, change and delete them.
 * Always true: an answer that arrives when another list is open changes nothing there.
 */
import { isEqual, pick, pickBy } from 'es-toolkit'
import { type Injector, peek, text } from '#client/core'
import { DefaultListFilter, type FilterJSON, ListFilter } from '#client/filters'
import { filterKeys, type ListFilter as StoredFilter } from '#contract/filters'
import { createUUID } from '#shared/utils/random'

export type FilterDialogService = ReturnType<typeof makeFilterDialogService>

declare module '#client/core' {
  interface Services {
    FilterDialogService: FilterDialogService
  }
}

export function makeFilterDialogService(injector: Injector) {
  const collection = injector.get('CollectionService')
  const store = injector.get('TavrikStore')
  const users = injector.get('AuthenticationService')

  const isOpen = (listId: unknown) => collection.getList()?.id === listId
  const read = (stored: StoredFilter) => ListFilter.deserializeFromJSON(stored, collection.getElements() ?? [])
  const getSaved = () => collection.getSavedFilters() ?? []
  const accessorOf = ({ listId, uuid }: ListFilter) =>
    store.listFilter({ listId: listId as number, uuid: uuid as string })
  const written = (filter: ListFilter) => filter.serializeToJSON() as FilterJSON & Partial<StoredFilter>

  function createDefaultFilter(): ListFilter | null {
    const list = collection.getList()
    return list && DefaultListFilter({ currentUser: peek(users.currentUser$), list })
  }
  const getSelectedFilter = () => collection.getFilter() ?? createDefaultFilter()

  /** In the place of the one with its id, or behind the others. */
  function keep(filter: ListFilter): ListFilter {
    if (!isOpen(filter.listId)) return filter
    const saved = getSaved()
    const isKnown = saved.some(({ id }) => id === filter.id)
    collection.setSavedFilters(
      isKnown ? saved.map(known => (known.id === filter.id ? filter : known)) : [...saved, filter],
    )
    return filter
  }

  return {
    /** For the open list; null without one. */
    createDefaultFilter,
    getSelectedFilter,

    /** With all its terms, those without a value among them. */
    async createFilter(filter: ListFilter): Promise<ListFilter> {
      const { id, shortId, uuid, ...values } = written(filter)
      const accessor = store.listFilter({ listId: filter.listId as number, uuid: createUUID() })
      return keep(read(await store.dispatch(accessor.create(values))))
    },
    /** `before`: as its user opened it. All else stays as others have saved it since. */
    async updateFilter(filter: ListFilter, before: FilterJSON): Promise<ListFilter> {
      const values: Partial<StoredFilter> = pick(written(filter), filterKeys)
      const changes = pickBy(values, (value, name) => !isEqual(value, before[name]))
      const base = { values: pick(before, Object.keys(changes) as never[]) }
      return keep(read(await store.dispatch(accessorOf(filter).update({ ...changes, base }))))
    },

    /** Asks first, and rejects when people keep it. */
    async deprecateFilter(filter: ListFilter): Promise<unknown> {
      await injector.get('TavrikConfirmService').confirmDelete({
        title: text('FILTERS.DELETE_FILTER'),
        text: text('FILTERS.DELETE_FILTER_CONFIRMATION', { filter: filter.name }),
      })
      const answer = await store.dispatch(accessorOf(filter).deprecate({ name: filter.name }))
      if (isOpen(filter.listId)) {
        if (collection.getFilter()?.id === filter.id) collection.setFilter(createDefaultFilter())
        collection.setSavedFilters(getSaved().filter(({ id }) => id !== filter.id))
      }
      return answer
    },

    async loadSavedFilters(): Promise<void> {
      const listId = collection.getList()?.id
      if (listId === undefined) return console.warn('Can not load saved filters without a list')
      const current = collection.getFilter()
      // It can be shown while the others are on their way.
      if (!getSaved().length && current && !current.isStatic) collection.setSavedFilters([current])
      const stored = await store.listFilters({ listId }).load()
      if (!isOpen(listId)) return
      // The open one may have been edited since it was saved.
      const open = collection.getFilter()
      collection.setSavedFilters(stored.map(filter => (open?.id === filter.id ? (open as ListFilter) : read(filter))))
    },

    hasOwnerRightsForFilter: ({ isPublic, userId }: Pick<ListFilter, 'isPublic' | 'userId'>): boolean =>
      !users.isGuest() && (isPublic || userId === users.getCurrentUserId()),
  }
}
