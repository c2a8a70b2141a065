import type { IdentifiersFor } from '#contract/define'
import type { Collaborators } from '../interfaces'
import { askUntilCurrent } from '../storage/overtaken'
import { showAtOnce } from '../storage/show-at-once'
import { type Collection, type MemberOf, readLive, takeAll } from '../storage/take-views'

type Owner = { listId: number } | { workspaceId: number }

/**
 * Loads the few records that a list or workspace has of one kind: from this device where it is kept here, else from the
 * server.
 * Without an answer, what was read before stands in. Changes that are not sent yet show either way.
 */
export const makeLoadAll =
  ({ inMemoryDb, optimisticState }: Collaborators) =>
  async <Name extends Collection>(
    resource: Name,
    owner: IdentifiersFor<Name> & Owner,
    ask: () => Promise<MemberOf<Name>[]>,
  ): Promise<MemberOf<Name>[]> => {
    const place: Owner = owner
    await optimisticState.initialLoad
    await ('listId' in place
      ? inMemoryDb.ensureListStateIsLoaded(place)
      : inMemoryDb.ensureWorkspaceStateIsLoaded(place))
    const held = () => readLive(optimisticState.getData(), resource, owner)
    if ('listId' in place ? inMemoryDb.isListAvailableOffline(place) : inMemoryDb.isWorkspaceAvailableOffline(place))
      return held() ?? []
    try {
      const records = await askUntilCurrent(inMemoryDb, [resource], ask, owner)
      await showAtOnce(inMemoryDb, step => takeAll(step, resource, owner, records), { staysInMemory: true })
      return held() ?? []
    } catch (error) {
      // A failure must not look as if there were none.
      const present = held()
      if (present?.length) return present
      throw error
    }
  }
