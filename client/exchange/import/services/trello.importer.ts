import { defineListImporter } from '../define-importer'

export default defineListImporter({
  key: 'TRELLO',
  id: 'trello',
  name: 'Trello',
  iconClassNames: 'fa fa-trello',
  dialog: 'CreateListFromTrelloDialog',
  sortOrder: 1,
  service: 'trello',
})
