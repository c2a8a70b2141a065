import { defineListImporter } from './define-importer'

export default defineListImporter({
  key: 'CSV',
  id: 'csv',
  name: 'CSV',
  iconClassNames: 'fa fa-table',
  dialog: 'CreateListFromCsvDialog',
  sortOrder: 4,
  isForPhones: true,
})
