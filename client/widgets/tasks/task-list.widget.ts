import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { defineWidget, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.taskList,
  sortOrder: 9,
  widgetScope: 'userView',
  component: () => import('./task-list').then(file => file.TaskListWidget),
  settingsComponent: () => import('./task-list-settings').then(file => file.TaskListWidgetSettings),
  getSupportedLists: lists => lists.filter(isListSomeKindOfTaskList),
  getPresets: (_, getImage) => [
    {
      widgetType: widgetTypes.taskList,
      groupId: 'lists',
      columns: 3,
      height: 600,
      translateId: 'LIST',
      translateValues: { listType: 'taskList' },
      descriptionTranslateId: 'TASK_LIST_WIDGET_DESCRIPTION',
      imageSrc: getImage('task_list.png'),
      settings: { sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] } },
    },
  ],
})
