import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.OUTLINE,
  component: () => import('./outline-view').then(file => file.OutlineView),
  worksOffline: true,
  showsEntryDetails: true,
  fillsBar: true,
})
