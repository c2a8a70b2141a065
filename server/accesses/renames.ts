/** Who got another name or picture. Numbers count the changes; the latest one of each person stays. */
import { memoize } from 'es-toolkit'
import type { Person } from '#contract/people'
import { openActivityReadScope } from '../activities/read-scope'
import { findActivities } from '../activities/records'
import { findVisibleList } from '../entries/visible-list'
import { findOpenPlaces, type ReadContext } from '../rights/rights'
import type { Database } from '../runtime'
import { findCollaboratorIds, findShownIds } from './collaborators'
import { readPersons } from './persons'
import { idsOf } from './records'

export function findLastRename(database: Database): string | null {
  const { number } = database.prepare('SELECT MAX(number) AS number FROM renames').get() as { number: number | null }
  return number === null ? null : String(number)
}

/** Guests know of those in the folders around their lists only whom they read of: in an entry, or as its author. */
function makeNameTest(from: ReadContext): (userId: number) => boolean {
  const { database } = from
  const { listIds } = findOpenPlaces(from)
  const sightOf = memoize((listId: number) => findVisibleList(from, listId))
  const said = openActivityReadScope(from).whereSeen({ listIds })
  const naming = database.prepare(
    'SELECT listId, uuid FROM entries WHERE listId IN (SELECT value FROM json_each(?)) AND instr(fields, ?)',
  )
  function isShown({ listId, uuid }: { listId: number; uuid: string }, userId: number): boolean {
    const sight = sightOf(listId)
    const entry = sight?.list.get(uuid)
    return Boolean(entry && sight?.sees(entry) && JSON.stringify(sight.show(entry)).includes(String(userId)))
  }
  return userId =>
    findActivities(database, `${said.conditions.join(' AND ')} AND userId = ? LIMIT 1`, ...said.values, userId).length >
      0 ||
    (naming.all(JSON.stringify(listIds), String(userId)) as { listId: number; uuid: string }[]).some(entry =>
      isShown(entry, userId),
    )
}

/** Of those who are known to the caller. Whoever has deleted their account is known to nobody, and has to be forgotten. */
export function readRenamed(from: ReadContext, since: number): Person[] {
  const { database } = from
  const renamed = idsOf(database, 'SELECT userId AS id FROM renames WHERE number > ? ORDER BY number', since)
  if (!renamed.length) return []
  const around = new Set(findCollaboratorIds(from))
  const shown = new Set(findShownIds(from))
  const gone = new Set(
    idsOf(
      database,
      'SELECT id FROM users WHERE deprecated_at IS NOT NULL AND id IN (SELECT value FROM json_each(?))',
      JSON.stringify(renamed),
    ),
  )
  const isNamed = makeNameTest(from)
  return readPersons(
    database,
    renamed.filter(id => shown.has(id) || gone.has(id) || (around.has(id) && isNamed(id))),
  )
}
