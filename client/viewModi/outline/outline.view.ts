import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.OUTLINE,
  component: () => import('./outline-view').then(file => file.OutlineView),
  worksOffline: true,
  // Only in notebooks: elsewhere it says where they are.
  showsEntries: false,
  showsEntryDetails: true,
  fillsBar: true,
})
