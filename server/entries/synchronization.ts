/** What has changed since a device last copied a list. Pages are read by the time of the change, and then by id. */

import { checked } from '#contract/check'
import type { BodyOf } from '#contract/define'
import { integer } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { Watermark } from '#contract/synchronization'
import { TavrikError } from '#shared/errors/errors'
import type { ReadContext } from '../rights/rights'
import { nameCopy, nameReferenced } from './entries.times'
import { refersElsewhere } from './referenced-lists'
import type { VisibleList } from './visible-list'

const watermark = { id: integer, updated_at: { type: 'string' } } as const
export const readWatermark = (given: object | undefined): Watermark =>
  given ? checked(given, watermark) : { id: 0, updated_at: '' }

function readBound(given: string | undefined): string {
  const time = given === undefined ? 0 : Date.parse(given)
  if (Number.isNaN(time)) throw new TavrikError('API_VALIDATION_FAILED', 'The lower bound is no date')
  return new Date(time).toISOString()
}

interface Row {
  id: number
  uuid: string
  time: string
}
const markOf = (row: Row | undefined): Watermark | null => (row ? { id: row.id, updated_at: row.time } : null)

export function readChangedEntries(
  from: ReadContext,
  { list, elements, right, sees, show }: VisibleList,
  body: BodyOf<'POST lists/:listAllId/entries/sync'>,
) {
  const { database } = from
  const { limit = 5000 } = body
  const find = database.prepare(
    `SELECT id, uuid, updated_at AS time FROM entries WHERE listId = ? AND (updated_at, id) > (?, ?) AND (deprecated_at IS NULL OR deprecated_at >= ?)
    ORDER BY updated_at, id LIMIT ?`,
  )
  const bound = readBound(body.excludeDeprecatedBefore)
  const references = elements.filter(refersElsewhere).map(({ uuid }) => `${uuid}_references` as const)
  const isWanted = (entry: ListEntry) =>
    sees(entry) && (!body.onlyReferring || references.some(key => entry[key]?.length))
  const listEntries: ListEntry[] = []
  let mark = readWatermark(body.watermark)
  let nextWatermark: Watermark | null = null
  // A page that is not full is taken for the last one, so what this person does not see is made up for.
  for (let isLast = false; !isLast && listEntries.length < limit; ) {
    const wanted = limit - listEntries.length
    const rows = find.all(list.listId, mark.updated_at, mark.id, bound, wanted) as unknown as Row[]
    const entries = rows.map(({ uuid }) => list.get(uuid) as ListEntry)
    listEntries.push(...entries.filter(isWanted).map(show))
    nextWatermark = markOf(rows.at(-1)) ?? nextWatermark
    mark = nextWatermark ?? mark
    isLast = rows.length < wanted
  }
  const { listId: id } = list
  const syncId = nameCopy({ ...from, id, right })
  return { listEntries, nextWatermark, syncId, references: nameReferenced({ ...from, id }) }
}

/** An automation may give a new entry to somebody else at once: its author has to hear of that, or types it again. */
const newForMs = 60_000

export function readDeletedEntries(
  { database, caller }: ReadContext,
  { list, sees, right }: VisibleList,
  body: BodyOf<'POST lists/:listAllId/deleted-entries/sync'>,
) {
  const mark = readWatermark(body.watermark)
  const { listId } = list
  const rows = database
    .prepare(
      `SELECT id, uuid, deleted_at AS time, userId FROM deletedEntries WHERE listId = ? AND (deleted_at, id) > (?, ?) AND deleted_at >= ?
      AND (restrictionsId IS NULL OR restrictionsId = ?) ORDER BY deleted_at, id`,
    )
    .all(
      listId,
      mark.updated_at,
      mark.id,
      readBound(body.excludeDeletedBefore),
      right.restrictionsId ?? '',
    ) as unknown as (Row & { userId: number | null })[]
  /** Some came back since. */
  const isGone = ({ uuid }: Row) => {
    const entry = list.get(uuid)
    return !entry || !sees(entry)
  }
  const userId = caller.user?.id
  // Who shares an access with others finds a row of each of them.
  const ownDoing = new Set(rows.filter(row => row.userId === userId).map(({ uuid }) => uuid))
  function isTakenFromAuthor({ uuid, time }: Row): boolean {
    const entry = list.get(uuid)
    if (!entry?.created_at || entry.deprecated_at || !userId || entry.created_by !== userId) return false
    return !ownDoing.has(uuid) && Date.parse(time) - Date.parse(entry.created_at) < newForMs
  }
  const listEntries = rows
    .filter(isGone)
    .map(row => ({ listId, uuid: row.uuid, ...(isTakenFromAuthor(row) && { isTakenFromAuthor: true }) }))
  return { listEntries, nextWatermark: markOf(rows.at(-1)) }
}
