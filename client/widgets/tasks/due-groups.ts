/** When tasks are due, as far as it matters today. Days count from 1970. */
export interface DaySpan {
  first: number
  last: number
}

export const dueGroups = ['overdue', 'today', 'tomorrow', 'upcoming', 'later', 'undated'] as const
export type DueGroup = (typeof dueGroups)[number]

/** What has begun and goes on is today's. */
export function dueGroupOf(span: DaySpan | null, today: number): DueGroup {
  if (!span) return 'undated'
  if (span.last < today) return 'overdue'
  const away = Math.max(span.first - today, 0)
  if (away === 0) return 'today'
  if (away === 1) return 'tomorrow'
  return away < 7 ? 'upcoming' : 'later'
}
