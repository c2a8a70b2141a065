/** Open tasks of many lists that are due today, or were before. */
import { followDays } from '#client/controls'
import { component, peek, text } from '#client/core'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { EntryRows } from '../entries/entry-rows'
import { openGroupedEntries } from '../entries/grouped-entries'
import { doneTerm, endOfDay, openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame } from '../frame/view-frame'
import { entryExport } from '../pdf/entry-export'
import { drawNothingDue } from './nothing-due'
import { onlyMineTerm, onlyMineTool } from './only-mine'
import { byDueDate, whatIsDueFirst } from './order-tool'
import { showDatesFrom } from './shown-dates'

export const TodayView = component<PersonalViewProps>('tavrikUserTodayView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { findElement, buildFilterTree } = frame
  const days = followDays(scope)
  const { zone$, today$ } = days
  const entries = openGroupedEntries(scope, {
    lists$: frame.lists$,
    isReady$: frame.isReady$,
    planned: {
      getDays: () => ({ firstDay: today$.getValue(), lastDay: today$.getValue() }),
      findDateElement: ({ listElements }) => findElement('dueDate', listElements),
    },
    getFilterTree({ list, listElements }) {
      const { dateTerm } = makeFilterTreeBuilder({ listElements })
      const dueDate = findElement('dueDate', listElements)
      const isOpen = doneTerm({ list, listElements }, false)
      const dateTo = endOfDay(today$.getValue(), zone$.getValue())
      const terms = [
        dueDate && dateTerm({ elementId: dueDate.id, dateType: 10, dateTo }),
        isOpen,
        ...onlyMineTerm(frame, listElements),
      ]
      return buildFilterTree(
        terms.filter(term => term !== undefined),
        listElements,
      )
    },
    getOrderBy: () => whatIsDueFirst,
  })
  const exporting = entryExport(scope, frame, entries)
  return () => (
    <ViewFrame frame={frame} tools={() => [onlyMineTool(scope, frame)]} menu={exporting.items}>
      <EntryRows
        entries={entries}
        label={frame.view.name}
        showsList
        sortedBy={() => byDueDate(frame)?.virtualElement.name}
        splitElementsFilter={showDatesFrom(days, () => today$.getValue())}
        drawEmpty={() => drawNothingDue(frame, text('PERSONAL_VIEWS.NOTHING_TODAY'))}
      />
    </ViewFrame>
  )
})
