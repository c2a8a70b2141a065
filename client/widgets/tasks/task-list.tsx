import { followDays } from '#client/controls'
import { component, peek, text } from '#client/core'
import type { EntryCardProps } from '#client/lists/card'
import {
  byHand,
  EntryRows,
  openGroupedEntries,
  orderFor,
  showDatesFrom,
  type VirtualElement,
} from '#client/personal-views'
import { Empty, faceOf } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import type { Category, List, ListElement } from '#contract/lists'
import { dateValueOf, endOf, startOf } from '#shared/dates/entry-dates'
import { dayAt } from '#shared/dates/zones'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { WidgetProps } from '../framework/widgets'
import { readWidgetFilter } from '../reading/widget-filter'
import { type DueGroup, dueGroupOf, dueGroups } from './due-groups'
import { isDate, readTaskSettings, type TaskListSettings } from './task-settings'

/** More than fit into the widget. The others come as somebody scrolls. */
const pageLength = 100

/** Tasks of several lists, under the names of these or by what they hold in a field. */
export const TaskListWidget = component<WidgetProps>('tavrikTaskListWidget', (props, scope) => {
  const { widget$, sourceLists$ } = props
  const dashboard = peek(props.dashboard$)
  const virtual = scope.service('VirtualElementsService')
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const settings$ = scope.DistinctObservableValue(() =>
    readTaskSettings(
      (widget$.getValue().settings ?? {}) as TaskListSettings,
      dashboard.virtualElements$.getValue() ?? [],
      virtual.normalizeVirtualElementKey,
    ),
  )

  const days = followDays(scope)
  const { zone$, today$ } = days
  const titles: Readonly<Record<DueGroup, () => string>> = {
    overdue: () => text('OVERDUE'),
    today: () => text('DATE_AND_TIME.TODAY'),
    tomorrow: () => text('DATE_AND_TIME.TOMORROW'),
    upcoming: () => text('UPCOMING'),
    later: () => text('WIDGETS.GROUPED.LATER'),
    undated: () => text('CALENDAR_VIEW.ENTRIES_PANEL.MODI.UNDATED'),
  }
  function dueGroupOfEntry(listEntry: ListEntry, listElement: ListElement): DueGroup {
    const zone = zone$.getValue()
    const value = dateValueOf({ listEntry, listElement })
    const start = startOf(value, zone)
    const dayOf = (moment: number) => dayAt(zone.wallClock(moment))
    const span = start === null ? null : { first: dayOf(start), last: dayOf(endOf(value, zone) ?? start) }
    return dueGroupOf(span, today$.getValue())
  }

  const noGroup = () => ({ id: null, title: text('NO_SELECTION'), sortOrder: -2 })
  function getGroupOf(virtualElement: VirtualElement, listEntry: ListEntry, listElements: readonly ListElement[]) {
    const element = virtual.concretizeVirtualElement({ listElements, virtualElement })
    if (isDate(virtualElement)) {
      const group = element ? dueGroupOfEntry(listEntry, element) : 'undated'
      return { id: group, title: titles[group](), sortOrder: dueGroups.indexOf(group) }
    }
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
    getOrderBy({ listElements }) {
      const { groupBy, orderBy } = settings$.getValue()
      const inGroup = orderFor(orderBy, listElements, byHand)
      if (!groupBy) return [{ column: 'sourceIndex', direction: 'asc' }, ...inGroup]
      if (!isDate(groupBy) || (orderBy && orderBy.virtualElement !== groupBy)) return inGroup
      // As the groups, by the first day: by the last one, a long task of today would come with the last page.
      const element = virtual.concretizeVirtualElement({ listElements, virtualElement: groupBy })
      const day = element ? { elementId: element.id } : { column: 'constant' }
      return orderFor(null, listElements, [{ ...day, direction: orderBy?.direction ?? 'asc' }, ...byHand])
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

  const showBelowDay = showDatesFrom(days, () => today$.getValue())
  const isWorthShowing: EntryCardProps['splitElementsFilter'] = given => {
    const { groupBy } = settings$.getValue()
    if (!groupBy || !isDate(groupBy) || given.listElement.resourceRole !== groupBy.resourceRole) return true
    const group = dueGroupOfEntry(given.listEntry, given.listElement)
    return group === 'today' || group === 'tomorrow' ? showBelowDay(given) : true
  }

  return () => (
    <EntryRows
      entries={entries}
      label={widget$.getValue().title}
      showsList={settings$.getValue().groupBy !== undefined}
      canReorder={canReorder}
      isPanel
      isInLines
      splitElementsFilter={isWorthShowing}
      drawEmpty={() => <Empty icon="checklist" title={text('WIDGETS.TASKS.EMPTY')} />}
    />
  )
})
