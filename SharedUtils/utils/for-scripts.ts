/** What only scripts from outside ask for, as `tavrikApi.utils`. */
import type { Category, ListElement } from '#contract/lists'
import { type ElementResourceRole, elementResourceRoles } from '../constants/data-model/resources'
import { type Comparison, compileModus } from '../filters/modes'

export const pureReverse = <T>(array: readonly T[]): T[] => array.toReversed()

/** Of a field or a category; absent where an app gave it none. */
export const getResourceRole = ({ resourceRole }: Pick<ListElement | Category, 'resourceRole'>): string | undefined =>
  resourceRole ?? undefined

const elementRoles: ReadonlySet<unknown> = new Set(Object.values(elementResourceRoles))
/** The part that an app gave the field; absent where it has none. */
export const getElementType = ({ resourceRole }: Pick<ListElement, 'resourceRole'>): ElementResourceRole | undefined =>
  elementRoles.has(resourceRole) ? (resourceRole as ElementResourceRole) : undefined

export const matchesInModus = ({ value, ...comparison }: Comparison & { value: unknown }): boolean =>
  compileModus(comparison)(value)
