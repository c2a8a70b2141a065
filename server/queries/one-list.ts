/** Answers about the entries of one list. They are worked out as on the devices that keep it. */
import { aggregateKanban, readKanban } from '#shared/queries/kanban'
import { countEntries, readListView, readPage, searchEntries } from '#shared/queries/pages'
import { findEntries } from '#shared/queries/readable-list'
import { aggregateTable } from '#shared/queries/table-aggregations'
import { getTaskData } from '#shared/tasks/tasks'
import { openForReading, prepareList } from '../entries/answers'
import { readChangedEntries } from '../entries/synchronization'
import { findCriticalPaths } from '../lists/critical-paths'
import { readStatistics } from '../lists/statistics'
import { readBoardSurroundings } from './boards'
import type { ReadHandlers } from './question'
import { maxEntriesPerPage, openSeenList } from './seen-list'

const shortened = <Asked extends { limit?: number }>(question: Asked): Asked => ({
  ...question,
  limit: Math.min(question.limit ?? 0, maxEntriesPerPage),
})

export const aboutOneList: ReadHandlers = {
  async 'POST lists/:listAllId/entries/filter'({ path, body, ...from }) {
    const list = await openSeenList(from, path.listAllId)
    return readPage(list, shortened(body)).map(list.sight.show)
  },
  'POST lists/:listAllId/entries/filter/total': async ({ path, body, ...from }) =>
    countEntries(await openSeenList(from, path.listAllId), body),
  async 'GET lists/:listAllId/entries/search'({ path, query, ...from }) {
    const list = await openSeenList(from, path.listAllId)
    return searchEntries(list, shortened(query)).map(list.sight.show)
  },
  async 'POST lists/:listAllId/filter/listEntryIds'({ path, body, ...from }) {
    const matching = findEntries(await openSeenList(from, path.listAllId), {
      filter: body.filter,
      allowDeprecated: true,
    })
    const ids = new Set<unknown>(matching.slice().map(({ id }) => id))
    return body.listEntryIds.filter(id => ids.has(id)) as number[]
  },

  async 'POST lists/:listAllId/entries/filter/list'({ path, body: { taskStyle, ...question }, ...from }) {
    const list = await openSeenList(from, path.listAllId)
    // Whoever asks so takes the list for one of tasks.
    const taskData = taskStyle
      ? getTaskData({ list: { resourceType: 'taskList' }, listElements: list.elements })
      : undefined
    const answer = readListView(list, { ...shortened(question), taskData })
    return { ...answer, listEntries: answer.listEntries.map(list.sight.show) }
  },
  async 'POST lists/:listAllId/entries/filter/kanban'({ path, body, ...from }) {
    const list = await openSeenList(from, path.listAllId)
    const board = readKanban(list, body, readBoardSurroundings(from, list.listId))
    return { ...board, kanbanData: board.kanbanData.map(list.sight.show) }
  },
  'POST lists/:listAllId/entries/filter/kanban-aggregations': async ({ path, body, ...from }) =>
    aggregateKanban(await openSeenList(from, path.listAllId), body),
  'POST lists/:listAllId/entries/filter/table-aggregations': async ({ path, body, ...from }) =>
    aggregateTable(await openSeenList(from, path.listAllId), body),

  'GET lists/:listAllId/statistics': async ({ path, ...from }) =>
    readStatistics(from, await prepareList(from, path.listAllId)),
  'GET lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId/critical-paths': async ({
    path,
    ...from
  }) => findCriticalPaths(from, await prepareList(from, path.listAllId), path),
  'POST lists/:listAllId/entries/sync': ({ path, body, ...from }) =>
    readChangedEntries(from, openForReading(from, path.listAllId), body),
}
