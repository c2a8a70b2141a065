/*
 * Tells for lists and workspaces when their parts last changed, and which entries of a list were
 * deleted since a watermark. Requested ids go through collect, which finds the caller's right to
 * each and passes both on to the readers of the areas. What these return is laid over a set of
 * empty times, so keys that no area fills are still answered. Deleted entries go through the
 * opened list instead.
 */
import { uniq } from 'es-toolkit'
import type { ListTimes, WorkspaceTimes } from '#contract/synchronization'
import { getId } from '../lists/records'
import type { Times } from '../lists/times'
import {
  type AccessTarget,
  findRight,
  listTarget,
  type ReadContext,
  type Right,
  requireRight,
  workspaceTarget,
} from '../rights/rights'
import { defineRoutes } from '../routes'
import { openForReading } from './answers'
import { readDeletedEntries } from './synchronization'

/**
 * Loaded eagerly by file name: a new module ending in .times.ts joins in through its default
 * export, without being listed here.
 */
const areas = Object.values(import.meta.glob<Times>('../**/*.times.ts', { eager: true, import: 'default' }))

const noListTimes: ListTimes = {
  listEntries: null,
  deletedListEntries: null,
  listElements: null,
  categorySortOrders: null,
  views: null,
  filters: null,
  recurrenceRules: null,
  activities: null,
  comments: null,
  chatActivities: null,
  privateChatActivities: null,
  listAccesses: null,
  references: null,
  listEntryCount: 0,
}
const noWorkspaceTimes: WorkspaceTimes = {
  activities: null,
  comments: null,
  chatActivities: null,
  privateChatActivities: null,
  accesses: null,
  views: null,
}

/** Whatever this person does not see is left out. */
function collect<T>(
  { database, caller }: ReadContext,
  ids: unknown[],
  placeOf: (id: number) => AccessTarget,
  read: (call: { id: number; right: Right } & ReadContext) => T,
): Record<number, T> {
  // Ids are unchecked here: [7, 7, "8"] leaves just 7, without an error.
  const found = uniq(ids)
    .filter(Number.isInteger)
    .flatMap(given => {
      const id = given as number
      const right = findRight({ database, caller }, placeOf(id))
      return right ? [[id, read({ database, caller, id, right })] as const] : []
    })
  return Object.fromEntries(found)
}

/**
 * The spread makes a fresh copy for each list, because Object.assign would otherwise write one
 * list's times into the shared defaults. An area without a list reader adds nothing.
 */
const readListTimes = (from: ReadContext, ids: unknown[]): Record<number, ListTimes> =>
  collect(from, ids, listTarget, call => Object.assign({ ...noListTimes }, ...areas.map(area => area.list?.(call))))

export default defineRoutes({
  'POST multiple-lists/updated-at': ({ body, ...from }) => readListTimes(from, body.listIds),
  'GET lists/:listAllId/updated-at'({ path, ...from }) {
    const id = getId(from.database, 'lists', path.listAllId)
    requireRight(from, listTarget(id), 'getList')
    return readListTimes(from, [id])[id] ?? noListTimes
  },
  'POST multiple-workspaces/updated-at': ({ body, ...from }) =>
    collect(from, body.workspaceIds, workspaceTarget, call =>
      Object.assign({ ...noWorkspaceTimes }, ...areas.map(area => area.workspace?.(call))),
    ),
  'POST lists/:listAllId/deleted-entries/sync': ({ path, body, ...from }) =>
    readDeletedEntries(from, openForReading(from, path.listAllId), body),
})
