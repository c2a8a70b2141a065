import { defineControl } from '../control-view'

export default defineControl('dateInput', {
  name: 'ELEMENTCATEGORIES.DATE',
  description: 'DATE_INPUT_CONTORL_DESCRIPTION',
  icon: 'calendar',
  Control: () => import('./date-control').then(file => file.DateControl),
  Settings: () => import('./date-settings').then(file => file.DateControlSettings),
  needsAreas: true,
})
