import { defineWidget, widgetTypes } from '../framework/widgets'

/** Its presets come from the configuration of the app. */
export default defineWidget({
  type: widgetTypes.listChart,
  sortOrder: 1,
  widgetScope: 'listView',
  component: () => import('./chart-widget').then(file => file.ChartWidget),
  settingsComponent: () => import('./chart-settings').then(file => file.ChartWidgetSettings),
  getPresets: ({ list, listElements, getUsualPresets }) =>
    list ? getUsualPresets({ widgetType: widgetTypes.listChart, list, listElements }) : [],
})
