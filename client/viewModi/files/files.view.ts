import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.FILES,
  component: () => import('./files-view').then(file => file.FilesView),
  showsEntries: false,
})
