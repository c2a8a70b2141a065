import { isEqual, pickBy } from 'es-toolkit'
import type { Category, ElementData } from '#contract/lists'
import { rebaseCategories } from '../categories/edited-categories'

type Settings = Readonly<Record<string, unknown>>
const categoriesOf = ({ predefinedCategories = [] }: ElementData): Category[] => predefinedCategories

/**
 * What is to be saved of a field's settings after somebody edited them: their own changes, on top of what others have
 * changed since. Undefined where there are none.
 */
export function rebaseSettings(before: Settings, edited: Settings, current: Settings): Settings | undefined {
  const changed = pickBy(edited, (value, key) => !isEqual(value, before[key as string])) as Settings
  if (!Object.keys(changed).length) return undefined
  const categories = 'predefinedCategories' in changed && {
    predefinedCategories: rebaseCategories(categoriesOf(before), categoriesOf(changed), categoriesOf(current)),
  }
  return { ...current, ...changed, ...categories }
}
