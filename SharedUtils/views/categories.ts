import { pick } from 'es-toolkit'
import type { Category } from '#contract/lists'

/**
 * The categories of a field after somebody has edited them, in the order given; new ones have no `id` yet.
 * Nobody loses a category by not knowing of it: only `deprecated_at` takes one away.
 */
export function mergeCategories(given: readonly Category[], held: readonly Category[], now: string): Category[] {
  const named = given.map(category => {
    const before = held.find(({ id, uuid }) => uuid === category.uuid || id === category.id)
    return {
      uuid: category.uuid,
      ...before,
      ...pick(category, ['name', 'colorHex']),
      resourceRole: category.resourceRole ?? before?.resourceRole ?? null,
      deprecated_at: category.deprecated_at ? (before?.deprecated_at ?? now) : null,
    }
  })
  const others = held.filter(({ id }) => !named.some(category => category.id === id))
  return [...named, ...others].map((category, sortOrder) => ({ ...category, sortOrder }))
}
