/** Comparing moments and stretches of time. */

export const isDateBetween = (date: number, from: number, to: number, isInclusive = false): boolean =>
  isInclusive ? date >= from && date <= to : date > from && date < to

type Span = readonly [start: number, end: number]
/** Also where they only touch: a day without a time begins and ends in one moment. */
export const rangesOverlap = ([start, end]: Span, [otherStart, otherEnd]: Span): boolean =>
  start <= otherEnd && otherStart <= end
