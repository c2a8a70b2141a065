import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.TABLE,
  component: () => import('./table-view').then(file => file.TableView),
  worksOffline: true,
})
