/** The entries of many lists: from this device where it keeps every one of them, else from the server. */
import { groupBy, keyBy, uniq } from 'es-toolkit'
import type { CalendarRange, CalendarSource, EntriesOfSources, ListSource } from '#contract/global-entries'
import type { ListElement } from '#contract/lists'
import type { AppType } from '#shared/apps/apps'
import {
  type CalendarSpan,
  findCalendarEntries,
  findOccurrences,
  findRepeating,
  openCalendarSources,
  withoutRepeated,
} from '#shared/queries/calendar'
import { searchLists } from '#shared/queries/global-search'
import { openSources } from '#shared/queries/sources'
import { entryData } from '../actions/entry-data'
import type { Collaborators, LoaderFunctions } from '../interfaces'
import { findRecord, isEverythingKept, watchReadScope } from '../sync/subjects'
import { OfflineError } from '../transport/tavrik-fetch'
import { makeBreather, runAbortable } from './abortable'
import { loadAllPages } from './all-pages'
import { luceneSearch, luceneSearchSubentries } from './lucene'

/**
 * One list can have several sources, such as two date fields in a calendar: sources of lists 7, 7
 * and 9 give 7 and 9.
 */
const listIdsOf = (sources: readonly { listId: number }[]) => uniq(sources.map(({ listId }) => listId))
const noDays = { listEntries: [], listEntriesTotalPerDay: {}, listEntriesFilteredTotalPerDay: {} }

/**
 * Brings a question into the form that both the server and the local path take. Sources count as
 * visible unless they say otherwise, a missing filter becomes null, and a range that is no valid
 * date throws here.
 */
function readCalendarQuestion(question: { range: object; sources?: unknown[] }) {
  const { start, end } = question.range as CalendarRange
  const visible = ((question.sources ?? []) as CalendarSource[]).filter(({ visible = true }) => visible)
  const sources = visible.map(({ listId, dateElementId, filter = null }) => ({ listId, dateElementId, filter }))
  return { sources, dateFrom: new Date(start).toISOString(), dateTo: new Date(end).toISOString() }
}

export default function makeGlobalEntriesLoader(collaborators: Collaborators) {
  const {
    inMemoryDb,
    optimisticState,
    merge,
    localLists,
    tavrikFetch,
    connectionChecker,
    AbortRequestService,
    settings,
  } = collaborators
  // Passes the entries of an answer through `localLists.arrived` and leaves the rest, such as
  // totals, as it came. An error of the request reaches the caller.
  async function arrived<Answer extends Pick<EntriesOfSources, 'listEntries'>>(
    asked: Promise<Answer> | Answer,
  ): Promise<Answer> {
    const listEntries = await localLists.arrived(Promise.resolve(asked).then(answer => answer.listEntries))
    return { ...(await asked), listEntries }
  }

  // Expects that all the lists are here, which the callers check first. An abort is noticed
  // between two lists, not within one.
  async function loadHere(
    sources: readonly ListSource[],
    query: string | null | undefined,
    page: { skip?: number; limit?: number },
    checkAborted: () => void,
  ) {
    const open = (listIds: readonly number[]) => listIds.map(listId => localLists.read(listId))
    const listIds = listIdsOf(sources)
    const breathe = makeBreather()
    // `data` and `opened` belong together: the sources were opened on exactly that state, so they
    // are only replaced as a pair.
    let [data, opened] = [optimisticState.getData(), openSources(open(listIds), sources, query)]
    const renew = () => {
      // Every pause lets changes in. Another object from `getData` means another state, and then
      // the sources are opened anew.
      if (data !== optimisticState.getData())
        [data, opened] = [optimisticState.getData(), openSources(open(listIds), sources, query)]
      return opened
    }
    // What is worked out ahead is kept up meanwhile, so the answer is of one moment all the same.
    for (const listId of listIds) {
      checkAborted()
      renew().prepare(localLists.read(listId))
      await breathe()
    }
    checkAborted()
    // Nothing is awaited between the last renewal and the read, so the page and its total come
    // from the same state.
    return renew().read(page)
  }

  // Works out the repetitions of entries within the span. It first looks whether any rule applies,
  // as only then the recurrence library is needed.
  async function loadOccurrences(given: readonly CalendarSource[], span: CalendarSpan) {
    const open = () => {
      const lists = listIdsOf(given).map(listId => localLists.read(listId))
      return withoutRepeated(openCalendarSources(lists, given)).map(source => {
        const rules = Object.values(
          optimisticState.getData().get('RECURRENCE_RULES', { listId: source.list.listId }) ?? {},
        )
        return { source, rules: findRepeating(source, rules, span) }
      })
    }
    const repeating = open().filter(({ rules }) => rules.length)
    if (!repeating.length) return []
    // Templates refer to entries of other lists.
    const referenced = repeating.flatMap(({ source }) =>
      source.list.elements.flatMap(({ elementData }) => elementData?.childList?.id ?? []),
    )
    // The library and the referenced lists load side by side. A failed import goes through
    // `failToLoad`.
    const [[library, { createRecurrenceRuleUtils }]] = await Promise.all([
      Promise.all([import('rrule-temporal'), import('#shared/recurrence/occurrences')]).catch(collaborators.failToLoad),
      inMemoryDb.ensureStatesAreLoaded({ listIds: referenced }),
    ])
    const data = optimisticState.getData()
    const joining = {
      utils: createRecurrenceRuleUtils(library),
      usersById: keyBy(
        (data.get('USERS', {}) ?? []).flatMap(({ id }) => entryData(data).person(id) ?? []),
        ({ id }) => id,
      ),
      getEntryForIdentifiers: (identifiers: { listId: number; uuid: string }) => data.get('LIST_ENTRY', identifiers),
    }
    // Opened again, since lists and rules may have changed while the imports were awaited. What
    // was found before only served to decide whether to load.
    return open().flatMap(({ source, rules }) =>
      rules.length ? findOccurrences(source, { rules, span, ...joining }) : [],
    )
  }

  return {
    // Answers from here when the lists are kept or the connection is known to be gone, else from
    // the server. When the server turns out to be out of reach, it is searched here after all,
    // except for a search in the archive.
    async search(_, { loadFromCache, abortKey, ...given }) {
      await optimisticState.initialLoad
      const question = { ...given, query: given.query.trim() }
      // Without `listIds` the question is about everything, so everything must be kept, and a
      // search in all apps can't be answered from here.
      const areHere = () =>
        question.listIds
          ? localLists.areHere(question.listIds as number[])
          : !question.searchInAllApps && isEverythingKept(inMemoryDb.getData())
      // An address can't say "in none of the lists".
      const isLocal =
        question.listIds?.length === 0 || (loadFromCache && (await areHere())) || !connectionChecker.isOnline()
      const searchHere = () => {
        const breathe = makeBreather()
        // Collects the lists that could not be opened, so that the caller can tell an incomplete
        // result from a complete one. It is read only after `searchLists` has finished; spread any
        // earlier, it would still be empty.
        const missingListIds: number[] = []
        const search = async (checkAborted: () => void) => ({
          ...(await searchLists(question, {
            workspaces: optimisticState.getData().get('WORKSPACES_WITH_LISTS', {}) ?? [],
            appType: settings.appType as AppType,
            async open({ id: listId }) {
              if (listId === undefined) return undefined
              if (!findRecord(inMemoryDb.getData(), { listId })) {
                missingListIds.push(listId)
                return undefined
              }
              await Promise.all([breathe(), inMemoryDb.ensureListStateIsLoaded({ listId })])
              checkAborted()
              // A list can have a record and still no elements after loading. It counts as missing
              // then.
              if (optimisticState.getData().get('LIST_ELEMENTS', { listId })) return localLists.read(listId)
              missingListIds.push(listId)
              return undefined
            },
          })),
          ...(missingListIds.length && { missingListIds }),
        })
        return runAbortable(AbortRequestService, { name: 'loadGlobalSearchResultsFromCache', abortKey }, search)
      }
      // Copies lack what was archived before they were made: that there is nothing only the server can say.
      if (isLocal && !question.searchInArchive) return searchHere()
      // Begins before the request, so that a list which goes out of reach while the answer is on
      // its way is noticed and its elements are not merged.
      const hasLeft = watchReadScope(inMemoryDb)
      async function askServer() {
        const found = await tavrikFetch('GET entries/search', question)
        // A copy is kept up to date, and may have newer ones by now.
        const isNew = ({ listId }: ListElement) => !inMemoryDb.isListAvailableOffline({ listId }) && !hasLeft(listId)
        const groups = Object.entries(groupBy((found.listElements ?? []).filter(isNew), ({ listId }) => listId))
        // Awaited so that the elements are in place before the entries go through `arrived`. A
        // list that fails to merge doesn't spoil the search.
        await Promise.allSettled(
          groups.map(([listId, listElements]) => merge.onListElementsArrived({ listId: Number(listId), listElements })),
        )
        return found
      }
      const found = await arrived(askServer()).catch(error => {
        // It takes a while until a lost connection is known.
        if (error instanceof OfflineError && !question.searchInArchive) return undefined
        throw error
      })
      return found ?? searchHere()
    },
    luceneSearch: (_, question) => luceneSearch(collaborators, question),
    luceneSearchSubentries: (_, question) => luceneSearchSubentries(collaborators, question),

    load: (_, { abortKey, ...question }) =>
      runAbortable(AbortRequestService, { name: 'buildEntriesFromSources', abortKey }, async checkAborted => {
        // The limit of 1000 holds for the local path. The request carries `question` as the caller
        // gave it.
        const { query, skip, limit = 1000 } = question
        const sources = question.sources as ListSource[]
        if (await localLists.areHere(listIdsOf(sources))) return loadHere(sources, query, { skip, limit }, checkAborted)
        return arrived(tavrikFetch('POST users/me/entries', question))
      }),
    loadAll: (_, { sources, abortKey }) =>
      runAbortable(AbortRequestService, { name: 'globalEntriesLoader.loadAll', abortKey }, async checkAborted => {
        if (await localLists.areHere(listIdsOf(sources as ListSource[])))
          return loadHere(sources as ListSource[], null, {}, checkAborted)
        // Each page overwrites the total, so the one returned is that of the last page.
        let filteredTotal = 0
        const listEntries = await loadAllPages(async page => {
          const answer = await arrived(tavrikFetch('POST users/me/entries', { sources, ...page }))
          filteredTotal = answer.filteredTotal
          return answer.listEntries
        }, checkAborted)
        return { filteredTotal, listEntries }
      }),
    loadForTagsView: async (_, question) => arrived(tavrikFetch('POST users/me/entries/tags', question)),
    loadForAssignmentsView: async (_, { assignedToUserAllId, ...page }) =>
      arrived(tavrikFetch('POST users/me/entries/assigned-to/:assignedToUserAllId', page, { assignedToUserAllId })),

    // The limits per day go to the server only; the local answer holds all entries of the span and
    // no totals per day.
    async loadForCalendarView(_, { limitPerDay, skipPerDay, ...given }) {
      const question = readCalendarQuestion(given)
      const listIds = listIdsOf(question.sources)
      if (!listIds.length) return noDays
      if (!(await localLists.areHere(listIds)))
        return arrived(tavrikFetch('POST users/me/entries/calendar', { ...question, limitPerDay, skipPerDay }))
      const span = { from: Date.parse(question.dateFrom), to: Date.parse(question.dateTo) }
      const virtualOccurrences = await loadOccurrences(question.sources, span)
      // Read only now, because waiting for the occurrences may have let changes in.
      const lists = listIds.map(listId => localLists.read(listId))
      return {
        listEntries: findCalendarEntries(openCalendarSources(lists, question.sources), span),
        virtualOccurrences,
      }
    },
    async loadAggregationsForCalendarView(_, given) {
      const question = readCalendarQuestion(given)
      // The totals per day come from the server even when the lists are here. Without visible
      // sources nothing is asked.
      return question.sources.length ? tavrikFetch('POST users/me/entries/calendar-aggregations', question) : noDays
    },
  } satisfies LoaderFunctions<'GLOBAL_ENTRIES'>
}
