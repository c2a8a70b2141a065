import { component, peek, text } from '#client/core'
import { EntryRows, openGroupedEntries, type VirtualElement } from '#client/personal-views'
import { Empty, faceOf } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import type { Category, List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import type { WidgetProps } from '../framework/widgets'
import { readWidgetFilter } from '../reading/widget-filter'
import { readTaskSettings, type TaskListSettings } from './task-settings'

/** More than fit into the widget. The others come as somebody scrolls. */
const pageLength = 100

/** Tasks of several lists, under the names of these or by what they hold in a field. */
export const TaskListWidget = component<WidgetProps>('tavrikTaskListWidget', (props, scope) => {
  const { widget$, sourceLists$ } = props
  const dashboard = peek(props.dashboard$)
  const virtual = scope.service('VirtualElementsService')
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const settings$ = scope.ComputedObservableValue(
    () =>
      readTaskSettings(
        (widget$.getValue().settings ?? {}) as TaskListSettings,
        dashboard.virtualElements$.getValue() ?? [],
        virtual.normalizeVirtualElementKey,
      ),
    { distinctUntilChanged: true },
  )

  const noGroup = () => ({ id: null, title: text('NO_SELECTION'), sortOrder: -2 })
  function getGroupOf(virtualElement: VirtualElement, listEntry: ListEntry, listElements: readonly ListElement[]) {
    const element = virtual.concretizeVirtualElement({ listElements, virtualElement })
    if (!element) return noGroup()
    const values = listEntry as unknown as Record<string, readonly unknown[] | undefined>
    if (element.elementcategory === elementcategoriesByName.Persons.id) {
      const [person] = (values[`${element.uuid}_persons_sort`] ?? []) as readonly PublicUser[]
      return person ? { id: person.id, title: faceOf(person).name, sortOrder: person.id } : noGroup()
    }
    const [category] = (values[`${element.uuid}_categories_sort`] ?? []) as readonly Category[]
    if (category?.id === undefined) return noGroup()
    const [key] = virtual.virtualizeConcreteCategoryIds({
      categoryIds: [category.id],
      virtualElement,
      listElement: element,
    })
    const categories = virtualElement.elementData?.predefinedCategories ?? []
    return {
      id: key ?? category.id,
      title: category.name,
      sortOrder: categories.findIndex(each => each.key === key),
    }
  }

  const entries = openGroupedEntries(scope, {
    lists$: sourceLists$,
    pageLength,
    isOrderedByGroup: () => !settings$.getValue().groupBy,
    isReady$: scope.ComputedObservableValue(() => dashboard.virtualElements$.getValue() !== null),
    getFilterTree: ({ list, listElements }) =>
      readWidgetFilter(scope, dashboard, settings$.getValue().filter)(list, listElements) ?? {},
    getOrderBy({ list, listElements }) {
      const { groupBy, orderBy } = settings$.getValue()
      const byHand: OrderBy = [
        { column: 'sortOrder', direction: 'asc' },
        { column: 'uuid', direction: 'asc' },
      ]
      const element =
        orderBy && virtual.concretizeVirtualElement({ listElements, virtualElement: orderBy.virtualElement })
      return [
        ...(groupBy ? [] : [{ column: 'sourceIndex', direction: 'asc' as const }]),
        ...(orderBy
          ? [
              element
                ? { elementId: element.id, direction: orderBy.direction }
                : // Keeps the later criteria of all lists in the same places.
                  { column: 'constant', value: null, direction: 'asc' as const },
            ]
          : []),
        ...byHand,
      ].filter(() => list) as OrderBy
    },
    getGroup({ list, listEntry, listElements }) {
      const { groupBy } = settings$.getValue()
      if (groupBy) return getGroupOf(groupBy, listEntry, listElements)
      return { id: list.id, title: pathOf(list), sortOrder: placeOf(list) }
    },
  })
  const pathOf = (list: List) => cache.stringifyResourcePathForList({ listId: list.id })
  const placeOf = (list: List) => sourceLists$.getValue().findIndex(({ id }) => id === list.id)

  /** Under the names of their lists, in no order but that of the hand. */
  function canReorder(): boolean {
    const { groupBy, orderBy } = peek(settings$)
    return !groupBy && !orderBy
  }

  return () => (
    <EntryRows
      entries={entries}
      label={widget$.getValue().title}
      showsList={settings$.getValue().groupBy !== undefined}
      canReorder={canReorder}
      isPanel
      drawEmpty={() => <Empty icon="checklist" title={text('WIDGETS.TASKS.EMPTY')} />}
    />
  )
})
