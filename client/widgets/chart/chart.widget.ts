import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { defineWidget, type WidgetPreset, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.chart,
  sortOrder: 1,
  widgetScope: 'userView',
  component: () => import('./chart-widget').then(file => file.ChartWidget),
  settingsComponent: () => import('./chart-settings').then(file => file.ChartWidgetSettings),
  getSupportedLists: lists => lists.filter(isListSomeKindOfTaskList),
  getPresets({ virtualElements }, getImage) {
    const keyOf = (role: string) => virtualElements.find(({ resourceRole }) => resourceRole === role)?.key
    const [stage, assignments, tags, dueDate] = ['stage', 'assignments', 'tags', 'dueDate'].map(keyOf)
    const preset = (
      name:
        | 'CUSTOM_CHART'
        | 'TASK_STATUS_BY_LIST'
        | 'ENTRIES_BY_STATUS'
        | 'TASK_STATUS_BY_ASSIGNEE'
        | 'TAG_USAGE'
        | 'ENTRIES_BY_STAGE',
      picture: string,
      groupByLevel1ElementKey: string,
      more: object,
    ): WidgetPreset => ({
      widgetType: widgetTypes.chart,
      groupId: 'charts',
      columns: 4,
      height: 360,
      translateId: name,
      descriptionTranslateId: `${name}_DESCRIPTION`,
      imageSrc: getImage(`${picture}.png`),
      settings: {
        sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] },
        aggregateByKey: 'count',
        virtualFilterTree: {},
        groupByLevel1ElementKey,
        groupByLevel2ElementKey: null,
        chartTypeKey: 'bar',
        ...more,
      },
    })
    const byStatus = { groupByLevel2ElementKey: 'taskStatus' }
    const ring = { chartTypeKey: 'doughnut', showLegend: true }
    return [
      preset('CUSTOM_CHART', 'custom_chart', 'listId', {}),
      ...(dueDate ? [preset('TASK_STATUS_BY_LIST', 'task_status_by_project', 'listId', byStatus)] : []),
      ...(dueDate ? [preset('ENTRIES_BY_STATUS', 'tasks_by_status', 'taskStatus', ring)] : []),
      ...(dueDate && assignments
        ? [preset('TASK_STATUS_BY_ASSIGNEE', 'task_status_by_assignee', assignments, byStatus)]
        : []),
      ...(tags ? [preset('TAG_USAGE', 'tag_usage', tags, ring)] : []),
      ...(stage ? [preset('ENTRIES_BY_STAGE', 'tasks_by_stage', stage, ring)] : []),
    ]
  },
})
