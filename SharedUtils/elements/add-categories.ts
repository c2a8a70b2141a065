import type { Category } from '#contract/lists'
import { getColorForNewCategory } from '../formats/colors'
import { foldName } from '../text/fold-name'
import { createUUID } from '../utils/random'

/**
 * With one more category of each name, behind the others. One that is archived comes back under its name: entries still
 * have it, and a second one would take only the new ones. The palette goes on where it has got to, archived ones
 * included.
 */
export function addCategories(categories: readonly Category[], names: readonly string[]): Category[] {
  const archived = new Map(
    categories
      .filter(({ id, deprecated_at }) => id !== undefined && deprecated_at)
      .map(each => [foldName(each.name), each]),
  )
  const back = new Set<Category>()
  const added = names.map((name, index): Category => {
    const before = archived.get(foldName(name))
    if (before && !back.has(before)) {
      back.add(before)
      return { ...before, name, deprecated_at: null }
    }
    const { colorHex } = getColorForNewCategory(categories.length + index)
    return { uuid: createUUID(), name, colorHex, deprecated_at: null }
  })
  return [...categories.filter(category => !back.has(category)), ...added]
}
