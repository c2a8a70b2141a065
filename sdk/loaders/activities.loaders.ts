/**
 * Feeds, chats and searches of comments: from the device where it has all that is asked for, else from the server, for
 * which it stands in.
 */
import { orderBy } from 'es-toolkit'
import type { Activity, ActivityPage } from '#contract/activities'
import { type FeedQuestion, isComment, keptLevels, levelsOf, newestFirst, pageOf } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import {
  compileLuceneTest,
  getLuceneStringFilter,
  LUCENE_IMPLICIT_KEYWORD,
  type LuceneQuery,
} from '#shared/search/lucene'
import { type LatestQuestion, loadLatestActivities } from '../activities/latest'
import {
  activitiesOf,
  areActivitiesAvailableOffline,
  ensureLoaded,
  findActivities,
  onActivitiesArrived,
  subjectIn,
} from '../activities/take'
import { defineLoaders } from '../interfaces'
import { listsOf } from '../queries/local-lists'
import { inBackground } from '../sync/in-background'
import { findRecord, isEverythingKept, isKept, type ListSubject, type Subject, watchReadScope } from '../sync/subjects'

const { CREATED_IN, FILTER } = activityTypes
/** Copies hold these, whatever else they leave out. For others they would stand in with a part, or with nothing. */
const isOfMessages = ({ filter }: FeedQuestion) =>
  filter === FILTER.COMMENTS || filter === FILTER.CHAT || filter === FILTER.PRIVATE_CHAT

/**
 * One question with both ways to answer it. The three members are functions because `loadFeed`
 * picks a way only after the initial load: `subjects` may look into data that is not there before,
 * and `fromDevice` can be run several times, each time with the state of that moment.
 */
interface Feed {
  question: FeedQuestion
  /**
   * When set, it is enough that the subjects are kept on this device. Their activities need not be
   * complete for the filter.
   */
  loadFromCache: boolean | undefined
  /** Whose activities it shows. */
  subjects(): Subject[]
  fromServer(): Promise<ActivityPage>
  fromDevice(): Promise<ActivityPage>
}

const compileCommentSearch = (query: LuceneQuery) =>
  compileLuceneTest<Activity>(query, {
    isEmptyMet: false,
    // Only words without a field name are compared with the message. A term that names a field is
    // met by no comment.
    field(node) {
      const isMet = getLuceneStringFilter(node)
      return ({ message }) => node.field === LUCENE_IMPLICIT_KEYWORD && isMet(message)
    },
  })

/**
 * Feeds of entries, lists and workspaces share `loadFeed` and differ in whose activities they need
 * and which request they send. The feed of the current user chooses by itself between the server
 * and `searchDevice`, and that of an organization comes from the server alone.
 */
export default defineLoaders(collaborators => {
  const { inMemoryDb, optimisticState, tavrikFetch, AbortRequestService } = collaborators

  async function read(subjects: readonly Subject[]): Promise<Activity[]> {
    await optimisticState.initialLoad
    await Promise.all(subjects.map(subject => ensureLoaded(collaborators, subject)))
    // Taken from the optimistic state, and only once each subject is loaded, so that changes which
    // still wait to be sent are included.
    return subjects.flatMap(subject => activitiesOf(optimisticState.getData(), subject))
  }
  /** Where nothing is known of a list, an empty page would be a lie. */
  async function readList(list: ListSubject): Promise<Activity[]> {
    const activities = await read([list])
    // Checked after reading, as reading may be what brings the activities in. A list that is
    // available offline and has no activities gives an empty result, not an error.
    if (!findActivities(optimisticState.getData(), list) && !inMemoryDb.isListAvailableOffline(list))
      throw new TavrikError('NOT_FOUND')
    return activities
  }

  async function loadFeed({ question, loadFromCache, subjects, fromServer, fromDevice }: Feed): Promise<ActivityPage> {
    await optimisticState.initialLoad
    const data = inMemoryDb.getData()
    // Both parts are needed: a level that is not kept here would be missing from the page, even if
    // each subject is complete for the filter.
    const isAllHere =
      levelsOf(question).every(level => keptLevels.includes(level)) &&
      subjects().every(subject => areActivitiesAvailableOffline(data, subject, question.filter))
    // Of a list that is too long for this device, or still to be copied, only the server has all that was said.
    const isContent = loadFromCache && subjects().every(subject => isKept(data, subject))
    if (isContent || isAllHere) return fromDevice()
    const page = withUnsent(question, fromServer, fromDevice)
    if (!isOfMessages(question)) return page
    // Where the device knows nothing either, a lost request must not read as "gone".
    return page.catch(error =>
      fromDevice().catch(() => {
        // The first error is the one to show. That the device has nothing either says less than
        // why the request failed.
        throw error
      }),
    )
  }

  /**
   * With what was written here and waits: the server may answer before it hears of that, and the answer come after it was
   * sent.
   */
  async function withUnsent(
    { skip, targetActivityUuid }: FeedQuestion,
    fromServer: Feed['fromServer'],
    fromDevice: Feed['fromDevice'],
  ): Promise<ActivityPage> {
    // Additions belong on the first page of the plain feed only. Later pages and pages around a
    // certain activity come as the server gives them, as does any page while nothing waits to be
    // sent.
    if (skip || targetActivityUuid || optimisticState.isQueueEmpty()) return fromServer()
    const readHere = () =>
      fromDevice().then(
        ({ activities }) => activities,
        () => [],
      )
    // What the server hasn't confirmed has no `id` yet. This is read before the request, because
    // an activity may be sent, and get its `id`, while the answer is on its way.
    const unsent = (await readHere()).filter(({ id }) => id === undefined)
    const page = await fromServer()
    // With a and b unsent and a already in the server's page, only b is left to add. Without this,
    // a would show twice.
    const missing = new Set(unsent.map(({ uuid }) => uuid))
    for (const { uuid } of page.activities) missing.delete(uuid)
    if (!missing.size) return page
    // Read again and matched by `uuid`, not by a missing `id`: b may have got its `id` by now, and
    // if it was removed meanwhile it must not come back.
    const added = (await readHere()).filter(({ uuid }) => missing.has(uuid))
    return { ...page, activities: newestFirst([...page.activities, ...added]) }
  }
  // To be called when the request is sent, since it watches from then on whether the list leaves
  // what the user may read. If it has, the late answer is shown but not stored. Storing runs in
  // the background, so the page doesn't wait for it.
  function keeping(list: ListSubject) {
    const hasLeft = watchReadScope(inMemoryDb)
    return (page: ActivityPage) => {
      if (!hasLeft(list.listId)) inBackground(() => onActivitiesArrived(collaborators, list, page.activities))
      return page
    }
  }
  const asksForLists = (question: FeedQuestion) => levelsOf(question).some(level => level !== CREATED_IN.WORKSPACE)

  /** All copies, one after the other: a newer search ends this one in between. */
  async function searchDevice(
    question: FeedQuestion & { listIds?: unknown[] | null },
    abortKey: string | null | undefined,
  ): Promise<ActivityPage> {
    const request = AbortRequestService.start({ name: 'loadActivitiesFromOfflineStorage', abortKey })
    try {
      await optimisticState.initialLoad
      const data = inMemoryDb.getData()
      // Without `listIds`, or with null, all lists that have a copy are taken. An empty array
      // takes none.
      const lists = Object.values(data.get('LIST_SYNCHRONIZATIONS', {}) ?? {}).filter(
        ({ listId }) => question.listIds?.includes(listId) ?? true,
      )
      const subjects = [...lists, ...Object.values(data.get('WORKSPACE_SYNCHRONIZATIONS', {}) ?? {})].map(subjectIn)
      const found: Activity[][] = []
      for (const subject of subjects.filter(each => findRecord(data, each))) {
        // Each read gives other calls a chance to run, so a newer search can have started since
        // the last round.
        if (request.wasAborted()) throw request.getAbortError()
        found.push(await read([subject]))
      }
      // Names the lists the search could not cover, so that the caller can say the result is
      // incomplete. If there are none, the length is 0, spreading it adds nothing, and the page
      // has no such property.
      const missingListIds = listsOf(data)
        .map(({ id }) => id)
        .filter(listId => (question.listIds?.includes(listId) ?? true) && !isKept(data, { listId }))
      return { ...pageOf(found.flat(), question, null), ...(missingListIds.length && { missingListIds }) }
    } finally {
      // Runs after success, failure and abort alike, so that no finished search stays registered
      // under its key.
      request.end()
    }
  }

  // Unlike `read`, this goes to the device's database directly and past the optimistic state.
  // Without IndexedDB there is nothing to search, which is no error.
  async function readAllKept(): Promise<Activity[]> {
    await inMemoryDb.initialLoad
    if (!inMemoryDb.isIndexedDBSupported()) return []
    return (
      await Promise.all(['listActivities', 'workspaceActivities'].map(store => inMemoryDb.device.getAll(store)))
    ).flat() as Activity[]
  }

  return {
    LIST_ENTRY: {
      loadActivities({ listId, uuid }, { loadFromCache, ...question }) {
        const isOfEntry = ({ listEntryUUID }: Activity) => listEntryUUID === uuid
        return loadFeed({
          question,
          loadFromCache,
          subjects: () => [{ listId }],
          fromServer: () =>
            tavrikFetch('GET lists/:listAllId/entries/:entryAllId/activities', {
              ...question,
              listAllId: listId,
              entryAllId: uuid,
            }).then(keeping({ listId })),
          // An entry has no copy of its own: its list's activities are read and narrowed down. An
          // unknown list therefore rejects with NOT_FOUND, and `loadFeed` then reports the failed
          // request.
          fromDevice: async () => pageOf((await readList({ listId })).filter(isOfEntry), question, null),
        })
      },
    },
    LIST: {
      loadActivities: ({ id: listId }, { loadFromCache, ...question }) =>
        loadFeed({
          question,
          loadFromCache,
          subjects: () => [{ listId }],
          fromServer: () =>
            tavrikFetch('GET lists/:listAllId/activities', { ...question, listAllId: listId }).then(
              keeping({ listId }),
            ),
          fromDevice: async () =>
            pageOf(asksForLists(question) ? await readList({ listId }) : [], question, CREATED_IN.LIST),
        }),
      async loadCommentUsingAllId({ id: listId }, { activityAllId }) {
        await optimisticState.initialLoad
        if (!areActivitiesAvailableOffline(inMemoryDb.getData(), { listId }, FILTER.COMMENTS))
          throw new TavrikError('BAD_REQUEST', 'Loading a specific comment from the server is not supported, yet.')
        // `activityAllId` may be any of the three, and `includes` compares without converting: the
        // text "12" doesn't find the `id` 12.
        const comment = (await read([{ listId }])).find(({ uuid, id, shortId }) =>
          [uuid, id, shortId].includes(activityAllId),
        )
        if (!comment) throw new TavrikError('NOT_FOUND')
        return comment
      },
    },
    WORKSPACE: {
      loadActivities({ id }, { loadFromCache, ...question }) {
        // Workspace 7 with list 3 and one list without an id gives `[{ workspaceId: 7 }, { listId:
        // 3 }]`. If only the workspace's own level is asked for, or the workspace is unknown here,
        // it is the first alone.
        function subjects(): Subject[] {
          const lists = (asksForLists(question) && optimisticState.getData().get('WORKSPACE', { id })?.lists) || []
          return [{ workspaceId: id }, ...lists.flatMap(({ id: listId }) => (listId ? { listId } : []))]
        }
        return loadFeed({
          question,
          loadFromCache,
          subjects,
          fromServer: () =>
            tavrikFetch('GET workspaces/:workspaceAllId/activities', { ...question, workspaceAllId: id }),
          fromDevice: async () => pageOf(await read(subjects()), question, CREATED_IN.WORKSPACE),
        })
      },
    },
    ORGANIZATION: {
      loadActivities: ({ id }, { filter, skip, limit }) =>
        tavrikFetch('GET organizations/:organizationId/activities', { organizationId: id, filter, skip, limit }),
    },
    CURRENT_USER: {
      async loadActivities(_, { loadFromCache, abortKey, ...question }) {
        await optimisticState.initialLoad
        const fromDevice = () => searchDevice(question, abortKey)
        // An address can't say "in none of the lists".
        if ((loadFromCache && isEverythingKept(inMemoryDb.getData())) || question.listIds?.length === 0)
          return fromDevice()
        const answer = tavrikFetch('GET users/me/activities', question)
        // Other feeds pass the error on, because the device could stand in for them with a part at
        // best.
        return isOfMessages(question) ? answer.catch(fromDevice) : answer
      },
      async loadActivityEnrichments(_, { workspaceId, listId, listEntryUUID, enrichmentTypes = [] }) {
        const all = await read(workspaceId ? [{ workspaceId }] : listId ? [{ listId }] : [])
        // With a `workspaceId` the entry is ignored, just as the list is above. With neither
        // workspace nor list nothing is read, and the result is empty.
        const activities =
          !workspaceId && listEntryUUID ? all.filter(activity => activity.listEntryUUID === listEntryUUID) : all
        const found = newestFirst(activities).flatMap(({ enrichments = [] }) =>
          enrichments.filter(({ type }) => enrichmentTypes.includes(type)),
        )
        // A missing or unreadable date becomes 0 and so goes to the end. Equal dates keep the
        // order that `newestFirst` gave them.
        return orderBy(found, [({ created_at }) => Date.parse(created_at ?? '') || 0], ['desc'])
      },
      loadLatestActivities: (_, question) => loadLatestActivities(collaborators, question as LatestQuestion),
      async luceneSearchComments(_, { query, created_in, listIds, limit = 25 }) {
        const isMet = compileCommentSearch(query)
        const all = await (listIds ? read(listIds.map(listId => ({ listId: listId as number }))) : readAllKept())
        const comments = all.filter(
          activity =>
            isComment(activity) && !activity.deprecated_at && (created_in?.includes(activity.created_in) ?? true),
        )
        const found: Activity[] = []
        // Sorted before testing, so that the loop can stop at `limit` and still has the newest
        // matches. The `id` settles the order of comments with the same date.
        for (const comment of orderBy(comments, ['created_at', 'id'], ['desc', 'asc'])) {
          if (found.length >= limit) break
          if (isMet(comment)) found.push(comment)
        }
        return found
      },
    },
  }
})
