/*
 * Gives access to users and groups, as whole lists and one by one. Picking records by id is done
 * on the page, from the list that the plain loader returns. Subscriptions differ in what they pass
 * on: the changes, a single record, or only that a reload is needed.
 */
import type { IdentifiersFor } from '#contract/define'
import type { Group } from '#contract/groups'
import { type Blocks, type RecordChanges, unconcerned } from './building-blocks'
import { findRecord } from './find-record'

/**
 * Loads the full list even for a single id. The result keeps the order of the list, not of the
 * ids; unknown ids are left out and repeated ones count once: [3, 9, 3] against records 1 and 3
 * gives just record 3.
 */
const among =
  <T extends { id: number }>(load: () => Promise<readonly T[]>) =>
  async (ids: readonly number[]): Promise<T[]> => {
    const wanted = new Set(ids)
    return (await load()).filter(({ id }) => wanted.has(id))
  }

const makePeopleAccessors = ({ makeLoader, makeLoaders, makeSubscribe, makeActionBuilder }: Blocks) => ({
  user: ({ id }: IdentifiersFor<'USER'>) => ({
    load: makeLoader('load', 'USER', { id }),
    invite: makeActionBuilder({ id }, 'INVITE_USER'),
    updateInOrganization: makeActionBuilder({ id }, 'UPDATE_USER_IN_ORGANIZATION'),
  }),
  users() {
    const load = makeLoader('load', 'USERS', {}, 'short')
    return {
      load,
      loadByIds: among(load),
      filter: makeLoader('filter', 'USERS', {}, 'short'),
      count: makeLoader('count', 'USERS', {}, 'short'),
      search: makeLoader('search', 'USERS', {}, 'short'),
      ...makeLoaders('USERS', {}, ['loadSuggestionsForAssignmentsView', 'loadAllCollaborators']),
      /** Told once those can be had whose answer got lost: until then only the known ones are loaded. */
      onReloadNeeded: makeSubscribe({
        resource: 'USERS',
        identifiers: {},
        // Changes to single users are answered with `unconcerned`; a needed reload gives no data,
        // so the listener has to load for itself.
        transform: ({ changes }) => (changes.reloadNeeded ? undefined : unconcerned),
      }),
    }
  },
  currentUser: () => ({ loadMatchingAccesses: makeLoader('loadMatchingAccesses', 'CURRENT_USER', {}) }),

  groups() {
    const load = makeLoader('load', 'GROUPS', {}, 'short')
    return {
      load,
      loadByIds: among(load),
      subscribe: makeSubscribe({
        resource: 'GROUPS',
        identifiers: {},
        transform: ({ changes }) => changes as RecordChanges<Group>,
      }),
    }
  },
  group: ({ id }: IdentifiersFor<'GROUP'>) => ({
    load: makeLoader('load', 'GROUP', { id }, 'short'),
    resolveUsers: makeLoader('resolveUsers', 'GROUP', { id }, 'short'),
    subscribe: makeSubscribe({
      resource: 'GROUPS',
      identifiers: {},
      // The subscription is to the groups as a whole, so the one with this id is picked from the
      // changes here.
      transform: ({ changes }) => findRecord<Group>(changes, { id }),
    }),
  }),
})
export default makePeopleAccessors

declare module '#client/store' {
  interface AccessorAreas {
    people: ReturnType<typeof makePeopleAccessors>
  }
}
