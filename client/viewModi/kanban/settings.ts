/** What people choose of a board, and what it means for the fields that the list has at the moment. */
import type { ViewSettings } from '#client/lists'
import type { OrderCriterion } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { canMakeColumns } from './board/combinations'

/** Some views have criteria of other kinds. */
type Criterion = { elementShortId: string; direction: string } | OrderCriterion

export interface KanbanSettings extends ViewSettings {
  /** The short id of the field that makes the columns. */
  sortByX?: string
  /** That of the field that makes the sections. */
  sortByY?: string | null
  /** "COUNT", or the short id of a field whose numbers are added up. */
  aggregateBy?: string | null
  /** Null: as people arrange the entries by hand. */
  orderBy?: readonly Criterion[] | null
}
export const countAggregation = 'COUNT'

/** How the settings name a field. */
export const shortIdOf = ({ shortId, uuid }: Pick<ListElement, 'shortId' | 'uuid'>): string => shortId ?? uuid
export const findByShortId = (elements: readonly ListElement[], shortId: unknown): ListElement | undefined =>
  typeof shortId === 'string' ? elements.find(element => shortIdOf(element) === shortId) : undefined

/** Fields whose numbers can be added up. */
export const canBeAddedUp = ({ elementcategory }: Pick<ListElement, 'elementcategory'>): boolean =>
  elementcategory === elementcategoriesByName.Number.id || elementcategory === elementcategoriesByName.Formula.id

/** The short ids of the fields that say where cards stand. */
export const placingFieldsOf = ({ sortByX, sortByY, orderBy }: KanbanSettings): string[] =>
  [sortByX, sortByY, ...(orderBy ?? []).map(each => ('elementShortId' in each ? each.elementShortId : null))].flatMap(
    shortId => shortId ?? [],
  )

/** Undefined while they fit the list. Fields can be deleted, also while the board is open. */
export function repairSettings(
  { sortByX, sortByY, orderBy }: KanbanSettings,
  elements: readonly ListElement[],
): KanbanSettings | undefined {
  const isAxis = (shortId: unknown) => {
    const element = findByShortId(elements, shortId)
    return element !== undefined && canMakeColumns(element)
  }
  const isOrderSound = (orderBy ?? []).every(
    criterion => !('elementShortId' in criterion) || findByShortId(elements, criterion.elementShortId),
  )
  const isSound = isAxis(sortByX) && (sortByY == null || (isAxis(sortByY) && sortByY !== sortByX)) && isOrderSound
  const first = elements.find(canMakeColumns)
  if (isSound || !first) return undefined
  return { sortByX: shortIdOf(first), sortByY: null, orderBy: null, aggregateBy: countAggregation }
}

/** As the store understands it. */
export function readOrder({ orderBy }: KanbanSettings, elements: readonly ListElement[]): OrderCriterion[] | null {
  const criteria = (orderBy ?? []).flatMap((criterion): OrderCriterion[] => {
    if (!('elementShortId' in criterion)) return [criterion]
    const element = findByShortId(elements, criterion.elementShortId)
    const direction = criterion.direction.toLowerCase() === 'desc' ? 'desc' : 'asc'
    return element ? [{ elementId: element.id, direction }] : []
  })
  return criteria.length ? criteria : null
}

/** Choosing the field of the sections for the columns leaves the board without sections. */
export function chooseAxis(
  settings: KanbanSettings,
  axis: 'x' | 'y',
  shortId: string | null,
): Partial<KanbanSettings> | undefined {
  if (axis === 'y') return shortId !== null && shortId === settings.sortByX ? undefined : { sortByY: shortId }
  if (shortId === null) return undefined
  return { sortByX: shortId, ...(settings.sortByY === shortId && { sortByY: null }) }
}
