/** What the screen of a list begins with is asked for as soon as its address is known, while the page's files still load. */
import { checked } from '#contract/check'
import { type CommandParamsOf, commands, findLoader, type LoaderDescription, type } from '#contract/define'
import { hasAllId } from '#contract/lists'
import type { ListView } from '#contract/views'
import { firstPageOf } from '#shared/queries/first-page'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { viewTypes } from '#shared/views/view-types'
import { defineCommands } from '../interfaces'
import { listsOf } from '../queries/local-lists'
import { showAtOnce } from '../storage/show-at-once'
import { readLive, takeSome } from '../storage/take-views'
import { makePrefetched } from '../transport/prefetched'
import { awaitFirstCopy } from './first-copy'

const allId = { type: ['string', 'number'] } as const

export const prefetchCommands = commands({
  /**
   * Answers with the view that will open. Of a list that is kept on this device nothing else is asked.
   * `viewAllId`: the one that the address names.
   */
  prefetchList: {
    params: {
      listAllId: allId,
      viewAllId: { type: ['string', 'number', 'absent'] },
      needsFields: { type: ['boolean', 'absent'] },
    },
    result: type<ListView | null>(),
  },
  /** For guests, who have nothing of it on their device. `viewAllId`: the form that the address names. */
  prefetchForm: {
    params: { listAllId: allId, viewAllId: { type: ['string', 'number', 'absent'] } },
    result: type<null>(),
  },
})

declare module '#contract/define' {
  interface Commands extends PrefetchCommands {}
}
type PrefetchCommands = typeof prefetchCommands

/** They begin with the first entries in their own order. Others need all of them, or ask for those in each column. */
const typesInOrder: readonly number[] = [viewTypes.TABLE, viewTypes.LIST]

export default defineCommands(({ inMemoryDb, optimisticState, localLists, tavrikFetch, command }) => {
  const prefetched = makePrefetched(() => inMemoryDb.getData().get('CURRENT_USER', {})?.uuid)
  function findHeldView(listId: number, viewAllId: string | number | undefined): ListView | null {
    const data = optimisticState.getData()
    const wanted = viewAllId ?? data.get('LAST_USED_VIEW_UUID_PER_LIST', { listId })
    const views = readLive(data, 'VIEWS', { listId }) ?? []
    return views.find(view => wanted !== undefined && hasAllId(view, wanted)) ?? null
  }

  async function prefetchList({
    listAllId,
    viewAllId,
    needsFields = false,
  }: CommandParamsOf<'prefetchList'>): Promise<ListView | null> {
    tavrikFetch.usePrefetched(prefetched.take)
    await optimisticState.initialLoad
    const data = optimisticState.getData()
    // The screen looks for the list among all of them first.
    if (data.get('CURRENT_USER', {}))
      awaitFirstCopy({ optimisticState, command }, () =>
        Boolean(optimisticState.getData().get('WORKSPACES_WITH_LISTS', {})),
      ).catch(() => {})
    let isKept = false
    const heldId = listsOf(data).find(list => hasAllId(list, listAllId))?.id
    if (heldId !== undefined) {
      await inMemoryDb.ensureListStateIsLoaded({ listId: heldId })
      isKept = inMemoryDb.isListAvailableOffline({ listId: heldId })
      if (isKept) localLists.loadAnswers().catch(() => {})
      const view = isKept ? findHeldView(heldId, viewAllId) : null
      if (view) return view
    }
    // What an earlier page has left is older than this.
    prefetched.clear()
    const fromDate = new Date().toISOString()
    const elements = needsFields && !isKept ? tavrikFetch('GET lists/:listAllId/elements', { listAllId }) : undefined
    // As the screen asks.
    const lastUsedUuid =
      heldId === undefined
        ? undefined
        : optimisticState.getData().get('LAST_USED_VIEW_UUID_PER_LIST', { listId: heldId })
    const wish = {
      viewType: 'any',
      similarViewAllId: viewAllId ?? lastUsedUuid,
      autoCreatePreferredViewType: false,
    }
    const preferred = tavrikFetch('GET users/me/lists/:listAllId/views/preferred', { ...wish, listAllId })
    /** The screen asks by the list's id, which the address need not name. */
    function keepFor(listId: number): void {
      const list = { listAllId: listId }
      if (elements) prefetched.keep({ request: 'GET lists/:listAllId/elements', asked: [list], answer: elements })
      prefetched.keep({
        request: 'GET users/me/lists/:listAllId/views/preferred',
        asked: [{ ...wish, ...list }],
        answer: preferred,
      })
    }
    elements?.catch(() => {})
    if (heldId !== undefined) keepFor(heldId)
    const view = await preferred
    const { listId } = view
    // Known already, it can't come between while the page asks for all views: they would be asked for again.
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    await showAtOnce(inMemoryDb, step => takeSome(step, 'VIEWS', { listId }, [view]), { staysInMemory: true })
    if (heldId === undefined) keepFor(listId)
    const list = { listAllId: listId }
    // Of a list that is kept here only the view was unknown, since nobody has opened it on this device.
    if (isKept || !typesInOrder.includes(view.type)) return view
    const { params = {} } = findLoader('LIST_ENTRIES', 'load') as LoaderDescription
    const { loadFromCache: _, ...question } = checked(firstPageOf((view.settings?.orderBy ?? null) as OrderBy), params)
    const entries = tavrikFetch('POST lists/:listAllId/entries/filter', question, list)
    prefetched.keep({
      request: 'POST lists/:listAllId/entries/filter',
      asked: [question, list],
      answer: entries,
      // Before the screen was there, nobody heard what others did in this list.
      onUsed: () =>
        void entries.then(() => command('updateRecentlyChangedResourcesOfList', { listId, fromDate })).catch(() => {}),
    })
    return view
  }

  async function prefetchForm({ listAllId, viewAllId }: CommandParamsOf<'prefetchForm'>): Promise<null> {
    await optimisticState.initialLoad
    if (optimisticState.getData().get('ACCESS_TOKEN', {})) return null
    const wish = { viewType: viewTypes.FORM, similarViewAllId: viewAllId }
    const list = tavrikFetch('GET lists/:listAllId', { listAllId })
    const elements = tavrikFetch('GET lists/:listAllId/elements', { listAllId })
    const view = tavrikFetch('GET users/me/lists/:listAllId/views/preferred', { ...wish, listAllId })
    /** The screen asks by the list's id. */
    const isKept = list.then(({ id }) => {
      const found = { listAllId: id }
      prefetched.keep({ request: 'GET lists/:listAllId', asked: [found], answer: list })
      prefetched.keep({ request: 'GET lists/:listAllId/elements', asked: [found], answer: elements })
      prefetched.keep({
        request: 'GET users/me/lists/:listAllId/views/preferred',
        asked: [{ ...wish, ...found }],
        answer: view,
      })
    })
    for (const answer of [elements, view, isKept]) answer.catch(() => {})
    // It may learn that id a moment before this thread does.
    tavrikFetch.usePrefetched((request, asked) =>
      /^GET (users\/me\/)?lists\/:listAllId(\/elements|\/views\/preferred)?$/.test(request)
        ? isKept.then(() => prefetched.take(request, asked) ?? Promise.reject(new Error('Not asked before')))
        : undefined,
    )
    return null
  }
  return { prefetchList, prefetchForm }
})
