import { joinNames } from '#client/core'
import { type CellProps, defineFieldView } from '../field-view'
import { markFound } from '../text/marked-text'
import { drawCategoryAs } from './category-chip'
import { getCategories } from './find-categories'
import { countFitting } from './fitting-labels'

function Categories(props: CellProps) {
  const categories = getCategories(props)
  const chips = categories.map(category => drawCategoryAs(category, markFound(category.name, props)))
  const names = categories.map(({ name }) => name)
  const fitting = props.room && names.length > 1 ? countFitting(names, props.room) : names.length
  if (fitting === names.length) return chips
  return [
    ...chips.slice(0, fitting),
    <span key="more" class="ui-meta tavrik-more-labels" title={joinNames(names.slice(fitting))}>
      +{names.length - fitting}
    </span>,
    // On paper there is room for all.
    <span key="rest" class="tavrik-labels-on-paper">
      {chips.slice(fitting)}
    </span>,
  ]
}

export default defineFieldView('Categories', {
  iconClassNames: 'ti ti-labels',
  Cell: Categories,
  dialog: 'categories',
  Row: () => import('./categories-row').then(file => file.CategoriesElementControlRows),
  Input: () => import('./categories-input').then(file => file.CategoriesFieldInput),
  Settings: () => import('./categories-settings').then(file => file.CategoriesElementSettings),
})
