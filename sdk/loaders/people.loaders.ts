/** The people and groups that are known here. They become more with every list of members and every search. */
import { sortBy, uniqBy } from 'es-toolkit'
import type { UserFilter } from '#contract/people'
import type { User } from '#contract/users'
import { listVisibilityTypes } from '#shared/constants/data-model/access'
import { TavrikError } from '#shared/errors/errors'
import { extractListsThatMatchSourceFilter, type SourceFilter } from '#shared/filters/source-filter'
import { byId, resolveUserIdsForGroups } from '#shared/people/groups'
import { readSearchedText } from '#shared/search/searched-text'
import { defineLoaders } from '../interfaces'
import { findAccesses, takeUsers } from '../storage/people'
import { OfflineError } from '../transport/tavrik-fetch'
import { makeLostLoads, type NoteFailure } from './lost-loads'

const pageLength = 500

export default defineLoaders(collaborators => {
  const { inMemoryDb, optimisticState, tavrikFetch, connectionChecker } = collaborators
  const { followLosses } = makeLostLoads(collaborators)
  async function loadKnown() {
    await optimisticState.initialLoad
    const data = optimisticState.getData()
    const own = data.get('CURRENT_USER', {})
    const users = data.get('USERS', {}) ?? []
    return {
      data,
      // Before the first list of members, nobody has told this device of its own user.
      users: own && !users.some(({ id }) => id === own.id) ? [...users, own] : users,
      groups: data.get('GROUPS', {}) ?? [],
      ownId: own?.id,
    }
  }

  function remember(users: readonly User[]): readonly User[] {
    // Whoever asked has them, whether the device takes them or not.
    inMemoryDb.update(step => takeUsers(step, users)).catch(() => {})
    return users
  }

  /** Those who have an access of their own to the lists that pass the filter, as far as the device knows. */
  async function loadAvailable(sourceFilter: SourceFilter | null | undefined) {
    const { data, users, groups } = await loadKnown()
    if (!sourceFilter) return { users, groups }
    const workspaces = data.get('WORKSPACES_WITH_LISTS', {}) ?? []
    const lists = extractListsThatMatchSourceFilter({ workspaces, sourceFilter })
    if (lists.length > 0 && lists.length === workspaces.flatMap(workspace => workspace.lists ?? []).length)
      return { users, groups }
    const listIds = lists.map(({ id }) => id)
    const workspaceIds = [
      ...new Set(
        lists
          .filter(({ visibility }) => visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS)
          .map(list => list.workspaceId),
      ),
    ]
    await inMemoryDb.ensureStatesAreLoaded({ listIds, workspaceIds })
    const holders = [...listIds.map(listId => ({ listId })), ...workspaceIds.map(workspaceId => ({ workspaceId }))]
    const accesses = holders.flatMap(holder => findAccesses(optimisticState.getData(), holder) ?? [])
    const userIds = new Set(accesses.map(({ userId }) => userId))
    const groupIds = new Set(accesses.map(({ groupId }) => groupId))
    return { users: users.filter(({ id }) => userIds.has(id)), groups: groups.filter(({ id }) => groupIds.has(id)) }
  }

  type Page = { limit: number; skip?: number }
  async function loadPage({ limit, skip = 0 }: Page, noteFailure: NoteFailure): Promise<readonly User[]> {
    const request = 'GET users/me/views/user-assignments/suggested-users'
    const asking = connectionChecker.isOnline()
      ? tavrikFetch(request, { limit, skip })
      : Promise.reject(new OfflineError())
    const answer = await asking.catch(noteFailure)
    if (answer) return remember(answer)
    const { users, ownId } = await loadKnown()
    const others = users.filter(({ id }) => id !== ownId)
    return sortBy(others, [({ fullname }) => fullname.toLowerCase(), 'id']).slice(skip, skip + limit)
  }
  async function loadAllPages(noteFailure: NoteFailure): Promise<readonly User[]> {
    const users: User[] = []
    for (let skip = 0; users.length === skip; skip += pageLength)
      users.push(...(await loadPage({ limit: pageLength, skip }, noteFailure)))
    return uniqBy(users, ({ id }) => id)
  }
  /** Without an answer those do who are known here. On a new device that is nobody. */
  const loadWithKnown = (page: Page | undefined, load: (noteFailure: NoteFailure) => Promise<readonly User[]>) =>
    followLosses({ resource: 'USERS', identifiers: {} }, page, load)

  return {
    USER: {
      load: async ({ id }) =>
        (await loadKnown()).data.get('USER', { id }) ?? tavrikFetch('GET users/:userAllId/public', { userAllId: id }),
    },
    USERS: {
      load: async () => (await loadKnown()).users,
      count: async () => (await loadKnown()).users.length,
      async filter(_, { userFilter, sourceFilter }) {
        const { mode, userIds = [], groupIds = [] } = userFilter as UserFilter
        const { users, groups } = await loadAvailable(sourceFilter as SourceFilter | undefined)
        const selected = new Set([...userIds, ...resolveUserIdsForGroups({ groupIds, availableGroups: groups })])
        return users.filter(({ id }) => selected.has(id) !== (mode === 'denyList'))
      },
      async search(_, params = {}) {
        if (connectionChecker.isOnline()) return remember((await tavrikFetch('GET users', params)).users)
        const { users, ownId } = await loadKnown()
        const wanted = params.query?.toLowerCase() ?? ''
        return users.filter(
          ({ id, fullname }) =>
            (params.includeSelf !== false || id !== ownId) && readSearchedText(fullname)(wanted).includes(wanted),
        )
      },
      loadSuggestionsForAssignmentsView: (_, page) => loadWithKnown(page, noteFailure => loadPage(page, noteFailure)),
      loadAllCollaborators: () => loadWithKnown(undefined, loadAllPages),
    },
    CURRENT_USER: {
      loadMatchingAccesses: (_, { userId }) =>
        tavrikFetch('GET users/me/matching-accesses/:userAllId', { userAllId: userId }),
    },
    GROUPS: { load: async () => (await loadKnown()).groups },
    GROUP: {
      async load({ id }) {
        const group = (await loadKnown()).data.get('GROUP', { id })
        if (!group) throw new TavrikError('NOT_FOUND')
        return group
      },
      async resolveUsers({ id }) {
        const { users, groups } = await loadKnown()
        const known = byId(users)
        return resolveUserIdsForGroups({ groupIds: [id], availableGroups: groups }).flatMap(
          userId => known.get(userId) ?? [],
        )
      },
    },
  }
})
