import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.FORM,
  component: () => import('./form-view').then(file => file.FormView),
  settings: () => import('./settings/form-view-settings').then(file => file.FormViewSettings),
  worksOffline: true,
  showsEntries: false,
})
