import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'
import { canMakeColumns } from './board/combinations'

export default defineListView({
  type: viewTypes.KANBAN,
  component: () => import('./kanban-view').then(file => file.KanbanView),
  settings: () => import('./kanban-settings').then(file => file.KanbanViewSettings),
  requiredFields: listElements => (listElements.some(canMakeColumns) ? [] : ['Categories']),
  worksOffline: true,
})
