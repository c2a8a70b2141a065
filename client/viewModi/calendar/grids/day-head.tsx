import { formatDay } from '#client/controls'
import { tavrikIsOnMobilePhone } from '#client/core'
import { writeDay } from '#shared/dates/zones'
import { startOfMonth } from '../engine/days'
import type { GridContext } from './grid-context'

interface DayHead {
  /** The weekdays stand above all weeks, and each month is named where it begins. */
  isInMonth?: boolean
  /** Not all of its entries stand below. */
  isFolded?: boolean
}

/** Which day it is, and how many entries it has: read out everywhere, and seen where that says more than these. */
export function renderDayHead(
  { host, today$, countOf }: GridContext,
  day: number,
  { isInMonth, isFolded }: DayHead = {},
) {
  const count = countOf(day)
  const month = tavrikIsOnMobilePhone ? 'short' : 'long'
  return (
    <h3 key={day} class="tavrik-calendar-day__head">
      {!isInMonth && formatDay(day, { weekday: 'short' })}
      <time
        class="tavrik-calendar-day__number"
        dateTime={writeDay(day)}
        aria-current={day === today$.getValue() ? 'date' : undefined}
      >
        {formatDay(day, { day: 'numeric', ...(isInMonth && startOfMonth(day) === day && { month }) })}
      </time>
      {count && (
        <span class={isFolded || host.isFiltered$.getValue() ? 'ui-count ui-push' : 'ui-hidden-text'}>{count}</span>
      )}
    </h3>
  )
}
