/** The dates along a timeline. */
import './timeline.css'
import { formatDay } from '#client/controls'
import { component } from '#client/core'
import { classes } from '#client/ui'
import { dayLength, isoWeekdayOf } from '#shared/dates/zones'
import type { TimeAxis, TimeColumn } from './time-axis'
import type { TimeUnit } from './time-units'
import { TimeWindow } from './time-window'

export const yearOf = (day: number) => new Date(day * dayLength).getUTCFullYear()

/** The year stands where it begins, and where the timeline does. */
function nameOf({ firstDay, lastDay }: TimeColumn, unit: TimeUnit, isFirst: boolean, isThisYear: boolean): string {
  const isNewYear = !isThisYear && isFirst
  const year = isNewYear ? ({ year: 'numeric' } as const) : {}
  if (unit === 'year') return formatDay(firstDay, { year: 'numeric' })
  if (unit === 'quarter') {
    const months = [firstDay, lastDay].map(day => formatDay(day, { month: 'short' })).join(' – ')
    return isFirst || formatDay(firstDay, { month: 'numeric' }) === '1' ? `${months} ${yearOf(firstDay)}` : months
  }
  if (unit === 'month') {
    const isJanuary = new Date(firstDay * dayLength).getUTCMonth() === 0
    return formatDay(firstDay, { month: 'long', ...((isFirst || isJanuary) && { year: 'numeric' }) })
  }
  if (unit === 'week') return formatDay(firstDay, { day: 'numeric', month: 'short', ...year })
  const isFirstOfMonth = new Date(firstDay * dayLength).getUTCDate() === 1
  if (isFirst || isFirstOfMonth) return formatDay(firstDay, { day: 'numeric', month: 'short' })
  return formatDay(firstDay, { weekday: 'short', day: 'numeric' })
}

/** In pixels. */
const widthOfMark = 30
const widthOfName = (name: string) => 10 + 6.6 * name.length

export const isWeekend = (day: number): boolean => isoWeekdayOf(day) > 5

interface TimeHeaderProps {
  axis: TimeAxis
  /** Days with their names above them, for columns that are read one by one. */
  isTall?: boolean
}

/** A flex box, which the timeline places, says what it is to people who can't see it. */
const columnHeader = { role: 'columnheader' } as const

/** The headers of the columns. Whoever shows them makes a row of them. */
export const TimeHeader = component<TimeHeaderProps>('tavrikTimeHeader', ({ axis$, isTall$ }) => () => {
  const axis = axis$.getValue()
  const unit = axis.unit$.getValue()
  const today = axis.today$.getValue()
  const columns = axis.columns$.getValue()
  const isTall = isTall$.getValue() && unit === 'day'
  const now = columns.find(({ firstDay, lastDay }) => today >= firstDay && today <= lastDay)
  const todayX = axis.getX(today)
  /** It doesn't reach into the next column, whose name stands there. */
  const markX = now ? Math.min(todayX, now.x + now.width - widthOfMark) : todayX
  /** Then the mark of today says the month, too. */
  const coversName =
    unit !== 'day' &&
    now !== undefined &&
    markX - now.x < widthOfName(nameOf(now, unit, now === columns[0], yearOf(now.firstDay) === yearOf(today)))
  return (
    <TimeWindow axis={axis} class="tavrik-time-header">
      {columns.map((column, place) => {
        const { index, x, width, firstDay } = column
        const isNow = column === now
        const isThisYear = yearOf(firstDay) === yearOf(today)
        return (
          <span
            key={index}
            class={classes(
              'tavrik-time-header__column',
              isTall && 'tavrik-time-header__column--tall',
              isTall && isWeekend(firstDay) && 'tavrik-time-header__column--off',
            )}
            style={{ insetInlineStart: `${x}px`, width: `${width}px`, '--tavrik-begins': `${x}px` }}
            {...columnHeader}
            aria-current={isNow ? 'date' : undefined}
          >
            {isTall ? (
              <>
                {formatDay(firstDay, { weekday: 'short' })}
                <b>{formatDay(firstDay, { day: 'numeric' })}</b>
              </>
            ) : (
              !(isNow && coversName) && <span class="ui-truncate">{nameOf(column, unit, place === 0, isThisYear)}</span>
            )}
          </span>
        )
      })}
      {unit !== 'day' && (
        <span key="today" class="tavrik-time-header__today" style={{ insetInlineStart: `${markX}px` }}>
          {formatDay(today, { day: 'numeric', ...(coversName && { month: 'short' }) })}
        </span>
      )}
    </TimeWindow>
  )
})
