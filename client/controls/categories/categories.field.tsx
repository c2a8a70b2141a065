import { type CellProps, defineFieldView } from '../field-view'
import { foldToRoom, looks } from '../fold-to-room'
import { markFound } from '../text/marked-text'
import { drawCategoryAs } from './category-chip'
import { getCategories } from './find-categories'

function Categories(props: CellProps) {
  const categories = getCategories(props)
  const chips = categories.map(category => drawCategoryAs(category, markFound(category.name, props)))
  const names = categories.map(({ name }) => name)
  return foldToRoom(chips, names, looks.chip, props.room)
}

export default defineFieldView('Categories', {
  iconClassNames: 'ti ti-labels',
  Cell: Categories,
  dialog: 'categories',
  Row: () => import('./categories-row').then(file => file.CategoriesElementControlRows),
  Input: () => import('./categories-input').then(file => file.CategoriesFieldInput),
  Settings: () => import('./categories-settings').then(file => file.CategoriesElementSettings),
})
