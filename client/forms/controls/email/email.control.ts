import { defineControl } from '../control-view'

export default defineControl('emailInput', {
  name: 'EMAIL',
  description: 'EMAIL_INPUT_CONTROL_DESCRIPTION',
  icon: 'mail',
  Control: () => import('./email-control').then(file => file.EmailControl),
  Settings: () => import('./email-settings').then(file => file.EmailControlSettings),
})
