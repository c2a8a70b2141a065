/** Open tasks of many lists by the day on which they are due, late ones first. */
import { upperFirst } from 'es-toolkit'
import { followDays, formatDay } from '#client/controls'
import { component, ObservableValue, peek, text } from '#client/core'
import { Tab, Tabs } from '#client/ui'
import { type DaySpan, getDaysOfEntry } from '#shared/dates/entry-dates'
import { startOfWeek } from '#shared/dates/zones'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { EntryRows } from '../entries/entry-rows'
import { type GroupHeading, openGroupedEntries } from '../entries/grouped-entries'
import { doneTerm, endOfDay, openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame } from '../frame/view-frame'
import { entryExport } from '../pdf/entry-export'
import type { VirtualElement } from '../virtual/virtual-elements'
import { drawNothingDue } from './nothing-due'
import { onlyMineTerm, onlyMineTool } from './only-mine'
import { byDueDate, orderFor, orderTool, type VirtualOrder } from './order-tool'
import { showDatesFrom } from './shown-dates'

export const AgendaView = component<PersonalViewProps>('tavrikUserAgendaView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { findElement, buildFilterTree } = frame
  const { userSettings$ } = scope.service('AuthenticationService')
  const days = followDays(scope)
  const { zone$, today$ } = days
  const days$ = ObservableValue<'next' | 'week'>('next')
  const range$ = scope.DistinctObservableValue((): DaySpan => {
    const today = today$.getValue()
    const start = getStartOfTheWeek(userSettings$.getValue().startOfTheWeek)
    const firstDay = days$.getValue() === 'next' ? today : startOfWeek(today, start)
    return { firstDay, lastDay: firstDay + 6 }
  })
  /** Of this visit. Null: by what is due first. */
  const order$ = ObservableValue<VirtualOrder | null>(null)
  const getOrder = () => order$.getValue() ?? byDueDate(frame)

  function nameDay(day: number): Pick<GroupHeading, 'title' | 'detail'> {
    const detail = formatDay(day, { day: 'numeric', month: 'short' })
    const away = day - today$.getValue()
    if (away === 0) return { title: text('DATE_AND_TIME.TODAY'), detail }
    if (away === 1) return { title: text('DATE_AND_TIME.TOMORROW'), detail }
    return { title: upperFirst(formatDay(day, { weekday: 'long' })), detail }
  }

  const entries = openGroupedEntries(scope, {
    lists$: frame.lists$,
    isReady$: frame.isReady$,
    getFilterTree({ list, listElements }) {
      const dueDate = findElement('dueDate', listElements)
      const isOpen = dueDate && doneTerm({ list, listElements }, false)
      if (!isOpen) return null
      const dateTo = endOfDay(range$.getValue().lastDay, zone$.getValue())
      const { dateTerm } = makeFilterTreeBuilder({ listElements })
      const isDue = dateTerm({ elementId: dueDate.id, dateType: 10, dateTo })
      return buildFilterTree([isDue, isOpen, ...onlyMineTerm(frame, listElements)], listElements)
    },
    getOrderBy: ({ listElements }) => orderFor(getOrder(), listElements),
    planned: {
      getDays: () => ({
        firstDay: Math.max(today$.getValue(), range$.getValue().firstDay),
        lastDay: range$.getValue().lastDay,
      }),
      findDateElement: ({ listElements }) => findElement('dueDate', listElements),
    },
    getGroup({ listElements, listEntry }) {
      const dueDate = findElement('dueDate', listElements)
      const span = dueDate && getDaysOfEntry({ listEntry, listElement: dueDate, timezone: zone$.getValue().id })
      const { firstDay } = range$.getValue()
      if (!span || span.lastDay < firstDay) return { id: 'overdue', title: text('OVERDUE'), sortOrder: -1 }
      // What has begun and goes on is nothing late.
      const day = Math.max(span.firstDay, firstDay)
      return { id: day, ...nameDay(day), sortOrder: day - firstDay }
    },
  })
  const chooseOrder = (virtualElement: VirtualElement) => {
    const order = peek(order$) ?? byDueDate(frame)
    const isReversed = order?.virtualElement.key === virtualElement.key && order.direction === 'asc'
    order$.setValue({ virtualElement, direction: isReversed ? 'desc' : 'asc' })
  }
  const tabs = () => (
    <Tabs label={text('PERSONAL_VIEWS.DAYS')} value$={days$}>
      <Tab of="next">{text('PERSONAL_VIEWS.NEXT_DAYS')}</Tab>
      <Tab of="week">{text('PERSONAL_VIEWS.THIS_WEEK')}</Tab>
    </Tabs>
  )
  const exporting = entryExport(scope, frame, entries)
  return () => (
    <ViewFrame
      frame={frame}
      tabs={tabs()}
      tools={() => [onlyMineTool(scope, frame), orderTool(scope, frame, getOrder(), chooseOrder)]}
      menu={exporting.items}
    >
      <EntryRows
        entries={entries}
        label={frame.view.name}
        showsList
        splitElementsFilter={showDatesFrom(days, () => range$.getValue().firstDay)}
        sortedBy={() => getOrder()?.virtualElement.name}
        drawEmpty={() => drawNothingDue(frame, text('PERSONAL_VIEWS.NOTHING_DUE'))}
      />
    </ViewFrame>
  )
})
