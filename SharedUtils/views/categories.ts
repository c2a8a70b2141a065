import { pick } from 'es-toolkit'
import type { Category } from '#contract/lists'

/**
 * The categories of a field after somebody has edited them, in the order given; new ones have no `id` yet.
 * Nobody loses a category by not knowing of it: only `deprecated_at` takes one away.
 */
export function mergeCategories(given: readonly Category[], held: readonly Category[], now: string): Category[] {
  const byUuid = new Map(held.map(category => [category.uuid, category]))
  const byId = new Map(held.map(category => [category.id, category]))
  const named = given.map(category => {
    const before = byUuid.get(category.uuid) ?? byId.get(category.id)
    return {
      uuid: category.uuid,
      ...before,
      ...pick(category, ['name', 'colorHex']),
      resourceRole: category.resourceRole ?? before?.resourceRole ?? null,
      deprecated_at: category.deprecated_at ? (before?.deprecated_at ?? now) : null,
    }
  })
  const namedIds = new Set(named.map(({ id }) => id))
  const others = held.filter(({ id }) => !namedIds.has(id))
  return [...named, ...others].map((category, sortOrder) => ({ ...category, sortOrder }))
}
