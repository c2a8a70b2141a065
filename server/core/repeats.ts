/**
 * Remembers for 30 days which writes succeeded and which records they answered with. A client whose answer was lost
 * sends the write again: it gets these records as they are now, and nothing happens twice.
 */
import { isPlainObject, mapValues } from 'es-toolkit'
import type { ResourceChange } from '../action'
import type { Caller, Database } from '../runtime'
import type { LeftRecord } from './left-alone'
import { findResource, keyOf, openRecords, type RecordKey } from './records'

const keptFor = 30 * 24 * 60 * 60 * 1000

/** Stands in a remembered answer for a record: the number of its key. */
interface RecordPlaceholder {
  $record: number
}
const isPlace = (value: unknown): value is RecordPlaceholder =>
  typeof value === 'object' && value !== null && '$record' in value

export interface RepeatedAnswer {
  records: RecordKey[]
  answer: unknown
  left?: readonly LeftRecord[] | undefined
}

export function makeRepeats(database: Database) {
  const find = database.prepare('SELECT answer FROM writes WHERE userId = ? AND uuid = ?')
  const keep = database.prepare('INSERT INTO writes (userId, uuid, written_at, answer) VALUES (?, ?, ?, ?)')
  // Each hundredth takes twice as many that are too old along, so they never pile up.
  const forget = database.prepare(
    'DELETE FROM writes WHERE number IN (SELECT number FROM writes ORDER BY number LIMIT 200) AND written_at < ?',
  )
  let kept = 0

  return {
    find({ user }: Caller, uuid: string): RepeatedAnswer | undefined {
      const row = find.get(user?.id ?? 0, uuid) as { answer: string } | undefined
      return row && JSON.parse(row.answer)
    },
    keep({ user }: Caller, uuid: string, now: string, remembered: RepeatedAnswer): void {
      keep.run(user?.id ?? 0, uuid, now, JSON.stringify(remembered))
      if (kept++ % 100 === 0) forget.run(new Date(Date.parse(now) - keptFor).toISOString())
    },
  }
}

/**
 * Whether somebody else has changed any of these records since, by their uuids. Only the writes since then are searched,
 * and those of the last 30 days are known.
 */
export const haveOthersChanged = (
  database: Database,
  { user }: Caller,
  { uuids, since }: { uuids: readonly string[]; since: string },
): boolean => database.prepare(findOfOthers).get(since, user?.id ?? 0, JSON.stringify(uuids)) !== undefined
const findOfOthers = `SELECT 1 FROM writes, json_each(writes.answer, '$.records') AS record
  WHERE writes.number > coalesce((SELECT number FROM writes WHERE written_at <= ? ORDER BY number DESC LIMIT 1), 0)
    AND userId <> ? AND record.value ->> '$[1].uuid' IN (SELECT value FROM json_each(?)) LIMIT 1`

/**
 * The answer with other parts in it. `replace` gives what stands in the place of a part, and the part itself where its
 * own parts are to be looked at. Where it gives nothing, the part is left out.
 */
function replaceParts(value: unknown, replace: (part: Readonly<Record<string, unknown>>) => unknown): unknown {
  if (Array.isArray(value)) return value.map(inner => replaceParts(inner, replace)).filter(inner => inner !== undefined)
  if (!isPlainObject(value)) return value
  const replaced = replace(value)
  return replaced === value ? mapValues(value, inner => replaceParts(inner, replace)) : replaced
}

/** Puts places where the answer holds records that the action changed. */
export function withPlaces(action: string, answer: unknown, changes: readonly ResourceChange[]): unknown {
  const places = new Map(
    changes.map(({ resource, after }, $record) => [
      (after as { uuid?: string } | undefined)?.uuid,
      { $record, resource },
    ]),
  )
  return replaceParts(answer, part => {
    const place = typeof part.uuid === 'string' ? places.get(part.uuid) : undefined
    if (place) {
      findResource(place.resource)
      return { $record: place.$record }
    }
    if ('uuid' in part && 'updated_at' in part)
      throw new Error(`${action} answers with a record that it did not change: say in onRepeat how to read it`)
    return part
  })
}

/** The answer with its records as this caller sees them now. Those that are gone are left out. */
export function withRecords(
  from: { database: Database; caller: Caller },
  { answer, records }: RepeatedAnswer,
): unknown {
  const readRecord = openRecords(from)
  return replaceParts(answer, part => (isPlace(part) ? readRecord(records[part.$record] as RecordKey) : part))
}

/** The answer with the records that were changed once more by what followed from the write. */
export function withFollowed(
  from: { database: Database; caller: Caller },
  answer: unknown,
  followed: readonly ResourceChange[],
): unknown {
  const changed = followed.filter(({ before, after }) => before && after)
  if (!changed.length) return answer
  const keys = new Map(changed.map(change => [(change.after as { uuid?: string }).uuid, keyOf(change)]))
  const readRecord = openRecords(from)
  return replaceParts(answer, part => {
    // The short copies that other entries hold have no time of their own, and stay copies.
    const key = typeof part.uuid === 'string' && 'updated_at' in part ? keys.get(part.uuid) : undefined
    // Whoever may only write reads nothing anew.
    return (key && readRecord(key)) ?? part
  })
}
