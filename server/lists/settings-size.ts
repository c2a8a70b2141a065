import { TavrikError } from '#shared/errors/errors'
import type { Database } from '../runtime'

/** In bytes of JSON, of all lists or all workspaces that one person has made: each look at them reads and sends it all. */
const maxOfPerson = 10_000_000
/** Smaller ones never count: they are what lists usually have. */
const usualSize = 100_000

/** Changes the settings of a record, unless they grow where their maker has large ones everywhere. */
export function growWithinBounds<Changed extends { id?: number }>(
  database: Database,
  name: 'lists' | 'workspaces',
  id: number | undefined,
  change: () => Changed,
): Changed {
  const measure = (of: number | undefined) =>
    database
      .prepare(`SELECT octet_length(settings) AS size, created_by AS maker FROM ${name} WHERE id = ?`)
      .get(of ?? 0) as { size: number; maker: number | null } | undefined
  const before = measure(id)?.size ?? 0
  const changed = change()
  const { size = 0, maker = null } = measure(changed.id) ?? {}
  if (size <= Math.max(before, usualSize)) return changed
  const { total } = database
    .prepare(
      `SELECT total(octet_length(settings)) AS total FROM ${name} WHERE created_by IS ? AND octet_length(settings) > ?`,
    )
    .get(maker, usualSize) as { total: number }
  if (total > maxOfPerson)
    throw new TavrikError('API_LIMIT_EXCEEDED', 'The settings of all these together hold too much')
  return changed
}
