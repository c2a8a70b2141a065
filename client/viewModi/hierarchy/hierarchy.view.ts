import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.HIERARCHY,
  component: () => import('./hierarchy-view').then(file => file.HierarchyView),
  requiredFields: ['Subentries'],
  settings: () => import('#client/viewModi/framework').then(file => file.LineSettings),
  worksOffline: true,
})
