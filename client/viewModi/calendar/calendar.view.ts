import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

export default defineListView({
  type: viewTypes.CALENDAR,
  component: () => import('./calendar-view').then(file => file.CalendarView),
  settings: () => import('./calendar-view-settings').then(file => file.CalendarViewSettings),
  requiredFields: ['Date'],
  worksOffline: true,
})
