/** Comes with the first of them: the names of what each one needs would grow in the page's first script. */
export const screens = {
  DashboardHome: () => import('./hosts/dashboard-home').then(file => file.DashboardHome),
  EmptyDashboard: () => import('./hosts/empty-dashboard').then(file => file.EmptyDashboard),
  GraphView: () => import('./graph/graph-view').then(file => file.GraphView),
  ListDashboard: () => import('./hosts/list-dashboard').then(file => file.ListDashboard),
  UserWidgetsView: () => import('./hosts/user-widgets-view').then(file => file.UserWidgetsView),
  UserGroupedBarChartView: () => import('./grouped/bar-chart-view').then(file => file.UserGroupedBarChartView),
  UserGroupedPieChartView: () => import('./grouped/pie-chart-view').then(file => file.UserGroupedPieChartView),
  UnknownWidget: () => import('./framework/widget-container').then(file => file.UnknownWidget),
}
