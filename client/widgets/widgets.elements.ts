import { defineElements } from '#client/shell'

const widgetElements = defineElements({
  'tavrik-user-dashboard': () => import('./screens').then(file => file.screens.DashboardHome()),
  'tavrik-empty-dashboard': () => import('./screens').then(file => file.screens.EmptyDashboard()),
  'tavrik-graph-view': () => import('./screens').then(file => file.screens.GraphView()),
  'tavrik-widgets-view': () => import('./screens').then(file => file.screens.ListDashboard()),
  'tavrik-user-widgets-view': () => import('./screens').then(file => file.screens.UserWidgetsView()),
  'tavrik-user-grouped-bar-chart-view': () => import('./screens').then(file => file.screens.UserGroupedBarChartView()),
  'tavrik-user-grouped-pie-chart-view': () => import('./screens').then(file => file.screens.UserGroupedPieChartView()),
  'tavrik-unknown-widget': () => import('./screens').then(file => file.screens.UnknownWidget()),
})
export default widgetElements

declare module '#client/shell' {
  interface Elements extends WidgetElements {}
}
type WidgetElements = typeof widgetElements
