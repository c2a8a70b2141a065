import { Chip } from '#client/ui'
import type { Category } from '#contract/lists'
import { type CellProps, defineFieldView, readValue } from '../field-view'

/** In the entry's own order. Those that the field does not have any more are left out. */
export function getCategories({ entry, element }: Pick<CellProps, 'entry' | 'element'>): Category[] {
  const all = element.elementData?.predefinedCategories ?? []
  return (readValue(entry, element, 'categories') ?? []).flatMap(id => all.find(category => category.id === id) ?? [])
}

export default defineFieldView('Categories', {
  iconClassNames: 'ti ti-labels',
  Cell: props =>
    getCategories(props).map(({ uuid, name, colorHex }) => (
      <Chip key={uuid} color={colorHex}>
        {name}
      </Chip>
    )),
  text: props =>
    getCategories(props)
      .map(({ name }) => name)
      .join(', '),
})
