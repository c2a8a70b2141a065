import { isElementDueDate } from '#shared/elements/elements'
import { defineWidget, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.monthOverview,
  sortOrder: 5,
  widgetScope: 'userView',
  component: () => import('./month').then(file => file.MonthOverviewWidget),
  settingsComponent: () => import('../framework/usual-settings').then(file => file.UsualWidgetSettings),
  getPresets: ({ virtualElements }, getImage) =>
    virtualElements.some(isElementDueDate)
      ? [
          {
            widgetType: widgetTypes.monthOverview,
            groupId: 'calendar',
            columns: 4,
            height: 390,
            translateId: 'MONTH_OVERVIEW',
            descriptionTranslateId: 'MONTH_OVERVIEW_WIDGET_DESCRIPTION',
            imageSrc: getImage('month_overview.png'),
            settings: {
              sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] },
              virtualFilterTree: {},
            },
          },
        ]
      : [],
})
