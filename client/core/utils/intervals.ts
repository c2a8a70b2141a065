/** The intervals of time that charts count by. */
import { type GraphInterval, graphIntervals } from '#shared/formats/aggregations'

interface Bounds {
  minimum: Temporal.PlainDate
  maximum: Temporal.PlainDate
}

const intervals = {
  [graphIntervals.DAYS]: { start: day => day, length: { days: 1 } },
  [graphIntervals.WEEKS]: {
    start: (day, firstDayOfWeek) => day.subtract({ days: (day.dayOfWeek - firstDayOfWeek + 7) % 7 }),
    length: { weeks: 1 },
  },
  [graphIntervals.MONTHS]: { start: day => day.with({ day: 1 }), length: { months: 1 } },
  [graphIntervals.YEARS]: { start: day => day.with({ month: 1, day: 1 }), length: { years: 1 } },
} satisfies Record<
  GraphInterval,
  { start: (day: Temporal.PlainDate, firstDayOfWeek: number) => Temporal.PlainDate; length: Temporal.DurationLike }
>

/** Widens both ends to whole intervals. Days of the week count from Monday, 1, to Sunday, 7. */
export function calculateMinimumAndMaximumDate(
  { minimum, maximum }: Bounds,
  interval: GraphInterval,
  firstDayOfWeek = 1,
) {
  const { start, length } = intervals[interval]
  return {
    minimumDate: start(minimum, firstDayOfWeek),
    maximumDate: start(maximum, firstDayOfWeek).add(length).subtract({ days: 1 }),
  }
}
