import { defineElements } from '#client/shell'

const personalViews = defineElements({
  'tavrik-user-agenda-view': () => import('./lists/agenda-view').then(file => file.AgendaView),
  'tavrik-user-today-view': () => import('./lists/today-view').then(file => file.TodayView),
  'tavrik-user-done-view': () => import('./lists/done-view').then(file => file.DoneView),
  'tavrik-user-all-view': () => import('./lists/all-view').then(file => file.AllView),
  'tavrik-user-assignments-view': () => import('./lists/assignments-view').then(file => file.AssignmentsView),
  'tavrik-user-calendar-view': () => import('./calendar/calendar-view').then(file => file.UserCalendarView),
  'tavrik-user-kanban-view': () => import('./board/board-view').then(file => file.UserBoardView),
  'tavrik-user-resource-planning-view': () => import('./workload/workload-view').then(file => file.UserWorkloadView),
  'tavrik-user-tags-view': () => import('./lists/tags-view').then(file => file.TagsView),
})
export default personalViews

declare module '#client/shell' {
  interface Elements extends PersonalViewScreens {}
}
type PersonalViewScreens = typeof personalViews
