import { defineControl } from '../control-view'

export default defineControl('textOutput', {
  name: 'TEXT_OUTPUT_CONTROL',
  description: 'TEXT_OUTPUT_CONTROL_DESCRIPTION',
  icon: 'typography',
  Control: () => import('./output-control').then(file => file.OutputControl),
  Settings: () => import('./output-settings').then(file => file.OutputControlSettings),
})
