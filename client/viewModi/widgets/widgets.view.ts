import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.WIDGETS,
  component: () => import('./widgets-view').then(file => file.WidgetsView),
  worksOffline: true,
  showsEntries: false,
})
