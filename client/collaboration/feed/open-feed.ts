/** The activities of one place, the newest first: pages from the store, kept current by what the store tells. */
import { throttle } from 'es-toolkit'
import { carryOut, keepTrying, peek, type Scope } from '#client/core'
import type { Activity, ActivityPage } from '#contract/activities'
import type { ListElement } from '#contract/lists'
import { isComment, newestFirst } from '#shared/activities/feed'
import { type ActivityFilter, activityModes, activityTypes } from '#shared/constants/data-model/activities'
import type { ComposerState } from '../composer'
import { type PagedList, type PageQuestion, pagedList } from '../paged-list'

const { FILTER } = activityTypes
const pageSize = 25
/** In milliseconds. */
const pauseBetweenReloads = 5000

type FeedPlace = Pick<ComposerState, 'modus' | 'listEntry$' | 'list$' | 'workspace$' | 'onCommentCreated'>

/** Of a field that was just hidden from somebody, nobody tells them any more, nor of one that is gone. */
function followHiddenFields(scope: Scope, listId: number, reload: () => Promise<void>): void {
  const accessor = scope.service('TavrikStore').elements({ listId })
  let known: readonly string[] = []
  function take(elements: readonly ListElement[]): void {
    const uuids = elements.map(({ uuid }) => uuid)
    if (known.some(uuid => !uuids.includes(uuid))) carryOut(reload())
    known = uuids
  }
  scope.own(accessor.subscribe(({ elements }) => take(elements)))
  carryOut(accessor.load().then(take))
}

/** What was taken from somebody's sight can be anywhere in a feed of many lists. */
function followHiddenPlaces(scope: Scope, reload: () => Promise<void>): void {
  const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
  scope.own(
    scope
      .service('TavrikStore')
      .accesses()
      .subscribe(() => carryOut(reload())),
  )
  scope.own(
    allListsById$.onChange((lists, before) => {
      if (Object.keys(before ?? {}).some(id => !(id in lists))) carryOut(reload())
    }),
  )
}

/** `soughtUuid`: the feed reaches back to this activity from the start, however old it is. */
export function openFeed(
  scope: Scope,
  place: FeedPlace,
  filter: ActivityFilter,
  soughtUuid?: string,
): PagedList<Activity> {
  const { modus, listEntry$, list$, workspace$ } = place
  const store = scope.service('TavrikStore')
  const entry = peek(listEntry$)
  const list = peek(list$)
  const workspace = peek(workspace$)
  // What offline apps hold of comments is complete. Of changes the device may hold less than the server.
  const loadFromCache = filter === FILTER.COMMENTS && scope.service('appConfig').get('offlineFirst')

  function ask({ skip, limit, targetUuid }: PageQuestion, wanted = filter): Promise<ActivityPage> {
    const question = { filter: wanted, skip, limit, loadFromCache }
    const around = { ...question, ...(targetUuid && { targetActivityUuid: targetUuid }) }
    if (modus === activityModes.LIST_ENTRY && entry)
      return store.entry({ listId: entry.listId, uuid: entry.uuid }).loadActivities(around)
    if (modus === activityModes.LIST && list) return store.list({ id: list.id }).loadActivities(around)
    if (modus === activityModes.WORKSPACE && workspace)
      return store.workspace({ id: workspace.id }).loadActivities(around)
    if (modus === activityModes.USER) return store.currentUser().loadActivities(question)
    return Promise.reject(new Error(`Invalid activities mode: ${modus}`))
  }

  async function askForNewest(wanted = filter): Promise<ActivityPage> {
    const holdsSought = ({ activities }: ActivityPage) => activities.some(({ uuid }) => uuid === soughtUuid)
    const page = await ask({ skip: 0, limit: pageSize }, wanted)
    if (!soughtUuid || !page.thereAreMoreResults || holdsSought(page)) return page
    const around = await ask({ skip: 0, limit: 2, targetUuid: soughtUuid }, wanted)
    // With a page of what was said before it.
    return holdsSought(around) ? ask({ skip: 0, limit: around.skipped + pageSize }, wanted) : page
  }

  const isHere = ({ listId, listEntryUUID, workspaceId }: Activity): boolean => {
    if (modus === activityModes.LIST_ENTRY) return listId === entry?.listId && listEntryUUID === entry?.uuid
    if (modus === activityModes.LIST) return listId === list?.id
    return modus === activityModes.USER || workspaceId === workspace?.id
  }
  const isWanted = (activity: Activity): boolean =>
    isHere(activity) &&
    (filter === FILTER.COMMENTS ? isComment(activity) : filter === FILTER.SYSTEM_MESSAGES ? !isComment(activity) : true)
  const isConcerned = (changed: { listId?: number; workspaceId?: number }): boolean => {
    if (modus === activityModes.USER) return true
    if (modus !== activityModes.WORKSPACE)
      return changed.listId !== undefined && changed.listId === (entry?.listId ?? list?.id)
    if (changed.listId === undefined) return changed.workspaceId === workspace?.id
    const held = scope.service('WorkspacesAndListsLiveCache').allListsById$
    return peek(held)[changed.listId]?.workspaceId === workspace?.id
  }

  const feed = pagedList<Activity>(scope, {
    load: async question => {
      const isFirst = question.skip === 0 && !question.targetUuid
      const { activities, thereAreMoreResults, skipped } = await (isFirst ? askForNewest() : ask(question))
      return { records: activities, thereAreMoreResults, skipped }
    },
    /** Of what people said, the device holds a copy. Else a comment would seem lost that waits for the connection. */
    async loadPart({ key }) {
      if (filter !== FILTER.NONE || key !== 'NOT_AVAILABLE_OFFLINE') return []
      return askForNewest(FILTER.COMMENTS).then(
        ({ activities }) => activities,
        () => [],
      )
    },
    sort: newestFirst,
    firstPage: pageSize,
    pageSize,
    canTarget: modus !== activityModes.USER,
  })

  /** What was read before stays in sight, unless so much is new that some of it would be missing in between. */
  async function takeNews(): Promise<void> {
    if (peek(feed.state$).at !== 'loaded') return feed.reload()
    const { activities, thereAreMoreResults } = await ask({ skip: 0, limit: pageSize })
    if (scope.isEnded) return
    const held = new Set(peek(feed.records$).map(({ uuid }) => uuid))
    if (thereAreMoreResults && held.size && !activities.some(({ uuid }) => held.has(uuid))) return feed.reload()
    feed.add(activities)
  }
  const reload = throttle(keepTrying(scope, takeNews), pauseBetweenReloads, {
    edges: ['leading', 'trailing'],
  })
  scope.own(() => reload.cancel())

  const listId = modus === activityModes.LIST_ENTRY ? entry?.listId : modus === activityModes.LIST && list?.id
  if (listId) followHiddenFields(scope, listId, feed.reload)
  else followHiddenPlaces(scope, feed.reload)

  // Guests hear of their own comment in no other way, until much has gathered.
  scope.own(place.onCommentCreated(comment => feed.add([comment].filter(isWanted))))
  const bus = scope.service('ApplicationEventBus')
  scope.own(bus.on('tavrik-activities-added', added => feed.add(added.filter(isWanted))))
  scope.own(bus.on('tavrik-activities-changed', changed => feed.change(changed.filter(isWanted))))
  scope.own(bus.on('tavrik-activities-removed', removed => feed.remove(removed.map(({ uuid }) => uuid))))
  scope.own(bus.on('tavrik-activities-might-be-outdated', place => isConcerned(place) && reload()))
  scope.own(bus.on('tavrik-activities-might-be-missing', reload))
  return feed
}
