import { randomInt } from 'node:crypto'
import type { Database } from '../runtime'

/** All ids stay below 10^15, which addresses and browsers read exactly. */
const lastWithGaps = 10 ** 15 - 2 ** 32

/**
 * The number of a new record. Later records have greater numbers, but nobody finds those of others by counting: published
 * lists are there for who has their link, and people for who works with them. Many records need smaller gaps.
 */
export function nextHiddenId(database: Database, table: string, maxGap = 2 ** 31): number {
  const { last } = database.prepare(`SELECT coalesce(max(id), 0) AS last FROM ${table}`).get() as { last: number }
  return last + (last < lastWithGaps ? randomInt(1, maxGap) : 1)
}
