import type { TextKey } from '#client/core'
import type { Notification } from '#contract/notifications'

export interface DateGroup {
  key: string
  translateId?: TextKey
  notifications: Notification[]
}

interface Days {
  /** The user's own, as days of the calendar. */
  dayOf(notification: Notification): Temporal.PlainDate | undefined
  today: Temporal.PlainDate
  /** 1 is Monday, 7 Sunday. */
  firstDayOfWeek: number
}

/** By how long ago they came. They are in order, so each group begins where the one before it ends. */
export function groupByDate(
  notifications: readonly Notification[],
  { dayOf, today, firstDayOfWeek }: Days,
): DateGroup[] {
  const firstOfWeek = today.subtract({ days: (today.dayOfWeek - firstDayOfWeek + 7) % 7 })
  const isFrom = (first: Temporal.PlainDate) => (day: Temporal.PlainDate) => Temporal.PlainDate.compare(day, first) >= 0
  const groups: readonly { key: string; translateId?: TextKey; holds: (day: Temporal.PlainDate) => boolean }[] = [
    { key: 'today', translateId: 'DATE_FILTER_OPERATORS.TODAY', holds: isFrom(today) },
    { key: 'yesterday', translateId: 'DATE_FILTER_OPERATORS.YESTERDAY', holds: isFrom(today.subtract({ days: 1 })) },
    { key: 'week', translateId: 'DATE_FILTER_OPERATORS.THIS_WEEK', holds: isFrom(firstOfWeek) },
    { key: 'month', translateId: 'DATE_FILTER_OPERATORS.THIS_MONTH', holds: isFrom(today.with({ day: 1 })) },
    { key: 'year', translateId: 'DATE_FILTER_OPERATORS.THIS_YEAR', holds: isFrom(today.with({ day: 1, month: 1 })) },
    { key: 'rest', holds: () => true },
  ]
  let position = 0
  return groups.flatMap(({ holds, ...group }) => {
    const start = position
    while (position < notifications.length) {
      const day = dayOf(notifications[position] as Notification)
      if (day ? !holds(day) : group.key !== 'rest') break
      position++
    }
    return position > start ? [{ ...group, notifications: notifications.slice(start, position) }] : []
  })
}
