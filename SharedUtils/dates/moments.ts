/** Comparing moments and stretches of time. */

type Span = readonly [start: number, end: number]
/** Also where they only touch: a day without a time begins and ends in one moment. */
export const rangesOverlap = ([start, end]: Span, [otherStart, otherEnd]: Span): boolean =>
  start <= otherEnd && otherStart <= end
