/** When tasks are due, in broad terms: besides the usual axes, which those of charts don't have. */
import { text } from '#client/core'
import type { VirtualElement, VirtualElementsService } from '#client/personal-views'
import type { GroupKey } from '#contract/entry-groups'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import type { FilterTerm } from '#shared/filters/filter-tree'
import { categoryColors } from '#shared/formats/colors'
import type { ChartAxis } from '../chart/axes'

const { EMPTY, OVERDUE, TODAY, CUSTOM } = dateTimeFilterModi
const names = {
  overdue: 'OVERDUE',
  week: 'DUE_THIS_WEEK',
  future: 'WIDGETS.GROUPED.LATER',
} as const
const colors = { overdue: '#e63b35', week: '#f7c546', future: '#007aff' } as const
type Due = keyof typeof names

/** `startOf`: the moment at which a day begins, counted from today. */
export const byDueDate = (
  virtualElement: VirtualElement,
  { concretizeVirtualElement }: VirtualElementsService,
  startOf: (days: number) => number,
): ChartAxis => {
  const term = (values: FilterTerm): FilterTerm => ({ elementKey: virtualElement.key, negated: false, ...values })
  // One less than the start of day 7, so that the week and what follows it neither overlap nor
  // leave a gap.
  const untilEndOfWeek = () => term({ dateType: CUSTOM, dateTo: startOf(7) - 1 })
  const terms = (value: GroupKey): FilterTerm[] => {
    // The terms returned for a value all have to hold, as `showGroup` joins them with AND.
    if (value === null) return [term({ dateType: EMPTY })]
    // What began before today and still goes on is due now.
    if (value === 'overdue') return [term({ dateType: OVERDUE }), term({ dateType: TODAY, negated: true })]
    // Today is day 0, so the week runs over days 0 to 6, whatever weekday today is.
    if (value === 'week') return [term({ dateType: CUSTOM, dateFrom: startOf(0), dateTo: startOf(7) - 1 })]
    // Both terms draw the line at the start of day 7: from there on, and not up to the moment
    // before it.
    return [term({ dateType: CUSTOM, dateFrom: startOf(7) }), { ...untilEndOfWeek(), negated: true }]
  }
  return {
    key: virtualElement.key,
    name: virtualElement.name,
    icon: 'calendar',
    // Null says that the list has no such field; `forAllLists` then puts its tasks among the
    // undated.
    ask(_, listElements) {
      const elementId = concretizeVirtualElement({ listElements, virtualElement })?.id
      return elementId === undefined ? null : { by: 'due', elementId }
    },
    read: key => key,
    // The cast checks nothing: a key other than null has to be one of `names`, or there is no text
    // for it.
    label: value => text(value === null ? 'CALENDAR_VIEW.ENTRIES_PANEL.MODI.UNDATED' : names[value as Due]),
    color: value => (value === null ? (categoryColors[10]?.colorHex ?? '') : colors[value as Due]),
    terms,
  }
}
