/**
 * Whenever the socket has joined: what belongs to the person is brought up to date, and with it all lists, which are
 * kept here without being asked for. What the server told while nobody listened is found that way too.
 */
import { isEqual, pick } from 'es-toolkit'
import type { List, Workspace } from '#contract/lists'
import { filterWorkspacesWithListsForApp } from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { afterEntrance } from '../host/just-entered'
import { defineSocketHandlers, type RecordChange } from '../interfaces'
import { findWorkspaceAccess } from '../storage/people'
import { placeOf } from '../storage/state'
import { inBackground } from './in-background'
import { forgetTimes, notePrompt } from './person'
import { pauseAfter } from './runs'

/** On these rests who has which role in a list or folder. */
const readPlace = (record: RecordChange['after']) =>
  pick(record as Partial<List & Workspace>, ['workspaceId', 'parentWorkspaceId', 'visibility'])
const isPlacedAnew = ({ resource, before, after }: RecordChange): boolean =>
  (resource === 'LIST' || resource === 'WORKSPACE') &&
  Boolean(before && after) &&
  !isEqual(readPlace(before), readPlace(after))

/** What is made here has none until the server has answered. */
const idsOf = (records: readonly { id?: number | null }[]) => records.flatMap(({ id }) => id ?? [])

export default defineSocketHandlers(
  ({ settings, inMemoryDb, synchronization, SocketService, command, afterHeadStart }) => {
    let retry: ReturnType<typeof setTimeout> | undefined
    const isSignedIn = () => Boolean(inMemoryDb.getData().get('ACCESS_TOKEN', {}))

    /** What somebody may see of a list is a part of what is looked at. */
    const lookAtAll = () => synchronization.triggerBackgroundSynchronization()

    async function keepLists(): Promise<void> {
      await afterHeadStart()
      const data = inMemoryDb.getData()
      const workspaces = data.get('WORKSPACES_WITH_LISTS', {})
      if (!workspaces || !inMemoryDb.isIndexedDBSupported()) return
      const shown = filterWorkspacesWithListsForApp({ workspaces, appType: settings.appType as AppType })
      // Who may only add entries is refused when they ask for them.
      const refused = new Set(
        (data.get('ACCESSES', {}) ?? []).flatMap(({ resourceId, roleId }) =>
          roleId === 'writeOnlyListUser' ? resourceId : [],
        ),
      )
      const lists = shown
        .flatMap(workspace => workspace.lists ?? [])
        .filter(({ id, isBuilding }) => !isBuilding && !refused.has(id ?? 0))
      await synchronization.ensureSynchronizations({
        listIds: idsOf(lists),
        workspaceIds: idsOf(shown).filter(id => findWorkspaceAccess(data, id)),
      })
    }

    async function refresh(failures = 0): Promise<void> {
      clearTimeout(retry)
      await inMemoryDb.initialLoad
      if (!isSignedIn()) return
      try {
        await command('syncAllUserResources', undefined)
        await keepLists()
      } catch (error) {
        // A socket that was lost joins again. One that stays would leave a new device without any copies.
        retry = setTimeout(
          () => SocketService.isOnline() && inBackground(() => refresh(failures + 1)),
          pauseAfter(failures),
        )
        throw error
      } finally {
        // One lost request must not leave the lists as they were.
        await (synchronization.startBackgroundSynchronization() ?? synchronization.triggerBackgroundSynchronization())
      }
    }

    inMemoryDb.onChange((changes, { isFromDevice }) => {
      const isConcerned =
        !isFromDevice &&
        changes.some(({ resource }) => ['WORKSPACES_WITH_LISTS', 'ACCESSES'].includes(placeOf(resource).home))
      if (isConcerned && isSignedIn()) inBackground(keepLists)
      if (!isFromDevice) forgetTimes(inMemoryDb, changes)
      if (!isFromDevice && isSignedIn() && changes.some(isPlacedAnew)) inBackground(lookAtAll)
    })
    return {
      joined: () => inBackground(() => afterEntrance({ inMemoryDb, afterHeadStart }).then(() => refresh())),
      'socket::sync::people': () => isSignedIn() && inBackground(() => command('syncAllUserResources', undefined)),
      'socket::sync::accesses'() {
        notePrompt(inMemoryDb)
        inBackground(lookAtAll)
      },
      'socket::sync::workspaces': () => notePrompt(inMemoryDb),
    }
  },
)
