/**
 * Who has which role in a place, and which one the person has themselves. The server decides; this only tells what to
 * offer.
 */
import { uniqBy } from 'es-toolkit'
import type { Access, OwnAccess } from '#contract/accesses'
import { listVisibilityTypes, resourceVisibilityTypes } from '#shared/constants/data-model/access'
import { TavrikError } from '#shared/errors/errors'
import { resolveUsersForAccesses, stringifyAccessRecipient } from '#shared/people/accesses'
import { defineLoaders } from '../interfaces'
import { findAccesses, findWorkspaceAccess, type Holder, takeAccesses } from '../storage/people'
import { askForAccesses } from '../transport/accesses'
import { noteAccessLoad } from './access-loads'
import { awaitFirstCopy } from './first-copy'
import { isLoss, makeLostLoads, type NoteFailure } from './lost-loads'

type Params = { includeParentAccesses?: boolean }

/**
 * An empty array passes, since it is truthy: a place without accesses is an answer, whereas null
 * or undefined rejects the load with NOT_FOUND.
 */
function found<T>(record: T | null | undefined): T {
  if (!record) throw new TavrikError('NOT_FOUND')
  return record
}

export default defineLoaders(collaborators => {
  const { inMemoryDb, optimisticState, tavrikFetch, SocketService, command } = collaborators
  const { followLosses } = makeLostLoads(collaborators)
  /** Public lists that the server was asked to tell of. */
  const followed = new Set<number>()

  /** On a new device nobody is to be taken for somebody without rights, only because they have not come yet. */
  async function loadOwn(): Promise<readonly OwnAccess[]> {
    await inMemoryDb.initialLoad
    // A function, because the data is replaced with each change: after a wait it has to be read
    // anew.
    const held = () => inMemoryDb.getData().get('ACCESSES', {}) ?? []
    // Without a token there is nothing to wait for. With one, an access to an organization must be
    // held, or, while no current user is held, any access at all. A signed-in user who holds only
    // a list's access therefore counts as not known yet.
    function areKnown(): boolean {
      const data = inMemoryDb.getData()
      return (
        !data.get('ACCESS_TOKEN', {}) ||
        held().some(({ resourceType }) => resourceType === 'Organization' || !data.get('CURRENT_USER', {}))
      )
    }
    if (inMemoryDb.getData().get('CURRENT_USER', {})) await awaitFirstCopy({ optimisticState, command }, areKnown)
    // Asked again, since the accesses may have come during the wait; otherwise the command fetches
    // them and its result is the answer.
    return areKnown() ? held() : command('syncAccesses', { skipSynchronizationOfResourcesForAccesses: true })
  }

  // Needs `loadOwn` to have run, as the inherited access is looked up among the person's own.
  // Gives nothing where the list is neither inherited nor public, which the caller turns into
  // NOT_FOUND.
  async function findListAccess(id: number) {
    const list =
      inMemoryDb.getData().get('LIST', { id }) ?? (await tavrikFetch('GET lists/:listAllId', { listAllId: id }))
    const inherited =
      list.visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS &&
      findWorkspaceAccess(inMemoryDb.getData(), list.workspaceId)
    if (inherited) return inherited
    // The id is noted before the room is requested, so repeated loads of one public list request
    // it once for the life of these loaders.
    if (list.publicAccess && !followed.has(id)) {
      followed.add(id)
      SocketService.requestRoom('list', id)
    }
    return list.publicAccess
  }

  /** From the device where the place is kept there, else from the server. Each stands in for the other. */
  async function loadDirect(holder: Holder, noteFailure: NoteFailure): Promise<readonly Access[]> {
    await optimisticState.initialLoad
    if ('listId' in holder) await inMemoryDb.ensureListStateIsLoaded(holder)
    if ('workspaceId' in holder) await inMemoryDb.ensureWorkspaceStateIsLoaded(holder)
    if ('organizationId' in holder) await inMemoryDb.ensureOrganizationStateIsLoaded(holder)
    // Reads what people see, so changes of accesses that are still queued are part of the result.
    const held = () => findAccesses(optimisticState.getData(), holder)
    // An organization never counts as kept here, so its accesses are asked for at each load.
    const isKept =
      'listId' in holder
        ? inMemoryDb.isListAvailableOffline(holder)
        : 'workspaceId' in holder && inMemoryDb.isWorkspaceAvailableOffline(holder)
    if (!(isKept && held())) {
      const asking = ask(holder)
      // Noted before it is awaited, so that whoever calls `whenAccessesAreLoaded` meanwhile finds
      // it.
      noteAccessLoad(inMemoryDb, holder, asking)
      // Where it fails, what is held has to do.
      await asking.catch(error => {
        // With something held, the failure is only noted and the held accesses are returned. With
        // nothing held, a loss is thrown as it is, and any other error ends as NOT_FOUND below.
        noteFailure(error)
        // Said to be absent, it would not be asked for again.
        if (!held() && isLoss(error)) throw error
      })
    }
    return found(held())
  }
  async function ask(holder: Holder): Promise<void> {
    const token = inMemoryDb.getData().get('ACCESS_TOKEN', {})
    const answer = await askForAccesses(tavrikFetch, holder)
    // The token is compared within the write itself. If somebody else signed in while the answer
    // was on its way, it is dropped instead of being laid into their data.
    await inMemoryDb.update(step => step.get('ACCESS_TOKEN', {}) === token && takeAccesses(step, holder, answer))
  }

  /** Of two accesses for the same recipient the nearer one counts. */
  async function join(
    holder: Holder,
    outerId: number | null | false | undefined,
    failure: string,
    noteFailure: NoteFailure,
    passed: readonly number[],
  ): Promise<readonly Access[]> {
    // Never rejects: when the surroundings can't be loaded, the inner place still shows its own
    // accesses.
    async function loadOuter(workspaceId: number): Promise<readonly Access[]> {
      try {
        await loadOwn()
        // Whoever has a part in the inner place alone is told of nobody around it.
        if (!findWorkspaceAccess(inMemoryDb.getData(), workspaceId)) return []
        return await loadOfWorkspace({ workspaceId }, { includeParentAccesses: true }, noteFailure, passed)
      } catch (error) {
        noteFailure(error)
        console.warn(failure, { error, workspaceId })
        return []
      }
    }
    // `passed` ends circles: if workspace 1 lies in 2 and 2 in 1, loading 1 asks for 2 with [1],
    // and 2 finds 1 among [1, 2] and stops. Own accesses stand first below because `uniqBy` keeps
    // the first of equals; those with a provider are compared by uuid, so that several remain.
    const [own, outer] = await Promise.all([
      loadDirect(holder, noteFailure),
      outerId && !passed.includes(outerId) ? loadOuter(outerId) : [],
    ])
    // A list may have several passwords.
    return uniqBy([...own, ...outer], access => (access.provider ? access.uuid : stringifyAccessRecipient(access)))
  }

  async function loadOfWorkspace(
    { workspaceId }: { workspaceId: number },
    params: Params,
    noteFailure: NoteFailure,
    passed: readonly number[] = [],
  ): Promise<readonly Access[]> {
    await optimisticState.initialLoad
    const { parentWorkspaceId, visibility } = found(optimisticState.getData().get('WORKSPACE', { id: workspaceId }))
    const isInheriting = params?.includeParentAccesses && visibility === resourceVisibilityTypes.INCLUDE_PARENT_ACCESSES
    // False, null or undefined makes `join` return the workspace's own accesses alone.
    const outerId = isInheriting && parentWorkspaceId
    return join({ workspaceId }, outerId, 'Parent workspace accesses could not be loaded.', noteFailure, [
      ...passed,
      workspaceId,
    ])
  }

  async function loadOfList(
    { listId }: { listId: number },
    params: Params,
    noteFailure: NoteFailure,
  ): Promise<readonly Access[]> {
    await optimisticState.initialLoad
    // The list is looked up only when parents are wanted, so a list that is not held causes
    // NOT_FOUND here only in that case.
    const list = params?.includeParentAccesses
      ? found(optimisticState.getData().get('LIST', { id: listId }))
      : undefined
    const isInheriting = list?.visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS
    if (list && !isInheriting)
      console.warn(
        'accessesPerListLoader.resolveUsers: includeParentAccesses was set but the list is not visible within the workspace.',
      )
    const outerId = isInheriting && list.workspaceId
    // Starts with an empty path, since `passed` holds ids of workspaces and a list's id could
    // equal one of them.
    return join({ listId }, outerId, 'Workspace accesses could not be loaded.', noteFailure, [])
  }

  // Builds both loaders of a resource on one `load`, so resolving users follows the same failures
  // as loading the plain accesses.
  function withUsers<Identifiers extends object>(
    resource: 'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE',
    loadFrom: (identifiers: Identifiers, params: Params, noteFailure: NoteFailure) => Promise<readonly Access[]>,
  ) {
    const load = (identifiers: Identifiers, params: Params) =>
      followLosses({ resource, identifiers }, params, noteFailure => loadFrom(identifiers, params, noteFailure))
    return {
      load,
      async resolveUsers(identifiers: Identifiers, params: Params) {
        const accesses = await load(identifiers, params)
        // Read after the load, so that users and groups that arrived during it are found.
        const data = optimisticState.getData()
        return resolveUsersForAccesses({
          accesses,
          availableUsers: data.get('USERS', {}) ?? [],
          availableGroups: data.get('GROUPS', {}),
        })
      },
    }
  }

  return {
    ACCESSES: { load: loadOwn },
    ACCESS: {
      async load({ resourceType, resourceId }) {
        // Both lookups below read the person's own accesses, which must be there first.
        await loadOwn()
        const data = inMemoryDb.getData()
        if (resourceType === 'Workspace') return found(findWorkspaceAccess(data, resourceId))
        const own = data.get('ACCESS', { resourceType, resourceId })
        // A list's own access goes before an inherited or public one. Any other type of resource
        // is NOT_FOUND, even where a record is held.
        return found(
          resourceType === 'List'
            ? (own ?? (await findListAccess(resourceId)))
            : resourceType === 'Organization'
              ? own
              : undefined,
        )
      },
    },
    ACCESSES_PER_LIST: withUsers('ACCESSES_PER_LIST', loadOfList),
    ACCESSES_PER_WORKSPACE: withUsers('ACCESSES_PER_WORKSPACE', loadOfWorkspace),
    ACCESSES_PER_ORGANIZATION: {
      // Nothing lies around an organization, so this skips `join` and takes no params.
      load: identifiers =>
        followLosses({ resource: 'ACCESSES_PER_ORGANIZATION', identifiers }, undefined, noteFailure =>
          loadDirect(identifiers, noteFailure),
        ),
    },
  }
})
