import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { defineWidget, type WidgetPreset, widgetTypes } from '../framework/widgets'

type Row = readonly [
  translateId: WidgetPreset['translateId'],
  descriptionTranslateId: WidgetPreset['descriptionTranslateId'],
  assignedToCurrentUser: boolean,
  dueFilter: 'day' | 'week' | null,
]
const presets: readonly Row[] = [
  ['DASHBOARD_VIEW.MY_DAY', 'DASHBOARD_VIEW.MY_DAY_EXPLANATION', true, 'day'],
  ['DASHBOARD_VIEW.MY_WEEK', 'DASHBOARD_VIEW.MY_WEEK_EXPLANATION', true, 'week'],
  ['DASHBOARD_VIEW.MY_TASKS', 'DASHBOARD_VIEW.MY_TASKS_EXPLANATION', true, null],
  ['DATE_FILTER_OPERATORS.TODAY', 'DASHBOARD_VIEW.TODAY_EXPLANATION', false, 'day'],
  ['DATE_FILTER_OPERATORS.THIS_WEEK', 'DASHBOARD_VIEW.THIS_WEEK_EXPLANATION', false, 'week'],
  ['PROGRESS_RING', 'PROGRESS_RING_WIDGET_DESCRIPTION', false, null],
]

export default defineWidget({
  type: widgetTypes.progressRing,
  sortOrder: 2,
  widgetScope: 'userView',
  component: () => import('./progress-ring').then(file => file.ProgressRingWidget),
  settingsComponent: () => import('./progress-ring-settings').then(file => file.ProgressRingWidgetSettings),
  getSupportedLists: lists => lists.filter(isListSomeKindOfTaskList),
  getPresets({ virtualElements }, getImage) {
    const roles = new Set<string>(virtualElements.map(({ resourceRole }) => resourceRole))
    if (!['stage', 'assignments', 'dueDate'].every(role => roles.has(role))) return []
    return presets.map(([translateId, descriptionTranslateId, assignedToCurrentUser, dueFilter]) => ({
      widgetType: widgetTypes.progressRing,
      groupId: 'charts',
      columns: 2,
      height: 240,
      translateId,
      descriptionTranslateId,
      imageSrc: getImage('progress_ring.png'),
      settings: { sourceFilter: null, filter: null, aggregationId: null, assignedToCurrentUser, dueFilter },
    }))
  },
})
