/**
 * Keeps one open list or workspace up to date after a lost connection or a pause of the phone app, and a list also
 * whenever the
 * store hears that it has changed. What is kept on this device is synchronised; of other lists what has changed is
 * fetched.
 * A failure is told to nobody: the next run asks from the same moment.
 */
import { debounce, throttle } from 'es-toolkit'
import { type Needs, Scope, type Stop } from '#client/core'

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

type Needed = Needs<'TavrikStore' | 'ApplicationEventBus' | 'mobileAppIsPaused$'>

export function makeAutoSynchronizationLogic({
  TavrikStore,
  ApplicationEventBus,
  mobileAppIsPaused$,
}: Needed): AutoSynchronizationLogic {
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
    const fetchChanges = (fromDate: string) => TavrikStore.updateRecentlyChangedResourcesOfList({ listId, fromDate })
    TavrikStore.getListSynchronization(list)
      .then(record => record && TavrikStore.triggerListSynchronization(list))
      .catch(ignore)
    followConnection(scope, async since =>
      (await TavrikStore.isListAvailableOffline(list))
        ? TavrikStore.triggerListSynchronization(list)
        : fetchChanges(since),
    )

    let updatedTo = now()
    let hasFailed = false
    const update = throttle(() => {
      const began = now()
      hasFailed = false
      fetchChanges(updatedTo).then(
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
