import type { Category, ListElement } from '#contract/lists'

const known = new WeakMap<readonly Category[], ReadonlyMap<Category['id'], Category>>()

/**
 * Also an archived one. A field may have thousands, and each of its entries may name thousands of them: so they are put
 * in order once.
 */
export function findCategory({ elementData }: Pick<ListElement, 'elementData'>, id: number): Category | undefined {
  const categories = elementData?.predefinedCategories
  if (!categories) return undefined
  let byId = known.get(categories)
  if (!byId) {
    byId = new Map(categories.map(category => [category.id, category]))
    known.set(categories, byId)
  }
  return byId.get(id)
}
