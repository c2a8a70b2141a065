/**
 * Whole views of one list in one answer: lists with their counts, boards, and what stands under the columns of tables.
 */
import { isEqual } from 'es-toolkit'
import type { KanbanData } from '#contract/entry-queries'
import { aggregateKanban, readKanban } from '#shared/queries/kanban'
import { typeNameOf } from '#shared/queries/numbers'
import { readListView } from '#shared/queries/pages'
import { aggregateTable } from '#shared/queries/table-aggregations'
import type { TaskData } from '#shared/tasks/tasks'
import type { Collaborators, LoaderFunctions } from '../interfaces'
import { takeAccesses } from '../storage/people'
import { askForAccesses } from '../transport/accesses'
import { readBoardSurroundings } from './local-lists'
import { luceneSearch, luceneSearchSubentries } from './lucene'

export default function makeListViewsLoader(collaborators: Collaborators) {
  const { inMemoryDb, optimisticState, localLists, tavrikFetch, connectionChecker } = collaborators
  const isHere = (listId: number) => localLists.areHere([listId])

  /**
   * A board of people has columns for the members of the workspace too, which may not be kept here although the list
   * is.
   */
  async function loadMembers(listId: number, elementId: number): Promise<void> {
    // Only a list with a visibility of 1 in a known workspace goes on from here; for others the
    // board is read with what is already there.
    const { workspaceId, visibility } = optimisticState.getData().get('LIST', { id: listId }) ?? {}
    const isOfPeople = localLists
      .read(listId)
      .elements.some(element => element.id === elementId && typeNameOf(element) === 'Persons')
    if (!isOfPeople || workspaceId === undefined || visibility !== 1) return
    const workspace = { workspaceId }
    await inMemoryDb.ensureWorkspaceStateIsLoaded(workspace)
    // Members that are kept already are not asked for again, and offline the board does without
    // them.
    if (inMemoryDb.getData().get('ACCESSES_PER_WORKSPACE', workspace) || !connectionChecker.isOnline()) return
    // Not everybody may know them; they get the board without.
    const members = await askForAccesses(tavrikFetch, workspace).catch(() => undefined)
    if (members) await inMemoryDb.update(step => takeAccesses(step, workspace, members))
  }

  /** Moving a column starts from the order in which they stand. */
  async function keepColumnOrders(
    listId: number,
    { elementX, elementY, kanbanSortedCategoryIdsX, kanbanSortedCategoryIdsY }: KanbanData,
  ): Promise<void> {
    // The second axis is there only for boards with an `elementY`. Without one its id is
    // undefined, and the loop skips it.
    const axes = [[elementX.id, kanbanSortedCategoryIdsX] as const, [elementY?.id, kanbanSortedCategoryIdsY] as const]
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    // The order is compared inside the update, against the state that is about to change. An equal
    // one is not written again.
    await inMemoryDb.update(step => {
      for (const [elementId, sortedCategoryIds] of axes) {
        if (
          elementId === undefined ||
          isEqual(step.get('CATEGORY_SORT_ORDER', { listId, elementId })?.sortedCategoryIds, sortedCategoryIds)
        )
          continue
        step.set('CATEGORY_SORT_ORDER', { listId, elementId }, { listId, elementId, sortedCategoryIds })
      }
    })
  }

  return {
    async loadForListView({ listId }, { taskData, ...question }) {
      // `isHere` is awaited first and the list read right after it, with nothing awaited in
      // between.
      if (await isHere(listId))
        return readListView(localLists.read(listId), {
          ...question,
          taskData: (taskData ?? undefined) as TaskData | undefined,
        })
      // The server gets only whether there is a task style, as a boolean, while the local path
      // needs the whole `taskData`.
      const asked = tavrikFetch(
        'POST lists/:listAllId/entries/filter/list',
        { ...question, taskStyle: Boolean(taskData) },
        { listAllId: listId },
      )
      const listEntries = await localLists.arrived(asked.then(answer => answer.listEntries))
      return { ...(await asked), listEntries }
    },
    async loadForKanbanView({ listId }, question) {
      // Boards with a second axis are left to the server even when the list is kept, so `isKept`
      // is needed again below.
      const isKept = await isHere(listId)
      if (isKept && !question.elementIdY) {
        // Has to finish before the board is read, as members that arrive later would have no
        // columns in it.
        await loadMembers(listId, question.elementIdX)
        return readKanban(localLists.read(listId), question, readBoardSurroundings(optimisticState.getData(), listId))
      }
      const asked = tavrikFetch('POST lists/:listAllId/entries/filter/kanban', question, { listAllId: listId })
      // For a list that is not kept, the order of the columns is stored before the board is
      // returned, so a move right afterwards finds it. If storing fails, the board is shown all
      // the same.
      const [board, kanbanData] = await Promise.all([
        asked,
        localLists.arrived(asked.then(board => board.kanbanData)),
        // A copy has the order that people made, and must go on placing new columns as the server does.
        isKept || asked.then(board => keepColumnOrders(listId, board).catch(() => {})),
      ])
      return { ...board, kanbanData }
    },
    // `orderBy` is taken out because sums don't depend on the order. The choice between here and
    // the server is the same as for the board itself, so both come from the same side as long as
    // the list stays where it is.
    async loadAggregationsForKanbanView({ listId }, { orderBy: _, ...question }) {
      if ((await isHere(listId)) && !question.elementIdY) return aggregateKanban(localLists.read(listId), question)
      return tavrikFetch('POST lists/:listAllId/entries/filter/kanban-aggregations', question, { listAllId: listId })
    },
    async loadAggregationsForTableView({ listId }, { loadFromCache, ...question }) {
      // `loadFromCache` has a say in whether the answer may come from here, but is not part of
      // what is calculated or sent.
      if (await localLists.findAnswers(listId, { ...question, loadFromCache }))
        return aggregateTable(localLists.read(listId), question)
      return tavrikFetch('POST lists/:listAllId/entries/filter/table-aggregations', question, { listAllId: listId })
    },
    async luceneSearch({ listId }, question) {
      const { entries } = await luceneSearch(collaborators, { ...question, restrictToListIds: [listId] })
      return { entries }
    },
    async luceneSearchSubentries({ listId }, question) {
      const { entries, matchedEntries } = await luceneSearchSubentries(collaborators, {
        ...question,
        restrictToListIds: [listId],
      })
      // The matches come by list id. This question is about one list, so only its own are handed
      // on, and they are undefined when there are none under that id.
      return { entries, matchedEntries: matchedEntries[listId] }
    },
  } satisfies LoaderFunctions<'LIST_ENTRIES'>
}
