/** The messages of one chat: which are loaded, how they follow what happens, and which could not be sent. */
import { isEqual, keyBy, throttle } from 'es-toolkit'
import { carryOut, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { Activity, ActivityPage } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import type { QueuedAction } from '#contract/store'
import { newestFirst, passesFilter } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { type PagedList, type PageQuestion, pagedList } from '../paged-list'
import type { ChatPlace } from './chat'
import { belongsToChat, getChatLevel } from './message-rules'

/**
 * What the chat belongs to, and how its messages are narrowed. Entry, list and workspace may be
 * set together; placeOf picks the narrowest.
 */
export interface ChatSource {
  listEntry$: Observable<ListEntry | null | undefined>
  list$: Observable<List | null | undefined>
  workspace$: Observable<Workspace | null | undefined>
  /** Empty: messages of all levels. */
  createdIn$: Observable<readonly number[] | null | undefined>
  activitiesFilter$: Observable<number | null | undefined>
}

export interface ChatMessages extends PagedList<Activity> {
  /** Messages that lie outside the page, and are answered in it. */
  parentsByUuid$: Observable<Readonly<Record<string, Activity>>>
  /** By the uuid of their message. */
  failedActions$: Observable<Readonly<Record<string, QueuedAction>>>
  /** Calls with messages that have just been written. */
  onAdded(callback: (added: readonly Activity[]) => void): void
}

export const firstPage = 50
const pageSize = 100
/** More than fit into several screens; what lies beyond comes again when it is scrolled to. */
const maxHeld = 200
const refreshPauseMs = 1000

/**
 * An entry wins over a list, and a list over a workspace. For an entry the list id comes from the
 * entry itself, so list$ may still be empty. With none of them set, workspaceId is undefined.
 */
export function placeOf({
  listEntry$,
  list$,
  workspace$,
}: Pick<ChatSource, 'listEntry$' | 'list$' | 'workspace$'>): ChatPlace {
  const entry = listEntry$.getValue()
  const list = list$.getValue()
  const workspace = workspace$.getValue()
  if (entry) return { listId: entry.listId, listEntryUuid: entry.uuid }
  return list ? { listId: list.id } : { workspaceId: workspace?.id }
}

/**
 * Ties a paged list to the store and the event bus. ask fetches the pages, the bus handlers carry
 * later events into the list, and records$ adds refused messages on top. Subscriptions to the bus,
 * the queue and the filters are handed to the scope, which owns them from then on.
 */
export function openMessages(scope: Scope, source: ChatSource): ChatMessages {
  const store = scope.service('TavrikStore')
  const bus = scope.service('ApplicationEventBus')
  const { createdIn$, activitiesFilter$ } = source
  const place$ = scope.DistinctObservableValue(() => placeOf(source))
  // Entries are added or replaced here, but not taken out, even when their message is removed from
  // the list.
  const parents$ = ObservableValue<Readonly<Record<string, Activity>>>({})
  const hearers: ((added: readonly Activity[]) => void)[] = []

  // Turns a question for a page into a request at the level of the chat. Options that aren't set
  // are left out altogether instead of being passed as undefined. Everything is peeked at, so each
  // request uses the place, filter and levels of its own moment.
  function ask(question: PageQuestion): Promise<ActivityPage> {
    const { listId, listEntryUuid, workspaceId } = peek(place$)
    const { targetUuid, ...page } = question
    const filter = peek(activitiesFilter$) ?? undefined
    const common = {
      ...page,
      ...(targetUuid && { targetActivityUuid: targetUuid }),
      ...(filter !== undefined && { filter }),
      includeParentActivities: true,
    }
    // Returns before the levels are looked at: they narrow only the chats of lists and workspaces.
    if (listId && listEntryUuid) return store.entry({ listId, uuid: listEntryUuid }).loadActivities(common)
    const levels = peek(createdIn$)
    // No levels, or an empty array, means no created_in at all, and so messages of all levels.
    const ofPlace = { ...common, ...(levels?.length && { created_in: [...levels] }) }
    return listId
      ? store.list({ id: listId }).loadActivities(ofPlace)
      : store.workspace({ id: workspaceId as number }).loadActivities(ofPlace)
  }

  const list = pagedList<Activity>(scope, {
    async load(question) {
      const { activities, parentActivitiesByUuid, ...page } = await ask(question)
      // Merged, not replaced, because the parents of pages loaded earlier are still needed.
      if (parentActivitiesByUuid) parents$.setValue({ ...peek(parents$), ...parentActivitiesByUuid })
      return { ...page, records: activities }
    },
    sort: newestFirst,
    firstPage,
    pageSize,
    mostHeld: maxHeld,
  })

  // Applies to messages from events and from the queue the same limits that ask puts into its
  // requests: place, levels and filter. Change both together, or a message could appear live and
  // be gone after a reload.
  function isRelevant(activity: Activity): boolean {
    const levels = peek(createdIn$)
    const place = peek(place$)
    return (
      belongsToChat(activity, place) &&
      (!levels?.length || levels.includes(activity.created_in)) &&
      passesFilter(activity, peek(activitiesFilter$) ?? activityTypes.FILTER.NONE, getChatLevel(place))
    )
  }
  // Wraps a handler so that it gets only messages of this chat, and isn't called when none are
  // left.
  const follow = (change: (relevant: readonly Activity[]) => void) => (activities: readonly Activity[]) => {
    const relevant = activities.filter(isRelevant)
    if (relevant.length) change(relevant)
  }
  scope.own(
    bus.on(
      'tavrik-activities-added',
      follow(added => {
        list.add(added)
        for (const hear of hearers) hear(added)
      }),
    ),
  )
  scope.own(
    bus.on(
      'tavrik-activities-changed',
      follow(changed => {
        list.change(changed)
        const byUuid = keyBy(changed, ({ uuid }) => uuid)
        // Parents lie outside the list, so list.change doesn't reach them. Once one of the changed
        // messages is a known parent, all of them are merged in; otherwise the object stays the
        // same.
        if (Object.keys(peek(parents$)).some(uuid => byUuid[uuid])) parents$.setValue({ ...peek(parents$), ...byUuid })
      }),
    ),
  )
  scope.own(
    bus.on(
      'tavrik-activities-removed',
      follow(removed => list.remove(removed.map(({ uuid }) => uuid))),
    ),
  )
  // Of places that are not kept on this device only this is told.
  const refresh = throttle(() => carryOut(list.refresh()), refreshPauseMs)
  // A throttled call may still be pending when the scope ends, and would then refresh a list
  // nobody shows.
  scope.own(() => refresh.cancel())
  scope.own(
    bus.on('tavrik-activities-might-be-outdated', changed => {
      const { listId, workspaceId } = peek(place$)
      // A change that names a list counts for the chat of that list and those of its entries; one
      // that names a workspace counts only where the place has no list. In list 7, a change of
      // list 7 refreshes, and one of the workspace around it doesn't.
      if ('listId' in changed ? changed.listId === listId : !listId && changed.workspaceId === workspaceId) refresh()
    }),
  )
  scope.own(bus.on('tavrik-activities-might-be-missing', refresh))
  const reload = () => carryOut(list.reload())
  // Remembered so that contents can be compared: a new array with the same levels, or undefined
  // after an empty one, must not load everything again.
  let levels = peek(createdIn$) ?? []
  scope.own(
    createdIn$.onChange(next => {
      if (isEqual(levels, next ?? [])) return
      levels = next ?? []
      reload()
    }),
  )
  scope.own(activitiesFilter$.onChange(reload))

  const failedActions$ = ObservableValue.withOptions<Readonly<Record<string, QueuedAction>>>(findFailed(), {
    distinctUntilChanged: true,
  })
  scope.own(store.onQueueChange(() => failedActions$.setValue(findFailed())))

  function findFailed(): Record<string, QueuedAction> {
    const place = peek(place$)
    const failed: Record<string, QueuedAction> = {}
    for (const queued of store.getQueue()) {
      // Counts only comments whose queued action carries an error. Those still waiting, and other
      // kinds of action, are passed over.
      if (!queued.error || !/^CREATE_(LIST|LIST_ENTRY|WORKSPACE)_COMMENT$/.test(queued.action)) continue
      const { uuid, ...target } = queued.identifiers as ChatPlace & { uuid: string }
      // The chat of a list compares the list id alone, so refused comments on its entries are
      // found there too.
      const isHere = place.listEntryUuid
        ? target.listId === place.listId && target.listEntryUuid === place.listEntryUuid
        : place.listId
          ? target.listId === place.listId
          : target.workspaceId === place.workspaceId
      // If the queue holds several refused actions for one uuid, the first is kept.
      if (isHere) failed[uuid] ??= queued
    }
    return failed
  }

  // The store no longer shows what was refused before this page was opened; who wrote it looks for it here.
  const ownId = scope.service('AuthenticationService').getCurrentUserId() ?? null
  const records$ = scope.ComputedObservableValue((): readonly Activity[] => {
    const records = list.records$.getValue()
    // Refused messages are added only where the loaded records reach the newest one. With newer
    // pages still to come they would stand next to messages that don't really precede them.
    if (list.state$.getValue().at !== 'loaded' || list.hasNewer$.getValue()) return records
    // The list may still hold a message that was refused while it was open; this keeps it from
    // appearing twice.
    const known = new Set(records.map(({ uuid }) => uuid))
    const missing = Object.values(failedActions$.getValue())
      .map(queued => toMessage(queued, ownId))
      .filter(message => !known.has(message.uuid) && isRelevant(message))
    return missing.length ? newestFirst([...records, ...missing]) : records
  })

  // The list is spread first, so that the records$ with the refused messages replaces its own.
  return {
    ...list,
    records$,
    parentsByUuid$: parents$.readOnly(),
    failedActions$: failedActions$.readOnly(),
    onAdded: callback => void hearers.push(callback),
  }
}

type Refused = Pick<QueuedAction, 'identifiers' | 'timestamp'> & { payload?: unknown }

/**
 * Makes a queued comment look like a stored message. The payload is spread before uuid, place and
 * author, so it can't override them, while its fields would win over reactions and created_at. No
 * id is set here, and without one getDeliveryState answers 'waiting'.
 */
function toMessage({ identifiers, payload, timestamp }: Refused, userId: number | null): Activity {
  const { uuid, listId, listEntryUuid, workspaceId } = identifiers as ChatPlace & { uuid: string }
  const { LIST_ENTRY, LIST, WORKSPACE } = activityTypes.CREATED_IN
  return {
    reactions: [],
    created_at: timestamp,
    ...(payload as Pick<Activity, 'message' | 'enrichments' | 'parentUUID'>),
    uuid,
    type: activityTypes.TYPE.COMMENT,
    created_in: listEntryUuid ? LIST_ENTRY : listId ? LIST : WORKSPACE,
    userId,
    listId: listId ?? null,
    workspaceId: workspaceId ?? null,
    listEntryUUID: listEntryUuid ?? null,
  } as Activity
}
