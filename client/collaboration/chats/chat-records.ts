/**
 * Keeps the chats of the user: each joined with its place, its newest message and the user's own settings for it.
 * A build loads only chats that are not there yet. Everything else changes them in place.
 */
import { isEqual, keyBy } from 'es-toolkit'
import {
  hasAnswer,
  ifRefused,
  keepTrying,
  type Needs,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
} from '#client/core'
import type { Activity, LatestActivities } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { Workspace } from '#contract/lists'
import { isComment } from '#shared/activities/feed'
import { type ActivityFilter, activityTypes, enrichmentTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import type { ChatSettings } from '#shared/settings/settings'
import {
  type Chat,
  findChatIn,
  getActivityFilterParams,
  getEffectiveChatSettings,
  getFilterOfChat,
  isCommentOf,
  isKeptOnServerOnly,
  isPrivateChat,
  sortChats,
} from './chat'

export type ChatNeeds = Needs<
  'TavrikStore' | 'AuthenticationService' | 'UserAccessService' | 'WorkspacesAndListsLiveCache' | 'ApplicationEventBus'
>
type Changes = Partial<Omit<Chat, 'uuid'>>

const quietly = { failSilently: true, addToUndoStack: false }

export function keepChats(scope: Scope, needed: ChatNeeds) {
  const { TavrikStore, AuthenticationService, UserAccessService, WorkspacesAndListsLiveCache, ApplicationEventBus } =
    needed
  const { allWorkspaces$, allWorkspacesById$, allListsById$, isLoading$ } = WorkspacesAndListsLiveCache
  const chats$ = ObservableValue<readonly Chat[]>([])
  const loading$ = ObservableValue(true)
  /** A folder is there also for whoever has only a list in it: what is said in the folder is not for them. */
  const mayRead = ({ id }: Workspace) =>
    UserAccessService.hasPermissionsInResource({ workspaceId: id ?? null, permissions: ['getWorkspaceActivities'] })
  const chatSettings$ = scope.DistinctObservableValue(() =>
    getEffectiveChatSettings(AuthenticationService.getUserSettings().chats, allWorkspaces$.getValue(), mayRead),
  )
  /** Which chats there are. Another answer needs a build. */
  const places$ = scope.DistinctObservableValue(() => chatSettings$.getValue().map(({ uuid }) => uuid))
  let latestRun = 0
  let current: Promise<void> | undefined
  let finishFirst = () => {}
  const initialLoad = new Promise<void>(resolve => {
    finishFirst = resolve
  })

  const setChats = (chats: readonly Chat[], isSorted = false) => chats$.setValue(isSorted ? chats : sortChats(chats))

  /** What stays the same keeps its identity, so that only the rows of changed chats are drawn again. */
  function apply(findChanges: (chat: Chat) => Changes | undefined, reorders = true): void {
    let hasChanged = false
    const chats = peek(chats$).map(chat => {
      const changes = findChanges(chat)
      if (!changes || Object.entries(changes).every(([key, value]) => Object.is(chat[key as keyof Chat], value)))
        return chat
      hasChanged = true
      return { ...chat, ...changes }
    })
    if (hasChanged) setChats(chats, !reorders)
  }

  async function loadEnrichmentEntries(activity: Activity | null | undefined): Promise<ListEntry[]> {
    const entries = (activity?.enrichments ?? []).filter(({ type }) => type === enrichmentTypes.LIST_ENTRY)
    const loaded = await Promise.allSettled(
      entries.map(({ listId = 0, listEntryUUID = '' }) => TavrikStore.entry({ listId, uuid: listEntryUUID }).load()),
    )
    return loaded.flatMap(each => (each.status === 'fulfilled' && each.value ? each.value : []))
  }

  function findLatest({ workspaceId, listId, listEntryUuid }: ChatSettings, latest: LatestActivities): Activity | null {
    if (listEntryUuid) return latest.byListAndEntry[listId ?? 0]?.[listEntryUuid] ?? null
    return (listId ? latest.byList[listId] : latest.byWorkspace[workspaceId ?? 0]) ?? null
  }

  const getSynchronization = async (listId: number) =>
    (await TavrikStore.getListSynchronization({ listId })) ??
    (await TavrikStore.getDeactivatedListSynchronizations())[listId]

  async function loadChat(settings: ChatSettings, latest: LatestActivities, comments: LatestActivities): Promise<Chat> {
    const { workspaceId = 0, listId, listEntryUuid } = settings
    const lastActivity = findLatest(settings, latest)
    try {
      const [synchronization, workspace, list, listEntry, enrichmentListEntries] = await Promise.all([
        listId ? getSynchronization(listId) : TavrikStore.getWorkspaceSynchronization({ workspaceId }),
        listId ? null : WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId }),
        listId ? WorkspacesAndListsLiveCache.getList({ id: listId }) : null,
        listId && listEntryUuid
          ? TavrikStore.entry({ listId, uuid: listEntryUuid }).load({ loadFromCache: true })
          : null,
        loadEnrichmentEntries(lastActivity),
      ])
      if (listEntryUuid && !listEntry) throw new TavrikError('NOT_FOUND')
      const chat = { ...settings, synchronization, lastActivity, workspace, list, listEntry, enrichmentListEntries }
      // What was last said further down, in a list of the workspace or an entry of the list, stands in another chat, unless
      // its people want to read the comments of entries here. And messages may have come meanwhile.
      const isFromBelow = listId ? lastActivity?.listEntryUUID && !listEntryUuid : lastActivity?.listId
      const isKnown = lastActivity
        ? !isFromBelow || (listId && settings.areEntryCommentsVisible)
        : !synchronization?.wasSynchronizedAtLeastOnce && !isKeptOnServerOnly(chat)
      const known = isKnown ? chat : { ...chat, lastActivity: null, ...(await loadLast(chat)) }
      return { ...known, isWrittenIn: await findOutWhetherWritten(known, findLatest(settings, comments)) }
    } catch (error) {
      return { ...settings, error: TavrikError.from(error) }
    }
  }

  /** `latest`: the newest comment there or further down. The newest activity can be that somebody has joined since. */
  async function findOutWhetherWritten(chat: Chat, latest: Activity | null): Promise<boolean> {
    const isThere = [chat.lastActivity, latest].some(comment => comment && isCommentOf(chat, comment))
    if (isThere || !latest) return isThere
    // What is not known keeps its place.
    return loadLastComment(chat, activityTypes.FILTER.COMMENTS).then(Boolean, () => true)
  }

  /** The entry was deleted. Of a list that is out of sight nobody can tell: it may come back with its entries. */
  const hasLostEntry = ({ listId, listEntryUuid, error }: Chat): boolean =>
    Boolean(listEntryUuid && error?.key === 'NOT_FOUND' && peek(allListsById$)[listId ?? 0])

  async function build(): Promise<void> {
    const run = ++latestRun
    loading$.setValue(true)
    const wanted = peek(chatSettings$)
    try {
      const places = {
        listIds: wanted.flatMap(({ listId, listEntryUuid }) => (listId && !listEntryUuid ? listId : [])),
        workspaceIds: wanted.flatMap(({ workspaceId, listId }) => (workspaceId && !listId ? workspaceId : [])),
        listEntryIdentifiers: wanted.flatMap(({ listId, listEntryUuid }) =>
          listId && listEntryUuid ? { listId, uuid: listEntryUuid } : [],
        ),
      }
      const loadLatest = (filter: ActivityFilter) =>
        TavrikStore.currentUser().loadLatestActivities({ ...places, filter })
      const { CHAT, COMMENTS } = activityTypes.FILTER
      const [latest, comments] = await Promise.all([loadLatest(CHAT), loadLatest(COMMENTS)])
      const held = new Map(peek(chats$).map(chat => [chat.uuid, chat]))
      const missing = wanted.filter(({ uuid }) => !held.has(uuid) || held.get(uuid)?.error)
      const loaded = new Map(
        (await Promise.all(missing.map(each => loadChat(each, latest, comments)))).map(chat => [chat.uuid, chat]),
      )
      if (run !== latestRun) return
      const present = new Map(peek(chats$).map(chat => [chat.uuid, chat]))
      setChats(
        peek(chatSettings$).flatMap(settings => {
          const chat = loaded.get(settings.uuid) ?? present.get(settings.uuid)
          return chat && !hasLostEntry(chat) ? { ...chat, ...settings } : []
        }),
      )
      const lost = [...loaded.values()].filter(hasLostEntry).map(({ uuid }) => ({ uuid, isRemoved: true }))
      if (lost.length) AuthenticationService.updateUserSettings({ chats: lost }, quietly).catch(() => {})
      finishFirst()
      mendLast()
      // On a new device it may take a while until all messages are there.
      void renew(chat => isPrivateChat(chat) && !chat.lastActivity && !chat.synchronization?.wasSynchronizedAtLeastOnce)
    } finally {
      if (run === latestRun) loading$.setValue(false)
    }
  }

  /** A build that begins while another runs takes its place: whoever waits, waits for the newest. */
  function rebuild(): Promise<void> {
    current = build()
    return current
  }
  async function whenBuilt(): Promise<void> {
    const awaited = current
    await awaited
    if (awaited !== current) await whenBuilt()
  }

  async function loadLastComment(chat: Chat, filter: ActivityFilter = getFilterOfChat(chat)): Promise<Activity | null> {
    const { workspaceId = 0, listId, listEntryUuid } = chat
    const { created_in } = getActivityFilterParams(chat)
    const levels = created_in === undefined ? {} : { created_in: [created_in] }
    const question = { limit: 1, filter, ...levels }
    const feed = listId
      ? listEntryUuid
        ? TavrikStore.entry({ listId, uuid: listEntryUuid })
        : TavrikStore.list({ id: listId })
      : TavrikStore.workspace({ id: workspaceId })
    return feed.loadActivities(question).then(({ activities }) => activities[0] ?? null, ifRefused(null))
  }
  /** What gets lost leaves the message that was there. With `known` the device may not have heard yet of that one. */
  async function loadLast(chat: Chat, known?: Activity | null): Promise<Changes> {
    try {
      const lastActivity = (await loadLastComment(chat)) ?? known ?? null
      const enrichmentListEntries = await loadEnrichmentEntries(lastActivity)
      return { lastActivity, enrichmentListEntries, lastActivityError: null }
    } catch (error) {
      return { lastActivityError: TavrikError.from(error) }
    }
  }

  /** Loads the newest messages of these chats anew. Until then `changes` hold. */
  async function renew(concerned: (chat: Chat) => boolean, changes: Changes = {}): Promise<void> {
    await loadAnew(concerned, changes)
    mendLast()
  }
  async function loadAnew(concerned: (chat: Chat) => boolean, changes: Changes = {}): Promise<void> {
    const chats = peek(chats$).filter(concerned)
    const latest = await Promise.all(
      chats.map(async chat => {
        const last = await loadLast(chat, changes.synchronization && chat.lastActivity)
        return [chat.uuid, { ...changes, ...last }] as const
      }),
    )
    const byUuid = new Map(latest)
    apply(({ uuid }) => byUuid.get(uuid))
  }
  const findLost = () => peek(chats$).find(({ lastActivityError }) => lastActivityError)?.lastActivityError
  const keepLoadingLost = keepTrying(TavrikStore, async () => {
    await loadAnew(({ lastActivityError }) => Boolean(lastActivityError))
    const lost = findLost()
    if (lost) throw lost
  })
  /** Apart from the builds: these load whole chats, and a failure would take the place of one that is open. */
  function mendLast(): void {
    const lost = findLost()
    if (lost) keepLoadingLost(lost)
  }

  async function takeNewest(comments: readonly Activity[]): Promise<void> {
    const newest = comments.toSorted(
      (one, other) => Date.parse(other.created_at ?? '') - Date.parse(one.created_at ?? ''),
    )
    apply(chat => {
      const lastActivity = newest.find(comment => isCommentOf(chat, comment))
      const isOlder = (chat.lastActivity?.created_at ?? '') > (lastActivity?.created_at ?? '')
      return lastActivity && !isOlder ? { lastActivity, lastActivityError: null, isWrittenIn: true } : undefined
    })
    for (const comment of newest.filter(({ enrichments }) => enrichments?.some(({ listEntryUUID }) => listEntryUUID))) {
      const enrichmentListEntries = await loadEnrichmentEntries(comment)
      apply(({ lastActivity }) => (lastActivity?.uuid === comment.uuid ? { enrichmentListEntries } : undefined), false)
    }
  }

  function follow(): void {
    const { on } = ApplicationEventBus
    on('tavrik-activities-added', added => void takeNewest(added.filter(isComment)))
    on('tavrik-activities-changed', changed => {
      const comments = keyBy(changed.filter(isComment), ({ uuid }) => uuid)
      apply(({ lastActivity }) => {
        const comment = lastActivity && comments[lastActivity.uuid]
        return comment ? { lastActivity: comment } : undefined
      })
    })
    on('tavrik-activities-removed', removed => {
      const uuids = new Set(removed.filter(isComment).map(({ uuid }) => uuid))
      void renew(({ lastActivity }) => Boolean(lastActivity && uuids.has(lastActivity.uuid)), { lastActivity: null })
    })
    // Of places that are not kept on this device nothing more is told.
    on('tavrik-activities-might-be-outdated', place => {
      void renew(chat =>
        'listId' in place ? chat.listId === place.listId : chat.workspaceId === place.workspaceId && !chat.listId,
      )
    })
    on('tavrik-collection-listentries-changed', changed => {
      const byUuid = keyBy(changed, ({ uuid }) => uuid)
      apply(chat => {
        const listEntry = chat.listEntry && byUuid[chat.listEntry.uuid]
        const carriesChanged = chat.enrichmentListEntries?.some(({ uuid }) => byUuid[uuid])
        return {
          ...(listEntry && { listEntry }),
          ...(carriesChanged && {
            enrichmentListEntries: chat.enrichmentListEntries?.map(entry => byUuid[entry.uuid] ?? entry),
          }),
        }
      }, false)
    })
    scope.own(
      allWorkspaces$.onChange(() =>
        apply(({ workspaceId, listId, workspace, list }) => {
          if (listId) return { list: peek(allListsById$)[listId] ?? list }
          return { workspace: peek(allWorkspacesById$)[workspaceId ?? 0] ?? workspace }
        }, false),
      ),
    )
    const synchronized = (
      concerned: (chat: Chat) => boolean,
      synchronization: NonNullable<Chat['synchronization']>,
    ) => {
      if (!synchronization?.wasSynchronizedAtLeastOnce) return
      const hasNews = ({ synchronization: held }: Chat) =>
        !isEqual(held?.nextActivitiesWatermark ?? null, synchronization.nextActivitiesWatermark ?? null)
      apply(chat => (concerned(chat) && !hasNews(chat) ? { synchronization } : undefined), false)
      void renew(chat => concerned(chat) && hasNews(chat), { synchronization })
    }
    scope.own(
      TavrikStore.onListSynchronizationChanged(({ listId, synchronization }) => {
        if (synchronization) synchronized(chat => chat.listId === listId, synchronization as never)
        // From now on only the server knows, where the list is not gone.
        else void renew(chat => chat.listId === listId && !chat.lastActivity)
      }),
    )
    scope.own(
      TavrikStore.onWorkspaceSynchronizationChanged(({ workspaceId, synchronization }) =>
        synchronized(chat => !chat.listId && chat.workspaceId === workspaceId, synchronization as never),
      ),
    )
  }

  function start(): void {
    follow()
    const keepBuilding = keepTrying(TavrikStore, async () => {
      await rebuild()
      const failed = peek(chats$).find(({ error }) => error && !hasAnswer(error))
      if (failed) throw failed.error
    })
    scope.own(places$.stream(() => keepBuilding()))
    scope.own(
      chatSettings$.onChange(all => {
        const byUuid = keyBy(all, ({ uuid }) => uuid)
        const before = keyBy(peek(chats$), ({ uuid }) => uuid)
        apply(({ uuid }) => byUuid[uuid])
        // With the comments of entries another message may be the last.
        void renew(
          ({ uuid, areEntryCommentsVisible }) =>
            Boolean(areEntryCommentsVisible) !== Boolean(before[uuid]?.areEntryCommentsVisible),
          { lastActivity: null },
        )
      }),
    )
  }

  let isStarted = false
  return {
    chats$: chats$.readOnly(),
    chatSettings$: chatSettings$ as Observable<readonly ChatSettings[]>,
    loading$: loading$.readOnly(),
    initialLoad,
    whenBuilt,
    findChat: (place: Parameters<typeof findChatIn>[1]) => findChatIn(peek(chats$), place),
    init(): void {
      if (isStarted) return
      isStarted = true
      scope.own(
        ObservableValue.when(AuthenticationService.currentUser$, () =>
          scope.own(ObservableValue.whenNot(isLoading$, start)),
        ),
      )
    },
  }
}
