import { defineControl } from '../control-view'

export default defineControl('personsInput', {
  name: 'ELEMENTCATEGORIES.PERSONS',
  description: 'ELEMENTCATEGORIES_EXPLANATIONS.PERSONS',
  icon: 'users',
  Control: () => import('./persons-control').then(file => file.PersonsControl),
  Settings: () => import('./persons-settings').then(file => file.PersonsControlSettings),
  needsAreas: true,
})
