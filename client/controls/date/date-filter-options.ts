import { type TextKey, text } from '#client/core'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'

type Modus = (typeof dateTimeFilterModi)[keyof typeof dateTimeFilterModi]
type Group = 'Default' | 'Day' | 'Week' | 'Month' | 'Year'

export interface DateFilterOption {
  name: string
  /** Stored in filter terms. */
  dateType: Modus
  group: Group
}

const operator = (name: string) => `DATE_FILTER_OPERATORS.${name}` as TextKey
const options: readonly (readonly [TextKey, keyof typeof dateTimeFilterModi, Group])[] = [
  [operator('ANYTIME'), 'EVERYTIME', 'Default'],
  [operator('CUSTOM'), 'CUSTOM', 'Default'],
  [operator('EMPTY'), 'EMPTY', 'Default'],
  [operator('FILLED'), 'FILLED', 'Default'],
  ['OVERDUE', 'OVERDUE', 'Day'],
  ['UPCOMING', 'UPCOMING', 'Day'],
  [operator('YESTERDAY'), 'YESTERDAY', 'Day'],
  [operator('TODAY'), 'TODAY', 'Day'],
  [operator('TOMORROW'), 'TOMORROW', 'Day'],
  [operator('LAST_WEEK'), 'LAST_WEEK', 'Week'],
  [operator('THIS_WEEK'), 'THIS_WEEK', 'Week'],
  [operator('NEXT_WEEK'), 'NEXT_WEEK', 'Week'],
  [operator('LAST_MONTH'), 'LAST_MONTH', 'Month'],
  [operator('THIS_MONTH'), 'THIS_MONTH', 'Month'],
  [operator('NEXT_MONTH'), 'NEXT_MONTH', 'Month'],
  [operator('LAST_YEAR'), 'LAST_YEAR', 'Year'],
  [operator('THIS_YEAR'), 'THIS_YEAR', 'Year'],
  [operator('NEXT_YEAR'), 'NEXT_YEAR', 'Year'],
]

/** The times that a date can be filtered by, named in the present language. */
export const getDateFilterOptions = (): DateFilterOption[] =>
  options.map(([key, modus, group]) => ({ name: text(key), dateType: dateTimeFilterModi[modus], group }))
