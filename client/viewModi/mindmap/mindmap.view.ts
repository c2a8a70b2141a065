import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.MINDMAP_V2,
  component: () => import('./current/mindmap-view').then(file => file.MindmapView),
  requiredFields: ['Subentries'],
  settings: () => import('./current/mindmap-settings').then(file => file.MindmapSettings),
  worksOffline: true,
})
