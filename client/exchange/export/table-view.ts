/** What the settings of a table view say about an export: its columns, their order, and that of the entries. */
import type { ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { isHiddenAtFirst } from '#shared/views/hidden-fields'
import { viewTypes } from '#shared/views/view-types'

export interface ExportOrder {
  elementId?: number | null
  column?: string | null
  direction?: string | null
}
export interface ColumnArrangement {
  elementOrder: string[]
  hiddenElements: string[]
  orderBy: ExportOrder[]
}

type Settings = Readonly<Record<string, unknown>>

/** Views may go on naming fields that are gone. */
function findOrder(settings: Settings | undefined, elements: readonly ListElement[]): ExportOrder[] {
  // Older views name one field, by its short id.
  const sorted = elements.find(({ shortId }) => Boolean(shortId) && shortId === settings?.sortBy)
  if (sorted && !settings?.orderBy)
    return [{ elementId: sorted.id, direction: String(settings?.sortDirection ?? 'asc') }]
  const given = Array.isArray(settings?.orderBy) ? (settings.orderBy as ExportOrder[]) : []
  const known = given.filter(
    ({ elementId }) => typeof elementId !== 'number' || elements.some(({ id }) => id === elementId),
  )
  if (known.length) return known
  const tree = elements.find(element => typeNameOf(element) === 'Subentries')
  return tree && settings?.useSubentryHierarchy
    ? [{ elementId: tree.id, direction: 'asc' }]
    : [{ column: 'sortOrder', direction: 'asc' }]
}

/**
 * Groups have no heads on paper, nor in a file, but what belongs to one stands together. Not in a tree: there subentries
 * stay below their entry.
 */
function findGroups(settings: Settings | undefined, elements: readonly ListElement[]): ExportOrder[] {
  const isGrouped = Array.isArray(settings?.groupBy) && !settings.useSubentryHierarchy
  const groupBy: readonly string[] = isGrouped ? (settings.groupBy as string[]) : []
  return groupBy.flatMap(uuid => {
    const element = elements.find(each => each.uuid === uuid)
    return element ? { elementId: element.id, direction: 'asc' } : []
  })
}

export const arrangementOf = (
  settings: Settings | null | undefined,
  elements: readonly ListElement[],
): ColumnArrangement => ({
  elementOrder: Array.isArray(settings?.elementOrder) ? settings.elementOrder : [],
  hiddenElements: elements.flatMap(element => {
    const config = settings?.[element.uuid] as { isHidden?: boolean } | null | undefined
    return (config?.isHidden ?? isHiddenAtFirst(viewTypes.TABLE, element)) ? element.uuid : []
  }),
  orderBy: [...findGroups(settings ?? undefined, elements), ...findOrder(settings ?? undefined, elements)],
})

/** Those of the view first, the others as they lie in the list. */
export function arrangeFields(
  elements: readonly ListElement[],
  { elementOrder, hiddenElements }: Pick<ColumnArrangement, 'elementOrder' | 'hiddenElements'>,
): ListElement[] {
  const placeOf = ({ uuid, sortOrder }: ListElement) => {
    const place = elementOrder.indexOf(uuid)
    return place < 0 ? elementOrder.length + (sortOrder ?? 0) : place
  }
  return elements
    .filter(({ uuid }) => !hiddenElements.includes(uuid))
    .toSorted((first, second) => placeOf(first) - placeOf(second))
}
