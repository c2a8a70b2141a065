import type { Blocks } from './building-blocks'

const makeQueryAccessors = ({ makeLoaders, makeCommands }: Blocks) => ({
  ...makeCommands('updateRecentlyChangedResourcesOfList'),
  globalEntries: () =>
    makeLoaders('GLOBAL_ENTRIES', {}, [
      'search',
      'luceneSearch',
      'luceneSearchSubentries',
      'load',
      'loadAll',
      'loadGroups',
      'loadForCalendarView',
      'loadAggregationsForCalendarView',
      'loadForTagsView',
      'loadForAssignmentsView',
      'loadStatisticsForFormsApp',
      'loadStatisticsForTodosApp',
      'loadStatisticsForQuillbrookApp',
      'loadAggregationsForProjectsDashboard',
      'loadAggregationsForRecruitingDashboard',
      'loadCategoriesByElementResourceRole',
    ]),
})
export default makeQueryAccessors

declare module '#client/store' {
  interface AccessorAreas {
    queries: ReturnType<typeof makeQueryAccessors>
  }
}
