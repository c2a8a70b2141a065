import { isElementDueDate } from '#shared/elements/elements'
import { defineWidget, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.day,
  sortOrder: 4,
  widgetScope: 'userView',
  component: () => import('./day').then(file => file.DayWidget),
  settingsComponent: () => import('../framework/usual-settings').then(file => file.UsualWidgetSettings),
  getPresets: ({ virtualElements }, getImage) =>
    virtualElements.some(isElementDueDate)
      ? [
          {
            widgetType: widgetTypes.day,
            groupId: 'calendar',
            columns: 3,
            height: 600,
            translateId: 'DATE_AND_TIME.DAY',
            descriptionTranslateId: 'DAY_WIDGET_DESCRIPTION',
            imageSrc: getImage('day.png'),
            settings: {
              sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] },
              virtualFilterTree: {},
            },
          },
        ]
      : [],
})
