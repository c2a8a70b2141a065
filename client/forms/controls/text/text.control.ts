import { defineControl } from '../control-view'

export default defineControl('textInput', {
  name: 'ELEMENTCATEGORIES.TEXTFIELD',
  description: 'TEXT_INPUT_CONTROL_DESCRIPTION',
  icon: 'align-left',
  Control: () => import('./text-control').then(file => file.TextControl),
  Settings: () => import('./text-settings').then(file => file.TextControlSettings),
})
