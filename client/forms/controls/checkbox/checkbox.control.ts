import { defineControl } from '../control-view'

export default defineControl('checkboxInput', {
  name: 'ELEMENTCATEGORIES.CHECKBOX',
  description: 'CHECKBOX_INPUT_CONTROL_DESCRIPTION',
  icon: 'checkbox',
  Control: () => import('./checkbox-control').then(file => file.CheckboxControl),
  Settings: () => import('./checkbox-settings').then(file => file.CheckboxControlSettings),
})
