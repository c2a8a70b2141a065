import { defineControl } from '../control-view'

export default defineControl('fileInput', {
  name: 'ATTACHMENTS',
  description: 'FILE_INPUT_CONTROL_DESCRIPTION',
  icon: 'paperclip',
  Control: () => import('./files-control').then(file => file.FilesControl),
  Settings: () => import('./files-settings').then(file => file.FilesControlSettings),
  needsAreas: true,
})
