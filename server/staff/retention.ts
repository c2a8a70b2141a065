/** Who registered in each period, and how many of them came back later. Days and periods are those of UTC. */
import type { BodyOf } from '#contract/define'
import { originProviders, type PeriodUnit, type RetentionRow } from '#contract/staff'
import { originOfUser } from '../accounts/origins'
import type { Database } from '../runtime'
import { keyOf, periodOf, startOf } from './periods'

/** In SQL, so that each group is one period. Monday begins a week. */
const periodStart: Record<PeriodUnit, (date: string) => string> = {
  day: date => `date(${date})`,
  week: date => `date(${date}, 'weekday 0', '-6 days')`,
  month: date => `substr(${date}, 1, 7)`,
  year: date => `substr(${date}, 1, 4)`,
}

export function readRetention(database: Database, given: BodyOf<'POST admin/retention'>, now: string): RetentionRow[] {
  const unit = given.periodUnit as PeriodUnit
  const last = periodOf(given.periodEnd, unit)
  const present = periodOf(now, unit)
  const first = last - given.periodY + 1
  const wanted = `isSample >= 0 AND registered_at >= ?1 AND registered_at < ?2
    AND (?3 IS NULL OR iif(deprecated_at IS NULL, coalesce(settings ->> 'language', 'en'), NULL) = ?3)
    AND (?4 IS NULL OR EXISTS (SELECT 1 FROM json_each(appTypes) WHERE value = ?4))
    AND iif(${originOfUser} IN ('${originProviders.join("', '")}'), ${originOfUser}, 'none') IN (SELECT value FROM json_each(?5))`
  const values = [
    startOf(first, unit),
    startOf(last + 1, unit),
    given.language ?? null,
    given.appType ?? null,
    JSON.stringify(given.originProviders),
  ] as const
  const cohort = periodStart[unit]('registered_at')
  const totals = database
    .prepare(`SELECT ${cohort} AS cohort, count(*) AS count FROM users WHERE ${wanted} GROUP BY 1`)
    .all(...values) as { cohort: string; count: number }[]
  const returns = database
    .prepare(
      `SELECT ${cohort} AS cohort, ${periodStart[unit]('day')} AS active, count(DISTINCT users.id) AS count
      FROM users JOIN activeDays ON userId = users.id WHERE ${wanted} GROUP BY 1, 2`,
    )
    .all(...values) as { cohort: string; active: string; count: number }[]

  const periodIn = (start: string) => periodOf(start, unit)
  const sizes = new Map(totals.map(row => [periodIn(row.cohort), row.count]))
  const counts = new Map(returns.map(row => [`${periodIn(row.cohort)} ${periodIn(row.active)}`, row.count]))
  return Array.from({ length: Math.max(0, given.periodY) }, (_, index) => {
    const period = first + index
    const total = sizes.get(period) ?? 0
    const later = Math.min(given.periodX, Math.max(0, present - period))
    return {
      date: keyOf(period, unit),
      total,
      values: Array.from({ length: later + 1 }, (_, offset) => ({
        date: keyOf(period + offset, unit),
        count: offset === 0 ? total : (counts.get(`${period} ${period + offset}`) ?? 0),
      })),
    }
  })
}
