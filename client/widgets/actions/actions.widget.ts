import { defineWidget, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.actions,
  sortOrder: 10,
  widgetScope: 'userView',
  component: () => import('./actions').then(file => file.ActionsWidget),
  settingsComponent: () => import('./actions-settings').then(file => file.ActionsWidgetSettings),
  getPresets: (_, getImage) => [
    {
      widgetType: widgetTypes.actions,
      groupId: 'utilities',
      columns: 2,
      height: 240,
      translateId: 'LIST_SETTINGS_DIALOG.SECTIONS.ACTIONS',
      descriptionTranslateId: 'ACTIONS_WIDGET_DESCRIPTION',
      imageSrc: getImage('actions.png'),
      settings: { actions: [] },
    },
  ],
})
