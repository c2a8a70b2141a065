import type { ComponentChildren } from 'preact'
import { Chip } from '#client/ui'
import type { Category } from '#contract/lists'

export const drawCategory = (category: Category) => drawCategoryAs(category, category.name)

/** With other words than its name, or parts of it marked. */
export const drawCategoryAs = ({ uuid, colorHex }: Category, words: ComponentChildren) => (
  <Chip key={uuid} color={colorHex}>
    {words}
  </Chip>
)
