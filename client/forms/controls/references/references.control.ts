import { defineControl } from '../control-view'

export default defineControl('referencesInput', {
  name: 'REFERENCES',
  description: 'REFERENCES_INPUT_CONTROL_DESCRIPTION',
  icon: 'link',
  Control: () => import('./references-control').then(file => file.ReferencesControl),
  Settings: () => import('./references-settings').then(file => file.ReferencesControlSettings),
  needsAreas: true,
})
