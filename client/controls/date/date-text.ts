import { getDateDisplayString } from '#shared/dates/display'
import type { CellProps } from '../field-view'
import { dateValueOf } from './date-result'

export const getDateText = ({ entry, element, context }: CellProps): string => {
  const { date, ...value } = dateValueOf(entry, element)
  return (
    getDateDisplayString({
      ...value,
      startDate: date,
      timezone: context.timezone,
      userSettings: context.settings,
      locale: context.settings.language,
    }) ?? ''
  )
}
