/**
 * Who answers what is asked about entries: the reader's thread where many are concerned, so that nobody else has to
 * wait.
 */
import { findRequest } from '#contract/define'
import type { ListSource } from '#contract/global-entries'
import { requestHeaders } from '#contract/socket'
import { TooMuchEffort } from '#shared/utils/effort'
import { expectWrites, openForReading } from '../entries/answers'
import { heldLists } from '../entries/held-lists'
import { countsMoreThan, countUpTo } from '../entries/rows'
import { readWatermark } from '../entries/synchronization'
import { getId } from '../lists/records'
import { findPlacesOf } from '../rights/rights'
import { defineRoutes, type RouteCall } from '../routes'
import type { Database } from '../runtime'
import { answers } from './answers'
import { reader } from './reader'
import { readRecentChanges } from './recent-changes'

/** So many entries are filtered and sorted without holding anybody up. */
const maxEntries = 10_000
/**
 * How many entries these lists may still get until they are long: to count thousands takes as long as to answer with a
 * page of them. New ones bear higher ids. What is moved here meanwhile is answered until the effort is too much.
 */
const lengths = new WeakMap<Database, Map<string, { room: number; lastId: number; until: number }>>()
const maxLengthAgeMs = 5000
const maxLengths = 1000
/** So many changes are handed to a copy at once, without waiting in line behind other people's questions. */
const maxChanges = 1000

/** Without a list in its address a request names its sources, or means all lists of the person. */
function findListIds({ name, database, caller, body }: RouteCall): number[] {
  if (!findRequest(name)?.body?.sources) return findPlacesOf(database, caller.user?.id ?? 0).listIds
  return (body as unknown as { sources: ListSource[] }).sources.map(({ listId }) => listId)
}

function isLong({ name, database, body }: RouteCall, listIds: number[]): boolean {
  // Nobody looks at a copy while it comes: those who do look must not wait for it.
  if (name === 'POST lists/:listAllId/entries/sync')
    return countsMoreThan(
      database,
      maxChanges,
      listIds,
      readWatermark((body as unknown as { watermark?: object }).watermark),
    )
  const known = lengths.get(database) ?? new Map()
  lengths.set(database, known)
  const lists = listIds.join()
  const { lastId } = database.prepare('SELECT MAX(id) AS lastId FROM entries').get() as { lastId: number }
  const last = known.get(lists)
  const isKnown = last && last.until > performance.now() && (last.room < 0 || lastId - last.lastId <= last.room)
  if (isKnown) return last.room < 0
  const room = maxEntries - countUpTo(database, maxEntries + 1, listIds)
  if (known.size >= maxLengths) known.clear()
  known.set(lists, { room, lastId, until: performance.now() + maxLengthAgeMs })
  return room < 0
}

async function answer(call: RouteCall): Promise<unknown> {
  const { name, database, caller, user, path, query, body, request } = call
  const question = { caller, user, path, query, body, appType: request.headers.get(requestHeaders.appType) ?? '' }
  const { listAllId } = path
  const listId = listAllId === undefined ? undefined : getId(database, 'lists', listAllId)
  const thread = reader(call.runtime)
  const listIds = thread ? (listId ? [listId] : findListIds(call)) : []
  const askThread = () => {
    for (const each of listIds) heldLists(database).onHeld?.(each)
    return thread?.ask({ ...question, name, accept: request.headers.get('accept') ?? undefined })
  }
  const answerHere = async () => {
    try {
      return await answers[name]?.({ ...question, database })
    } catch (error) {
      // Few entries, but long texts, and much that is asked of each.
      if (thread && error instanceof TooMuchEffort) return askThread()
      throw error
    }
  }
  const answered = await (thread && isLong(call, listIds) ? askThread() : answerHere())
  if (listId) expectWrites(call, listId)
  return answered
}

export default defineRoutes({
  ...Object.fromEntries(Object.keys(answers).map(name => [name, answer])),

  'GET lists/:listAllId/entriesViaUUIDs'({ path, query, ...from }) {
    const { list, sees, show } = openForReading(from, path.listAllId)
    const entries = (query.uuids ?? []).flatMap(uuid => list.get(String(uuid)) ?? [])
    return entries.filter(entry => sees(entry) && (query.allowDeprecated || !entry.deprecated_at)).map(show)
  },
  'GET lists/:listId/recently-changed-resources'({ path, query, ...from }) {
    const sight = openForReading(from, path.listId)
    expectWrites(from, sight.list.listId)
    return readRecentChanges(from, sight, query.fromDate)
  },
})
