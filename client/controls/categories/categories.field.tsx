import { type CellProps, defineFieldView } from '../field-view'
import { markFound } from '../text/marked-text'
import { drawCategoryAs } from './category-chip'
import { getCategories } from './find-categories'

const Categories = (props: CellProps) =>
  getCategories(props).map(category => drawCategoryAs(category, markFound(category.name, props)))

export default defineFieldView('Categories', {
  iconClassNames: 'ti ti-labels',
  Cell: Categories,
  dialog: 'categories',
  Row: () => import('./categories-row').then(file => file.CategoriesElementControlRows),
  Input: () => import('./categories-input').then(file => file.CategoriesFieldInput),
  Settings: () => import('./categories-settings').then(file => file.CategoriesElementSettings),
})
