import { defineWidget, widgetTypes } from '../framework/widgets'

export default defineWidget({
  type: widgetTypes.stickyNote,
  sortOrder: 20,
  widgetScope: 'universal',
  component: () => import('./sticky-note').then(file => file.StickyNoteWidget),
  showHeader: false,
  beginsWithWriting: true,
  getPresets: (_, getImage) => [
    {
      widgetType: widgetTypes.stickyNote,
      groupId: 'utilities',
      columns: 3,
      height: 240,
      translateId: 'STICKY_NOTES',
      descriptionTranslateId: 'WIDGETS.NOTE.DESCRIPTION',
      imageSrc: getImage('sticky_notes.png'),
      settings: { text: '', font: 'arial', backgroundColor: '#fff9c6', textColor: '#000000' },
    },
  ],
})
