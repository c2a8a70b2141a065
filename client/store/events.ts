/** What the store tells this page: kept where people ask for the latest, and passed on to those who follow it. */
import { isEqual } from 'es-toolkit'
import type { Stop } from '#client/core'
import type { ResourceName } from '#contract/define'
import type { BroadcastAddress, QueuedAction, ResourceChanged, StoreEvent } from '#contract/store'
import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import { type ApplicationEvent, applicationEventsOf } from './application-events'

type Event<Name extends StoreEvent['name']> = Omit<Extract<StoreEvent, { name: Name }>, 'name'>

export type StoreEventHub = ReturnType<typeof makeStoreEvents>

/** `dropLoads`: what was loaded of this record is outdated. */
export function makeStoreEvents(dropLoads: (resource: ResourceName, identifiers: object) => void) {
  let connection: Event<'onlineStatusChanged'> = { onLine: true, status: 200 }
  let queue: readonly QueuedAction[] = []
  let accessToken: string | null = null
  let subscribers: readonly {
    resource: ResourceName
    identifiers: object
    since: number
    tell(event: ResourceChanged): void
  }[] = []

  const connectionChanges = ChangeCallbackMixin<typeof connection>()
  const queueChanges = ChangeCallbackMixin<readonly QueuedAction[]>()
  const reconnects = ChangeCallbackMixin()
  const losses = ChangeCallbackMixin()
  const workerErrors = ChangeCallbackMixin<Event<'workerError'>>()
  /** What was sent as soon as the store opened can be refused before anybody on this page listens. Nothing once they do. */
  let earlyErrors: Event<'workerError'>[] | undefined = []
  const syncStatuses = ChangeCallbackMixin<Event<'syncStatusChanged'>['syncStatus']>()
  const listSynchronizations = ChangeCallbackMixin<Event<'listSynchronizationChanged'>>()
  const workspaceSynchronizations = ChangeCallbackMixin<Event<'workspaceSynchronizationChanged'>>()
  const broadcasts = ChangeCallbackMixin<Event<'broadcastMessage'>>()
  const applicationEvents = ChangeCallbackMixin<ApplicationEvent>()

  /** In this order, so that whoever loads anew when they hear of it gets what is new. */
  function changeResource(event: ResourceChanged): void {
    if (event.resource === 'ACCESS_TOKEN' && !event.changes.reloadNeeded)
      accessToken = event.changes.changed as string | null
    dropLoads(event.resource, event.identifiers)
    for (const { resource, identifiers, tell } of subscribers)
      if (resource === event.resource && isEqual(identifiers, event.identifiers)) tell(event)
    for (const told of applicationEventsOf(event)) applicationEvents.triggerChange(told)
  }

  /** The store names what is new in the queue; this page keeps the whole. */
  function changeQueue({ queue: whole, set = [], removed = [] }: Event<'queueChanged'>): void {
    const actions = new Map((whole ?? queue).map(action => [action.uuid, action]))
    // In this order: a queue that is put in place again names its actions in both.
    for (const uuid of removed) actions.delete(uuid)
    for (const action of set) actions.set(action.uuid, action)
    queue = [...actions.values()]
    queueChanges.triggerChange(queue)
  }

  const follow: { [Name in StoreEvent['name']]: (event: Extract<StoreEvent, { name: Name }>) => unknown } = {
    resourceChanged: changeResource,
    queueChanged: changeQueue,
    onlineStatusChanged({ onLine, status }) {
      connection = { onLine, status }
      connectionChanges.triggerChange(connection)
    },
    reconnectSucceeded: () => reconnects.triggerChange(),
    reconnectFailed: () => losses.triggerChange(),
    workerError({ workerErrorType, data }) {
      earlyErrors?.push({ workerErrorType, data })
      workerErrors.triggerChange({ workerErrorType, data })
    },
    syncStatusChanged: ({ syncStatus }) => syncStatuses.triggerChange(syncStatus),
    listSynchronizationChanged: ({ listId, synchronization }) =>
      listSynchronizations.triggerChange({ listId, synchronization }),
    workspaceSynchronizationChanged: ({ workspaceId, synchronization }) =>
      workspaceSynchronizations.triggerChange({ workspaceId, synchronization }),
    legacyEvent: ({ args }) => applicationEvents.triggerChange(args as unknown as ApplicationEvent),
    broadcastMessage: event => broadcasts.triggerChange(event),
  }

  return {
    handleEvent(event: StoreEvent): void {
      if (Object.hasOwn(follow, event.name)) follow[event.name](event as never)
      else console.warn('Unknown event name', event.name)
    },
    /** Another store answers from now on. What it told before it knew this page is not known here. */
    loadAllAnew(): void {
      // The workspaces are followed through the events of the application.
      const followed = [{ resource: 'WORKSPACES_WITH_LISTS' as const, identifiers: {} }, ...subscribers]
      const changed = new Map(
        followed.map(({ resource, identifiers }) => [
          resource + JSON.stringify(identifiers),
          { resource, identifiers },
        ]),
      )
      for (const each of changed.values())
        changeResource({ name: 'resourceChanged', ...each, changes: { reloadNeeded: true } })
    },
    subscribe(resource: ResourceName, identifiers: object, tell: (event: ResourceChanged) => void): Stop {
      const subscriber = { resource, identifiers, since: Date.now(), tell }
      subscribers = [...subscribers, subscriber]
      return () => {
        subscribers = subscribers.filter(each => each !== subscriber)
      }
    },
    onBroadcastMessage: ({ resource, identifiers }: BroadcastAddress, callback: (message: object) => void): Stop =>
      broadcasts.onChange(
        event => event.resource === resource && isEqual(event.identifiers, identifiers) && callback(event.message),
      ),
    getAccessToken: () => accessToken,
    onApplicationEvent: applicationEvents.onChange,

    /** What everybody may ask and follow. */
    readers: {
      isOnline: () => connection.onLine,
      getConnection: () => connection,
      onConnectionChanged: connectionChanges.onChange,
      getQueue: () => queue,
      /** Since when somebody on this page has followed the entries of a list. Undefined: nobody does. */
      getEntriesFollowedSince: (listId: number): number | undefined =>
        subscribers.find(({ resource, identifiers }) => resource === 'LIST_ENTRIES' && isEqual(identifiers, { listId }))
          ?.since,
      onQueueChange: queueChanges.onChange,
      onReconnectSucceeded: reconnects.onChange,
      onReconnectFailed: losses.onChange,
      onWorkerError(callback: (error: Event<'workerError'>) => void): Stop {
        const early = earlyErrors ?? []
        earlyErrors = undefined
        for (const error of early) callback(error)
        return workerErrors.onChange(callback)
      },
      onSyncStatusChanged: syncStatuses.onChange,
      onListSynchronizationChanged: listSynchronizations.onChange,
      onWorkspaceSynchronizationChanged: workspaceSynchronizations.onChange,
      /** Of all places that this page sees. */
      onAnyBroadcastMessage: broadcasts.onChange,
    },
  }
}
