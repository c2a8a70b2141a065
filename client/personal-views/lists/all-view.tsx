/** Every task of all lists, by list or by what the lists have in common. */
import { component, peek, text } from '#client/core'
import { Empty } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { EntryRows } from '../entries/entry-rows'
import { type FieldsOfList, type GroupHeading, openGroupedEntries } from '../entries/grouped-entries'
import { openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame, type ViewTool } from '../frame/view-frame'
import { entryExport } from '../pdf/entry-export'
import { concretizeVirtualElement, type VirtualElement } from '../virtual/virtual-elements'
import { drawNothing } from './nothing-due'
import { byHand, orderFor, orderTool, type VirtualOrder } from './order-tool'

const { Categories, Persons } = elementcategoriesByName
const canGroupBy = ({ elementcategory }: VirtualElement) =>
  [Categories.id, Persons.id].includes(elementcategory as never)

export const AllView = component<PersonalViewProps>('tavrikUserAllView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { virtualElements$, settings$, saveSettings, view } = frame
  const virtual = scope.service('VirtualElementsService')
  const appConfig = scope.service('appConfig')
  const urls = scope.service('TavrikUrlService')
  const { stringifyResourcePathForList } = scope.service('WorkspacesAndListsLiveCache')
  const findVirtual = (key: unknown) => virtualElements$.getValue()?.find(element => element.key === key)

  /** Null: by the lists. */
  const groupBy$ = scope.ComputedObservableValue(() => {
    const element = findVirtual(settings$.getValue().groupByElementKey)
    return element && canGroupBy(element) ? element : null
  })
  const order$ = scope.ComputedObservableValue((): VirtualOrder | null => {
    const [stored] = [settings$.getValue().orderBy ?? []].flat() as { elementKey?: string; direction?: string }[]
    const virtualElement = findVirtual(stored?.elementKey)
    return virtualElement ? { virtualElement, direction: stored?.direction === 'desc' ? 'desc' : 'asc' } : null
  })
  function chooseOrder({ key }: VirtualElement): void {
    const order = peek(order$)
    const direction = order?.virtualElement.key === key && order.direction === 'asc' ? 'desc' : 'asc'
    saveSettings({ orderBy: [{ elementKey: key, direction }] })
  }

  const nothing: GroupHeading = { id: null, title: text('NO_SELECTION'), sortOrder: -2 }
  function groupOf({ list, listElements, listEntry }: FieldsOfList & { listEntry: ListEntry }): GroupHeading {
    const groupBy = groupBy$.getValue()
    if (!groupBy) {
      const listId = list.id
      const sortOrder = frame.lists$.getValue().findIndex(({ id }) => id === listId)
      return { id: listId, title: stringifyResourcePathForList({ listId }) || list.name, sortOrder }
    }
    const element = concretizeVirtualElement(groupBy, listElements)
    if (!element) return nothing
    const valuesOf = (key: string) =>
      ((listEntry as object as Record<string, unknown>)[`${element.uuid}_${key}`] ?? []) as readonly never[]
    if (groupBy.elementcategory === Persons.id) {
      const [id] = valuesOf('persons') as readonly number[]
      const people = valuesOf('persons_sort') as readonly { id: number; displayname?: string; fullname?: string }[]
      const person = people.find(each => each.id === id) ?? people[0]
      return id === undefined
        ? nothing
        : { id, title: person?.displayname ?? person?.fullname ?? text('UNKNOWN_USER'), sortOrder: id }
    }
    const categories = groupBy.elementData?.predefinedCategories ?? []
    const keys = virtual.virtualizeConcreteCategoryIds({
      categoryIds: valuesOf('categories'),
      virtualElement: groupBy,
      listElement: element,
    })
    const places = keys.map(key => categories.findIndex(category => category.key === key)).filter(place => place >= 0)
    const first = categories[Math.min(...places)]
    return first ? { id: first.key, title: first.name, sortOrder: categories.indexOf(first) } : nothing
  }

  const entries = openGroupedEntries(scope, {
    lists$: frame.lists$,
    isReady$: frame.isReady$,
    getFilterTree({ list, listElements }) {
      const filterBuilder = makeFilterTreeBuilder({ listElements })
      const terms = appConfig.getInContext('additionalFilterTerms', { view, list, listElements, filterBuilder }) ?? []
      return frame.buildFilterTree(terms, listElements)
    },
    getOrderBy({ listElements }) {
      const inGroup = orderFor(order$.getValue(), listElements, byHand)
      return groupBy$.getValue() ? inGroup : [{ column: 'sourceIndex', direction: 'asc' }, ...inGroup]
    },
    getGroup: groupOf,
  })

  const groupTool = (): ViewTool => {
    const groupBy = groupBy$.getValue()
    const choose = (groupByElementKey: string | null) => saveSettings({ groupByElementKey })
    return {
      key: 'group',
      icon: 'layout-rows',
      name: text('USER_KANBAN_VIEW.SECTIONS'),
      text: groupBy?.name ?? text('PERSONAL_VIEWS.LIST'),
      items: () => [
        { title: text('PERSONAL_VIEWS.LIST'), isSelected: !groupBy, onPress: () => choose(null) },
        ...(virtualElements$.getValue() ?? []).filter(canGroupBy).map(element => ({
          title: element.name,
          isSelected: element.key === groupBy?.key,
          onPress: () => choose(element.key),
        })),
      ],
    }
  }
  function openList(id: GroupHeading['id']): void {
    const list = peek(frame.lists$).find(each => each.id === id)
    if (list) void urls.goToListState({ listShortId: list.shortId ?? list.uuid })
  }
  const exporting = entryExport(scope, frame, entries)
  return () => (
    <ViewFrame
      frame={frame}
      tools={() => [
        groupTool(),
        orderTool(scope, frame, order$.getValue(), chooseOrder, () => saveSettings({ orderBy: null })),
      ]}
      menu={exporting.items}
    >
      <EntryRows
        entries={entries}
        label={view.name}
        showsList={groupBy$.getValue() !== null}
        canReorder={() => peek(groupBy$) === null && peek(order$) === null}
        sortedBy={() => peek(order$)?.virtualElement.name}
        hasHeadingLinks={groupBy$.getValue() === null}
        onHeadingPress={({ id }) => openList(id)}
        drawEmpty={() =>
          drawNothing(
            frame,
            <Empty
              icon="list-check"
              title={text('PERSONAL_VIEWS.NO_TASKS')}
              text={text('PERSONAL_VIEWS.NO_TASKS_TEXT')}
            />,
          )
        }
      />
    </ViewFrame>
  )
})
