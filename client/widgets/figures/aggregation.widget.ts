import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { isCategoryDone } from '#shared/tasks/tasks'
import { defineWidget, type WidgetPreset, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.aggregation,
  sortOrder: 3,
  widgetScope: 'userView',
  component: () => import('./aggregation').then(file => file.AggregationWidget),
  settingsComponent: () => import('./aggregation-settings').then(file => file.AggregationWidgetSettings),
  getSupportedLists: lists => lists.filter(isListSomeKindOfTaskList),
  getPresets({ virtualElements }, getImage) {
    const stage = virtualElements.find(({ resourceRole }) => resourceRole === 'stage')
    const done = stage?.elementData?.predefinedCategories.find(isCategoryDone)
    if (!stage || !done) return []
    const isDone = (negated: boolean) => ({
      AND: { TERMS: [{ elementKey: stage.key, modus: 'equals', negated, filterCategories: [done.key] }] },
    })
    const preset = (
      translateId: 'TOTAL_ENTRIES' | 'INCOMPLETE_ENTRIES' | 'COMPLETED_ENTRIES',
      picture: string,
      virtualFilterTree: object,
    ): WidgetPreset => ({
      widgetType: widgetTypes.aggregation,
      groupId: 'charts',
      columns: 2,
      height: 240,
      translateId,
      descriptionTranslateId: `${translateId}_DESCRIPTION`,
      imageSrc: getImage(picture),
      settings: {
        sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] },
        aggregateBy: 'count',
        virtualFilterTree,
      },
    })
    return [
      preset('TOTAL_ENTRIES', 'total_tasks.png', {}),
      preset('INCOMPLETE_ENTRIES', 'incompleted_tasks.png', isDone(true)),
      preset('COMPLETED_ENTRIES', 'completed_tasks.png', isDone(false)),
    ]
  },
})
