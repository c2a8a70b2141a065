import { defineWidget, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.chat,
  sortOrder: 7,
  widgetScope: 'userView',
  component: () => import('./chat').then(file => file.ChatWidget),
  getPresets: ({ workspaceId }, getImage) =>
    workspaceId === null
      ? []
      : [
          {
            widgetType: widgetTypes.chat,
            groupId: 'utilities',
            columns: 3,
            height: 480,
            translateId: 'CHAT',
            descriptionTranslateId: 'CHAT_WIDGET_DESCRIPTION',
            imageSrc: getImage('chat.png'),
            settings: {},
          },
        ],
})
