import { defineControl } from '../control-view'

export default defineControl('numberInput', {
  name: 'ELEMENTCATEGORIES.NUMBER',
  description: 'NUMBER_INPUT_CONTROL_DESCRIPTION',
  icon: 'number',
  Control: () => import('./number-control').then(file => file.NumberControl),
  Settings: () => import('./number-settings').then(file => file.NumberControlSettings),
})
