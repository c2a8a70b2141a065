import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.GANTT,
  component: () => import('./gantt-view').then(file => file.GanttView),
  settings: () => import('./gantt-view-settings').then(file => file.GanttViewSettings),
  requiredFields: ['Subentries', 'Date', 'Dependencies'],
  worksOffline: true,
})
