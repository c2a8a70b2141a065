import type { ReaderDays } from '#client/controls'
import type { EntryCardProps } from '#client/lists/card'
import { dateValueOf, getDaysOfEntry } from '#shared/dates/entry-dates'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { isElementDueDate } from '#shared/elements/elements'

/**
 * For tasks that stand below the day on which they are due: that leaves to say at what time. What was due before the
 * first of these days says all of its date.
 */
export const showDatesFrom =
  ({ zone$ }: ReaderDays, getFirstDay: () => number): NonNullable<EntryCardProps['splitElementsFilter']> =>
  ({ listElement, listEntry }) => {
    if (listElement.elementcategory !== elementcategoriesByName.Date.id) return true
    const days = getDaysOfEntry({ listEntry, listElement, timezone: zone$.getValue().id })
    if (!days) return false
    if (days.lastDay < getFirstDay()) return true
    const endsThere = days.lastDay === Math.max(days.firstDay, getFirstDay())
    return (
      endsThere && isElementDueDate(listElement) && dateValueOf({ listEntry, listElement }).hasTime === true && 'time'
    )
  }
