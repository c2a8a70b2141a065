/**
 * What only some screens ask about entries. Its code is fetched with the first such question, so that no start waits
 * for it.
 */
import { type Collaborators, defineLoaders } from '../interfaces'

type Functions = Record<string, (identifiers: never, params: never) => unknown>

export default defineLoaders(collaborators => {
  function later<Made extends Functions, const Name extends keyof Made>(
    load: () => Promise<{ default(given: Collaborators): Made }>,
    names: readonly Name[],
  ) {
    const call = (name: Name) => async (identifiers: never, params: never) =>
      (await load().catch(collaborators.failToLoad)).default(collaborators)[name]?.(identifiers, params)
    return Object.fromEntries(names.map(name => [name, call(name)])) as unknown as Pick<Made, Name>
  }
  return {
    LIST_ENTRIES: later(
      () => import('./list-views'),
      [
        'loadForListView',
        'loadForKanbanView',
        'loadAggregationsForKanbanView',
        'loadAggregationsForTableView',
        'luceneSearch',
        'luceneSearchSubentries',
      ],
    ),
    GLOBAL_ENTRIES: {
      ...later(
        () => import('./global-entries'),
        [
          'search',
          'luceneSearch',
          'luceneSearchSubentries',
          'load',
          'loadAll',
          'loadForTagsView',
          'loadForAssignmentsView',
          'loadForCalendarView',
          'loadAggregationsForCalendarView',
        ],
      ),
      ...later(() => import('./entry-groups'), ['loadGroups']),
      ...later(
        () => import('./statistics'),
        [
          'loadStatisticsForFormsApp',
          'loadStatisticsForTodosApp',
          'loadStatisticsForQuillbrookApp',
          'loadAggregationsForProjectsDashboard',
          'loadAggregationsForRecruitingDashboard',
          'loadCategoriesByElementResourceRole',
        ],
      ),
    },
  }
})
