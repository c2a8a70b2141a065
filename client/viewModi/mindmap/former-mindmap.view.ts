import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

/** Such views stay, and no new ones are made. */
export default defineListView({
  type: viewTypes.MINDMAP,
  component: () => import('./former/former-mindmap-view').then(file => file.FormerMindmapView),
  requiredFields: ['Hierarchy'],
  settings: () => import('./former/former-settings').then(file => file.FormerMindmapSettings),
  worksOffline: true,
})
