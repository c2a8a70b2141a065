import { defineListImporter } from '../define-importer'

export default defineListImporter({
  key: 'MS_TODO',
  id: 'mstodo',
  name: 'Microsoft To Do',
  iconClassNames: 'fa fa-windows',
  dialog: 'MSTodoImportDialog',
  // As CSV has: this one comes first.
  sortOrder: 4,
  skipWorkspaceSelection: true,
  service: 'mstodo',
})
