/** Why people have deleted their accounts, in their words and without them. */
import type { LeavingReason } from '#contract/staff'
import type { Database } from '../runtime'

export function countReason(database: Database, reason: string | undefined, now: string): void {
  const given = reason?.trim()
  if (!given) return
  database
    .prepare(
      'INSERT INTO leavingReasons (reason, month, count) VALUES (?, ?, 1) ON CONFLICT DO UPDATE SET count = count + 1',
    )
    .run(given, now.slice(0, 7))
}

/** Nobody reads further down. */
const maxRows = 100

export const readReasons = (database: Database): LeavingReason[] =>
  database
    .prepare(
      `SELECT reason, sum(count) AS count, max(month) AS lastMonth FROM leavingReasons GROUP BY reason
      ORDER BY count DESC, lastMonth DESC, reason LIMIT ${maxRows}`,
    )
    .all() as unknown as LeavingReason[]
