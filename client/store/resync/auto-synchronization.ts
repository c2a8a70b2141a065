/**
 * Keeps one open list or workspace up to date after a lost connection or a pause of the phone app, and a list also
 * whenever the store hears that it has changed. What is kept on this device is synchronised; of other lists what has
 * changed is fetched. So it is for the lists behind dashboards and views over many lists.
 * A failure is told to nobody: the next run asks from the same moment.
 */
import { debounce, throttle } from 'es-toolkit'
import { type Needs, Scope, type Stop } from '#client/core'
import { TavrikError } from '#shared/errors/errors'

interface Open {
  list?: { id?: number } | null
  /** Counts only without a list. */
  workspace?: { id?: number } | null
}
export type AutoSynchronizationLogic = (open: Open) => Stop

declare module '#client/core' {
  interface Services {
    AutoSynchronizationLogic: AutoSynchronizationLogic
  }
}

const betweenCatchUps = 60_000
const betweenUpdates = 2000

const now = () => new Date().toISOString()
const ignore = () => {}

type Dependencies = Needs<'TavrikStore' | 'ApplicationEventBus' | 'mobileAppIsPaused$' | 'PageScope'>

export function makeAutoSynchronizationLogic({
  TavrikStore,
  ApplicationEventBus,
  mobileAppIsPaused$,
  PageScope,
}: Dependencies): AutoSynchronizationLogic {
  const fetchChanges = (listId: number, fromDate: string) =>
    TavrikStore.updateRecentlyChangedResourcesOfList({ listId, fromDate })
  /** How many screens have each of them open. */
  const openLists = new Map<number, number>()

  function followShownLists(): void {
    const outdated = new Set<number>()
    const updatedTo = new Map<number, number>()
    const withoutAnswer = new Set<number>()

    async function update(listId: number): Promise<void> {
      const followedSince = TavrikStore.getEntriesFollowedSince(listId)
      if (followedSince === undefined || openLists.has(listId)) return
      const began = Date.now()
      try {
        if (await TavrikStore.isListAvailableOffline({ listId })) return
        await fetchChanges(listId, new Date(Math.max(followedSince, updatedTo.get(listId) ?? 0)).toISOString())
        updatedTo.set(listId, began)
      } catch (error) {
        if (TavrikError.from(error).key === 'NOT_AVAILABLE_OFFLINE') withoutAnswer.add(listId)
      }
    }
    // After a lost connection it can be hundreds of them: one question after the other.
    let turn = Promise.resolve()
    const updateAll = throttle(() => {
      turn = turn.then(async () => {
        const listIds = [...outdated]
        outdated.clear()
        for (const listId of listIds) await update(listId)
      })
    }, betweenUpdates)
    function noteOutdated(listIds: Iterable<number>): void {
      for (const listId of listIds) outdated.add(listId)
      if (outdated.size) updateAll()
    }
    PageScope.own(updateAll.cancel)
    PageScope.own(ApplicationEventBus.on('tavrik-entries-might-be-outdated', ({ listId }) => noteOutdated([listId])))
    PageScope.own(
      TavrikStore.onConnectionChanged(({ onLine }) => {
        if (!onLine) return
        noteOutdated(withoutAnswer)
        withoutAnswer.clear()
      }),
    )
  }
  followShownLists()

  function followConnection(scope: Scope, catchUp: (fromDate: string) => Promise<unknown>): void {
    let disconnectedAt: string | undefined
    function run() {
      const since = disconnectedAt
      if (!since) return
      // At once: a gap that opens while this run waits has a beginning of its own.
      disconnectedAt = undefined
      catchUp(since).catch(() => {
        if (!disconnectedAt || since < disconnectedAt) disconnectedAt = since
      })
    }
    const request = debounce(run, betweenCatchUps, { edges: ['leading', 'trailing'] })
    const leave = () => {
      disconnectedAt ??= now()
    }
    const comeBack = () => disconnectedAt && request()
    scope.own(request.cancel)
    scope.own(TavrikStore.onReconnectFailed(leave))
    scope.own(TavrikStore.onReconnectSucceeded(comeBack))
    scope.own(mobileAppIsPaused$.onChange(isPaused => (isPaused ? leave() : comeBack())))
  }

  function followList(scope: Scope, listId: number): void {
    const list = { listId }
    openLists.set(listId, (openLists.get(listId) ?? 0) + 1)
    scope.own(() => {
      const others = (openLists.get(listId) ?? 1) - 1
      if (others) openLists.set(listId, others)
      else openLists.delete(listId)
    })
    TavrikStore.getListSynchronization(list)
      .then(record => record && TavrikStore.triggerListSynchronization(list))
      .catch(ignore)
    followConnection(scope, async since =>
      (await TavrikStore.isListAvailableOffline(list))
        ? TavrikStore.triggerListSynchronization(list)
        : fetchChanges(listId, since),
    )

    let updatedTo = now()
    let hasFailed = false
    const update = throttle(() => {
      const began = now()
      hasFailed = false
      fetchChanges(listId, updatedTo).then(
        () => {
          updatedTo = began
        },
        () => {
          hasFailed = true
        },
      )
    }, betweenUpdates)
    scope.own(update.cancel)
    // A request can get lost while the socket stays, and the next change may be long in coming.
    scope.own(TavrikStore.onConnectionChanged(({ onLine }) => onLine && hasFailed && noteOutdated(list)))
    function noteOutdated(outdated: { listId: number }) {
      if (outdated.listId === listId)
        TavrikStore.isListAvailableOffline(list).then(isKept => isKept || scope.isEnded || update(), ignore)
    }
    scope.own(ApplicationEventBus.on('tavrik-entries-might-be-outdated', noteOutdated))
    scope.own(ApplicationEventBus.on('tavrik-elements-might-be-outdated', noteOutdated))
  }

  function followWorkspace(scope: Scope, workspaceId: number): void {
    const workspace = { workspaceId }
    const synchronize = async () =>
      (await TavrikStore.isWorkspaceAvailableOffline(workspace)) &&
      TavrikStore.triggerWorkspaceSynchronization(workspace)
    synchronize().catch(ignore)
    followConnection(scope, synchronize)
  }

  return ({ list, workspace }) => {
    const scope = new Scope('AutoSynchronizationLogic')
    // Of one that the server does not know yet there is nothing to fetch.
    if (list?.id !== undefined) followList(scope, list.id)
    else if (!list && workspace?.id !== undefined) followWorkspace(scope, workspace.id)
    return () => scope.end()
  }
}
