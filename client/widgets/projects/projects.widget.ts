import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { defineWidget, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.projects,
  sortOrder: 6,
  widgetScope: 'userView',
  component: () => import('./projects').then(file => file.ProjectsOverviewWidget),
  settingsComponent: () => import('./projects-settings').then(file => file.ProjectsOverviewWidgetSettings),
  getSupportedLists: lists => lists.filter(isListSomeKindOfTaskList),
  getPresets: (_, getImage) => [
    {
      widgetType: widgetTypes.projects,
      groupId: 'lists',
      columns: 4,
      height: 600,
      translateId: 'LISTS',
      translateValues: { listType: 'project' },
      descriptionTranslateId: 'PROJECTS_OVERVIEW_WIDGET_DESCRIPTION',
      imageSrc: getImage('projects.png'),
      settings: { aggregateBy: null },
    },
  ],
})
