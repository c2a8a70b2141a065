import { defineListImporter } from '../define-importer'

export default defineListImporter({
  key: 'ASANA',
  id: 'asana',
  name: 'Asana',
  iconClassNames: 'ti ti-asana',
  dialog: 'CreateListFromAsanaDialog',
  sortOrder: 3,
  service: 'asana',
})
