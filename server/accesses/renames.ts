/** Who got another name or picture. Numbers count the changes; the latest one of each person stays. */
import { difference } from 'es-toolkit'
import type { Person } from '#contract/people'
import { openActivityReadScope } from '../activities/read-scope'
import { inPieces, type Work } from '../core/pieces'
import { heldLists } from '../entries/held-lists'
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

/** Finds these people wherever a value, a text or a checklist names them. */
function makeNameFinder(userIds: readonly number[]): (text: string) => number[] {
  const ids = new RegExp(`(?:${userIds.join('|')})(?!\\d)`, 'g')
  return text => (text.match(ids) ?? []).map(Number)
}
type FindNames = ReturnType<typeof makeNameFinder>

/** The entries of a list that name somebody, whoever may read that. */
function* findNaming(database: Database, listId: number, findNames: FindNames): Generator<void, string[]> {
  const next = database.prepare('SELECT uuid, fields FROM entries WHERE listId = ? AND uuid > ? ORDER BY uuid LIMIT 20')
  const naming: string[] = []
  let entries: { uuid: string; fields: string }[] = []
  do {
    entries = next.all(listId, entries.at(-1)?.uuid ?? '') as typeof entries
    naming.push(...entries.flatMap(({ uuid, fields }) => (findNames(fields).length ? uuid : [])))
    yield
  } while (entries.length)
  return naming
}

function* findNamedIn(
  from: ReadContext,
  listId: number,
  uuids: readonly string[],
  findNames: FindNames,
): Generator<void, number[]> {
  const named = new Set<number>()
  const sight = findVisibleList(from, listId)
  for (const uuid of uuids) {
    const entry = sight?.list.get(uuid)
    if (entry && sight?.sees(entry)) for (const id of findNames(JSON.stringify(sight.show(entry)))) named.add(id)
    yield
  }
  return [...named]
}

/**
 * Guests know of those in the folders around their lists only whom they read of: in an entry, or as its author. Each list
 * is gone through once for all of them.
 */
async function findNamed(from: ReadContext & { work: Work }, userIds: readonly number[]): Promise<number[]> {
  const { database, work } = from
  const { listIds } = findOpenPlaces(from)
  const { conditions, values } = openActivityReadScope(from).whereSeen({ listIds })
  const named = idsOf(
    database,
    `SELECT DISTINCT userId AS id FROM activities WHERE ${conditions.join(' AND ')} AND userId IN (SELECT value FROM json_each(?))`,
    ...values,
    JSON.stringify(userIds),
  )
  for (const listId of listIds) {
    const left = difference(userIds, named)
    if (!left.length) break
    const findNames = makeNameFinder(left)
    const naming = await inPieces(work, findNaming(database, listId, findNames))
    if (!naming.length) continue
    await heldLists(database).prepare(listId)
    named.push(...(await inPieces(work, findNamedIn(from, listId, naming, findNames))))
  }
  return named
}

/** Of those who are known to the caller. Whoever has deleted their account is known to nobody, and has to be forgotten. */
export async function readRenamed(from: ReadContext & { work: Work }, since: number): Promise<Person[]> {
  const { database } = from
  const renamed = idsOf(database, 'SELECT userId AS id FROM renames WHERE number > ? ORDER BY number', since)
  if (!renamed.length) return []
  const around = new Set(findCollaboratorIds(from))
  const gone = idsOf(
    database,
    'SELECT id FROM users WHERE deprecated_at IS NOT NULL AND id IN (SELECT value FROM json_each(?))',
    JSON.stringify(renamed),
  )
  const known = new Set([...findShownIds(from), ...gone])
  const unsure = renamed.filter(id => around.has(id) && !known.has(id))
  for (const id of unsure.length ? await findNamed(from, unsure) : []) known.add(id)
  return readPersons(
    database,
    renamed.filter(id => known.has(id)),
  )
}
