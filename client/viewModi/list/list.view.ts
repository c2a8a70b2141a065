import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.LIST,
  component: () => import('./list-view').then(file => file.ListView),
  settings: () => import('#client/viewModi/framework').then(file => file.LineSettings),
  worksOffline: true,
})
