/** One of the owner's devices: the whole store, with all lists and workspaces kept on it. */
import { onTestFinished } from 'vitest'
import type { ActionName, ActionObject } from '#contract/define'
import type { DispatchOptions } from '#contract/store'
import { createUUID } from '#shared/utils/random'
import { openDisk } from '../../sdk/actions/testing'
import type { Ask, Collaborators } from '../../sdk/interfaces'
import { openStore } from '../../sdk/sync/testing'
import { makeTavrikFetch } from '../../sdk/transport/tavrik-fetch'
import type { ActionWorld } from './world'

/** Gets each write of a save, and a way to send it: as often as it likes. */
export type Meddle = (name: string, send: () => Promise<unknown>) => Promise<unknown>

/** `former`: the disk of one that has ended. */
export async function openDevice(world: ActionWorld, former?: ReturnType<typeof openDisk>) {
  const disk = former ?? openDisk()
  let meddle: Meddle | undefined
  let isSetUp = false
  function makeMeddledFetch(collaborators: Collaborators) {
    const tavrikFetch = makeTavrikFetch(collaborators)
    const { forAction, serverTime } = tavrikFetch
    // As if it had been here all along: a new copy leaves out what was archived before it began.
    tavrikFetch.serverTime = () => (isSetUp ? serverTime() : new Date(0))
    tavrikFetch.forAction = (...action) => {
      // Each counts its own requests, as two attempts do.
      const attempts = [forAction(...action), forAction(...action)] as [Ask, Ask]
      return ((...asked: Parameters<Ask>) => {
        const [name] = asked
        const left = [...attempts]
        const send = () => (left.shift() as Ask)(...asked)
        return meddle && !name.startsWith('GET ') ? meddle(name, send) : send()
      }) as Ask
    }
    return tavrikFetch
  }
  const parts = { tavrikFetch: makeMeddledFetch, queueStorage: () => disk.open() }
  const store = await openStore({ url: world.url, token: world.owner.token, disk: disk.data, parts })
  onTestFinished(store.end)
  const { optimisticState, inMemoryDb, synchronization } = store
  const workspaces = () => inMemoryDb.getData().get('WORKSPACES_WITH_LISTS', {}) ?? []
  const kept = () => ({
    workspaceIds: workspaces().map(({ id }) => id as number),
    listIds: workspaces().flatMap(({ lists = [] }) => lists.map(({ id }) => id as number)),
  })

  if (!former) {
    await store.command('syncAllUserResources', undefined)
    const { listIds, workspaceIds } = kept()
    for (const listId of listIds) await synchronization.createListSynchronization({ listId, activitiesFilter: 0 })
    for (const workspaceId of workspaceIds)
      await synchronization.createWorkspaceSynchronization({ workspaceId, activitiesFilter: 0 })
    await store.SocketService.getSparkId()
    await synchronization.whenIdle()
  }
  await inMemoryDb.ensureStatesAreLoaded(kept())
  isSetUp = true

  return {
    ...store,
    disk,
    /** What people see here now. */
    get: ((resource, identifiers) => optimisticState.getData().get(resource, identifiers)) as ReturnType<
      typeof optimisticState.getData
    >['get'],
    meddle(given: Meddle | undefined): void {
      meddle = given
    },
    dispatch<Name extends ActionName>(
      action: ActionObject<Name>,
      options: DispatchOptions = {},
    ): { uuid: string; answer: Promise<unknown> } {
      const uuid = createUUID()
      const answer = optimisticState.dispatch({ ...(action as ActionObject), ...options, uuid })
      answer.catch(() => {})
      return { uuid, answer }
    },
    /** Until nothing is queued, or something has failed. */
    whenSent: () =>
      new Promise<void>(resolve => {
        const stop = optimisticState.onQueueChange(look)
        function look() {
          const queue = optimisticState.getQueue()
          if (queue.length && !queue.some(({ error }) => error)) return
          stop()
          setTimeout(resolve)
        }
        look()
      }),
  }
}
export type Device = Awaited<ReturnType<typeof openDevice>>
