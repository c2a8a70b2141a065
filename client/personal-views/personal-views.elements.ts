import { defineElements } from '#client/shell'

const personalViews = defineElements({
  'tavrik-user-agenda-view': () => import('./screens').then(file => file.screens.AgendaView()),
  'tavrik-user-today-view': () => import('./screens').then(file => file.screens.TodayView()),
  'tavrik-user-done-view': () => import('./screens').then(file => file.screens.DoneView()),
  'tavrik-user-all-view': () => import('./screens').then(file => file.screens.AllView()),
  'tavrik-user-assignments-view': () => import('./screens').then(file => file.screens.AssignmentsView()),
  'tavrik-user-calendar-view': () => import('./screens').then(file => file.screens.UserCalendarView()),
  'tavrik-user-kanban-view': () => import('./screens').then(file => file.screens.UserBoardView()),
  'tavrik-user-resource-planning-view': () => import('./screens').then(file => file.screens.UserWorkloadView()),
  'tavrik-user-tags-view': () => import('./screens').then(file => file.screens.TagsView()),
})
export default personalViews

declare module '#client/shell' {
  interface Elements extends PersonalViewScreens {}
}
type PersonalViewScreens = typeof personalViews
