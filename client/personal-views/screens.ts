/** Comes with the first of them: the names of what each one needs would grow in the page's first script. */
export const screens = {
  AgendaView: () => import('./lists/agenda-view').then(file => file.AgendaView),
  TodayView: () => import('./lists/today-view').then(file => file.TodayView),
  DoneView: () => import('./lists/done-view').then(file => file.DoneView),
  AllView: () => import('./lists/all-view').then(file => file.AllView),
  AssignmentsView: () => import('./lists/assignments-view').then(file => file.AssignmentsView),
  UserCalendarView: () => import('./calendar/calendar-view').then(file => file.UserCalendarView),
  UserBoardView: () => import('./board/board-view').then(file => file.UserBoardView),
  UserWorkloadView: () => import('./workload/workload-view').then(file => file.UserWorkloadView),
  TagsView: () => import('./lists/tags-view').then(file => file.TagsView),
  UserFilesView: () => import('./files/user-files-view').then(file => file.UserFilesView),
}
