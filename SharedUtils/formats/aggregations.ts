/** How views sum up many values. Stored views hold these values. */

/** The steps of a graph's time axis. */
export const graphIntervals = { DAYS: 0, WEEKS: 1, MONTHS: 2, YEARS: 3 } as const
export type GraphInterval = (typeof graphIntervals)[keyof typeof graphIntervals]

/** Of a graph's values, and of kanban columns, which are always summed. */
export const aggegrateModi = { SUM: 0, AVG: 1, MIN: 2, MAX: 3 } as const
export type AggregateModus = (typeof aggegrateModi)[keyof typeof aggegrateModi]

/** Of a table's columns with numbers or formulas. */
export const tableViewNumberAggregations = {
  SUM: { id: 'sum', sortOrder: 1, iconClass: 'ti ti-sum fa-fw', translateId: 'AGGREGATION_MODI.SUM' },
  MIN: { id: 'min', sortOrder: 2, iconClass: 'ti ti-min fa-fw', translateId: 'AGGREGATION_MODI.MIN' },
  MAX: { id: 'max', sortOrder: 3, iconClass: 'ti ti-max fa-fw', translateId: 'AGGREGATION_MODI.MAX' },
  AVG: { id: 'avg', sortOrder: 4, iconClass: 'ti ti-average fa-fw', translateId: 'AGGREGATION_MODI.AVG' },
} as const

/** Of a table's other columns. */
export const tableViewAggregations = {
  NOT_EMPTY: { id: 'not_empty', sortOrder: 1, iconClass: '', translateId: 'AGGREGATION_MODI.NOT_EMPTY' },
  EMPTY: { id: 'empty', sortOrder: 2, iconClass: '', translateId: 'AGGREGATION_MODI.EMPTY' },
} as const

/** What a table view keeps for a column: null for none, nothing for the first of the column's own. */
export type TableViewAggregationId =
  | (typeof tableViewNumberAggregations)[keyof typeof tableViewNumberAggregations]['id']
  | (typeof tableViewAggregations)[keyof typeof tableViewAggregations]['id']
