import { defineControl } from '../control-view'

export default defineControl('categoriesInput', {
  name: 'CATEGORIES_INPUT_CONTROL',
  description: 'CATEGORIES_INPUT_CONTROL_DESCRIPTION',
  icon: 'tags',
  Control: () => import('./categories-control').then(file => file.CategoriesControl),
  Settings: () => import('./categories-settings').then(file => file.CategoriesControlSettings),
})
