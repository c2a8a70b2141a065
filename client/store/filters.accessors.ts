/*
 * Builds the accessor area for the saved filters of a list, loaded together or handled one by one.
 * A single filter is changed under its own uuid but followed through the collection of its list.
 */
import type { IdentifiersFor } from '#contract/define'
import type { ListFilter } from '#contract/filters'
import type { Blocks } from './building-blocks'
import { findRecord } from './find-record'

const makeFilterAccessors = ({ makeLoader, makeSubscribe, makeActionBuilder }: Blocks) => ({
  listFilters: ({ listId }: IdentifiersFor<'LIST_FILTERS'>) => ({
    load: makeLoader('load', 'LIST_FILTERS', { listId }),
  }),

  listFilter({ listId, uuid }: IdentifiersFor<'LIST_FILTER'>) {
    const identifiers = { listId, uuid }
    return {
      load: makeLoader('load', 'LIST_FILTER', identifiers, 'short'),
      subscribe: makeSubscribe({
        resource: 'LIST_FILTERS',
        identifiers: { listId },
        // Another filter of the same list triggers this too. Only a record with the same list and
        // uuid is passed on, also when it was removed; otherwise the result is `unconcerned`.
        transform: ({ changes }) => findRecord<ListFilter>(changes, identifiers),
      }),
      create: makeActionBuilder(identifiers, 'CREATE_LIST_FILTER'),
      update: makeActionBuilder(identifiers, 'UPDATE_LIST_FILTER'),
      deprecate: makeActionBuilder(identifiers, 'DEPRECATE_LIST_FILTER'),
    }
  },
})
export default makeFilterAccessors

declare module '#client/store' {
  interface AccessorAreas {
    filters: ReturnType<typeof makeFilterAccessors>
  }
}
