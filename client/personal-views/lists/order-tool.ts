import { type Scope, text } from '#client/core'
import type { ListElement } from '#contract/lists'
import type { SortCriterion } from '#shared/sorting/sorting-handler'
import type { PersonalView } from '../frame/open-view'
import type { ViewTool } from '../frame/view-frame'
import { concretizeVirtualElement, type VirtualElement } from '../virtual/virtual-elements'

export const byHand: readonly SortCriterion[] = [{ column: 'sortOrder', direction: 'asc' }]
/** For lists of what is to do. */
export const whatIsDueFirst: readonly SortCriterion[] = [
  { column: 'dueDate', direction: 'asc' },
  ...byHand,
  { column: 'uuid', direction: 'asc' },
]

export interface VirtualOrder {
  virtualElement: VirtualElement
  direction: 'asc' | 'desc'
}

/** Of views whose order is not chosen by people. */
export function byDueDate({ virtualElements$ }: PersonalView): VirtualOrder | null {
  const virtualElement = virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === 'dueDate')
  return virtualElement ? { virtualElement, direction: 'asc' } : null
}

/** What lies in lists without the field comes last. `among`: how those of equal values follow each other. */
export function orderFor(
  order: VirtualOrder | null,
  listElements: readonly ListElement[],
  among: readonly SortCriterion[] = [],
): SortCriterion[] {
  const element = order && concretizeVirtualElement(order.virtualElement, listElements)
  const field = element ? { elementId: element.id } : { column: 'constant' }
  // What takes several days is due on the last one.
  const by = order?.virtualElement.resourceRole === 'dueDate' ? { column: 'dueDate' } : field
  return [...(order ? [{ ...by, direction: order.direction }] : []), ...among, { column: 'uuid', direction: 'asc' }]
}

/**
 * Choosing the present field again turns the order round. `chooseNone`: for a view that can also keep the order which
 * people made by hand.
 */
export function orderTool(
  scope: Scope,
  { virtualElements$ }: PersonalView,
  order: VirtualOrder | null,
  choose: (virtualElement: VirtualElement) => void,
  chooseNone?: () => void,
): ViewTool {
  const { offerToOrderByVirtualElement } = scope.service('VirtualElementsService')
  const iconOf = (direction: VirtualOrder['direction'] | undefined) =>
    direction === 'desc' ? ('sort-descending' as const) : ('sort-ascending' as const)
  return {
    key: 'order',
    icon: iconOf(order?.direction),
    name: text('PERSONAL_VIEWS.ORDER'),
    text: order?.virtualElement.name ?? text('PERSONAL_VIEWS.ORDER'),
    items: () => [
      chooseNone && { title: text('SORTING.BY_HAND'), isSelected: !order, onPress: chooseNone },
      ...(virtualElements$.getValue() ?? []).filter(offerToOrderByVirtualElement).map(element => {
        const isSelected = element.key === order?.virtualElement.key
        return {
          title: element.name,
          icon: isSelected ? iconOf(order?.direction) : undefined,
          isSelected,
          onPress: () => choose(element),
        }
      }),
    ],
  }
}
