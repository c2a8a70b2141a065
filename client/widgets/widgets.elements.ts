import { defineElements } from '#client/shell'

const widgetElements = defineElements({
  'tavrik-user-dashboard': () => import('./hosts/dashboard-home').then(file => file.DashboardHome),
  'tavrik-empty-dashboard': () => import('./hosts/empty-dashboard').then(file => file.EmptyDashboard),
  'tavrik-graph-view': () => import('./graph/graph-view').then(file => file.GraphView),
  'tavrik-widgets-view': () => import('./hosts/list-dashboard').then(file => file.ListDashboard),
  'tavrik-user-widgets-view': () => import('./hosts/user-widgets-view').then(file => file.UserWidgetsView),
  'tavrik-user-grouped-bar-chart-view': () =>
    import('./grouped/bar-chart-view').then(file => file.UserGroupedBarChartView),
  'tavrik-user-grouped-pie-chart-view': () =>
    import('./grouped/pie-chart-view').then(file => file.UserGroupedPieChartView),
  'tavrik-unknown-widget': () => import('./framework/widget-container').then(file => file.UnknownWidget),
})
export default widgetElements

declare module '#client/shell' {
  interface Elements extends WidgetElements {}
}
type WidgetElements = typeof widgetElements
