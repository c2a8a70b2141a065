import { defineWidget, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.richText,
  sortOrder: 21,
  widgetScope: 'universal',
  component: () => import('./rich-text').then(file => file.RichTextWidget),
  getPresets: (_, getImage) => [
    {
      widgetType: widgetTypes.richText,
      groupId: 'utilities',
      columns: 4,
      height: 300,
      translateId: 'RICH_TEXT',
      descriptionTranslateId: 'WIDGETS.TEXT.DESCRIPTION',
      imageSrc: getImage('rich_text.png'),
      settings: {},
    },
  ],
})
