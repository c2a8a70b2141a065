/** How the terms of a filter tree compare and join. */
import type { ValueOf } from './value-of'

/** The `modus` of a term. None asks for a filled value: a date term does that with `dateTimeFilterModi.FILLED`. */
export const filterTermModi = {
  EMPTY: 'isEmpty',
  CONTAINS: 'contains',
  EQUALS: 'equals',
  STARTS_WITH: 'startsWith',
  ENDS_WITH: 'endsWith',
  IN_RANGE: 'inRange',
  GREATER_OR_EQUAL: 'greaterOrEqual',
  LESS_OR_EQUAL: 'lessOrEqual',
  CONTAINS_CURRENT_USER: 'containsCurrentUser',
} as const
export type FilterTermModus = ValueOf<typeof filterTermModi>

/** The `elementId` of a term that searches the text of all fields at once. */
export const allElementsFilterId = 'ALL_ELEMENTS'

export const filterOperators = {
  AND: { serverName: 'AND', translateId: 'FILTERS.OPERATORS.AND' },
  OR: { serverName: 'OR', translateId: 'FILTERS.OPERATORS.OR' },
} as const
/** The key under which a tree holds its terms. */
export type FilterOperator = ValueOf<typeof filterOperators>['serverName']

/** The `dateType` of a date term. `EVERYTIME` sets no range, `CUSTOM` takes the term's own dates. */
export const dateTimeFilterModi = {
  EVERYTIME: 0,
  THIS_YEAR: 1,
  THIS_MONTH: 2,
  THIS_WEEK: 3,
  YESTERDAY: 4,
  TODAY: 5,
  TOMORROW: 6,
  NEXT_WEEK: 7,
  NEXT_MONTH: 8,
  NEXT_YEAR: 9,
  CUSTOM: 10,
  LAST_WEEK: 11,
  LAST_MONTH: 12,
  LAST_YEAR: 13,
  EMPTY: 14,
  FILLED: 15,
  OVERDUE: 16,
  UPCOMING: 17,
} as const
