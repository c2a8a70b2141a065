import { defineControl } from '../control-view'

export default defineControl('multipleChoiceTextInput', {
  name: 'MULTIPLE_CHOICE',
  description: 'MULTIPLE_CHOICE_DESCRIPTION',
  icon: 'list-check',
  Control: () => import('./choice-control').then(file => file.ChoiceControl),
  Settings: () => import('./choice-settings').then(file => file.ChoiceControlSettings),
})
