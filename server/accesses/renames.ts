/** Who got another name or picture. Numbers count the changes; the latest one of each person stays. */
import type { Person } from '#contract/people'
import type { ReadContext } from '../rights/rights'
import type { Database } from '../runtime'
import { findCollaboratorIds } from './collaborators'
import { readPersons } from './persons'
import { idsOf } from './records'

export function findLastRename(database: Database): string | null {
  const { number } = database.prepare('SELECT MAX(number) AS number FROM renames').get() as { number: number | null }
  return number === null ? null : String(number)
}

/** Of those who are known to the caller. Whoever has deleted their account is known to nobody, and has to be forgotten. */
export function readRenamed(from: ReadContext, since: number): Person[] {
  const { database } = from
  const renamed = idsOf(database, 'SELECT userId AS id FROM renames WHERE number > ? ORDER BY number', since)
  if (!renamed.length) return []
  const known = new Set(findCollaboratorIds(from))
  const gone = new Set(
    idsOf(
      database,
      'SELECT id FROM users WHERE deprecated_at IS NOT NULL AND id IN (SELECT value FROM json_each(?))',
      JSON.stringify(renamed),
    ),
  )
  return readPersons(
    database,
    renamed.filter(id => known.has(id) || gone.has(id)),
  )
}
