import { defineListImporter } from '../define-importer'

export default defineListImporter({
  key: 'WUNDERLIST',
  id: 'wunderlist',
  name: 'Wunderlist',
  iconClassNames: 'ti ti-favorites-o',
  dialog: 'WunderlistImportDialog',
  dialogBefore: 'PitchTodoAppDialog',
  sortOrder: 2,
})
