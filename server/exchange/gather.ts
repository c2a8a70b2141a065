/** What goes into an export, whatever its format: only what the person sees. */
import { chunk, pick } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { AllId } from '#contract/define'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { ExportedList, ExportedWorkspace } from '#contract/list-exchange'
import { activityTypes } from '#shared/constants/data-model/activities'
import { byHand, findEntries } from '#shared/queries/readable-list'
import { idsOf } from '../accesses/records'
import { type ActivityPlaces, openActivityReadScope } from '../activities/read-scope'
import { findActivities } from '../activities/records'
import { divide, MadeInParts } from '../core/formats'
import { inPieces, type Work } from '../core/pieces'
import { readListsIn, readWorkspacesIn } from '../lists/changing'
import { getRecord } from '../lists/records'
import { openSeenList, showEntries } from '../queries/seen-list'
import { readSeenRules } from '../recurrence/rules'
import { findRight, listTarget, permits, type ReadContext, requireRight, workspaceTarget } from '../rights/rights'

export interface ExportContents {
  filter?: FilterTree | null
  orderBy?: object | null
  includeDeprecatedEntries?: boolean
  includeComments?: boolean
  includeRecurrences?: boolean
}

/** Not the settings: add-ons keep their keys there, and files travel. */
const described = ['uuid', 'name', 'description', 'resourceType', 'created_at'] as const

/** Others are answered after so many. */
const commentsAtOnce = 500

function* findComments(from: ReadContext, places: ActivityPlaces): Generator<void, Activity[]> {
  const { whereSeen, show } = openActivityReadScope(from)
  const { conditions, values } = whereSeen(places)
  const isComment = `isChat = 1 AND type = ${activityTypes.TYPE.COMMENT} AND deprecated_at IS NULL`
  const inOrder = 'ORDER BY happened_at, id'
  const where = [...conditions, isComment].join(' AND ')
  const found: Activity[] = []
  for (const ids of chunk(
    idsOf(from.database, `SELECT id FROM activities WHERE ${where} ${inOrder}`, ...values),
    commentsAtOnce,
  )) {
    const some = findActivities(from.database, `id IN (SELECT value FROM json_each(?)) ${inOrder}`, JSON.stringify(ids))
    for (const each of some) found.push(show(each))
    yield
  }
  return found
}
const readComments = (from: ExportContext, places: ActivityPlaces) => inPieces(from.work, findComments(from, places))

export type ExportContext = ReadContext & { work: Work }

export async function gatherList(from: ExportContext, listAllId: AllId, wanted: ExportContents): Promise<ExportedList> {
  const seen = await openSeenList(from, listAllId)
  const { listId, elements } = seen
  const criteria = [wanted.orderBy ?? []].flat()
  const question = {
    filter: wanted.filter,
    orderBy: criteria.length ? criteria : byHand,
    allowDeprecated: wanted.includeDeprecatedEntries,
  }
  const found = from.work(() => findEntries(seen, question).slice())
  const entries: ListEntry[] = []
  function* show() {
    for (const some of divide(found)) {
      entries.push(...showEntries([seen], some))
      yield
    }
  }
  await inPieces(from.work, show())
  const uuids = new Set(entries.map(({ uuid }) => uuid))
  const isAboutThese = ({ listEntryUUID }: Activity) => !listEntryUUID || uuids.has(listEntryUUID)
  return {
    list: pick(getRecord(from.database, 'lists', listId), described),
    elements,
    entries,
    ...(wanted.includeComments && { comments: (await readComments(from, { listIds: [listId] })).filter(isAboutThese) }),
    ...(wanted.includeRecurrences && { recurrenceRules: readSeenRules(from, listId) }),
  }
}

/**
 * With the workspaces inside it. Those and the lists that the person may not open are left out. Each list is gathered when
 * the one before has gone out.
 */
export function gatherWorkspace(from: ExportContext, id: number, wanted: ExportContents) {
  const { database } = from
  requireRight(from, workspaceTarget(id), 'getWorkspace')
  async function* gatherComments() {
    yield* await readComments(from, { workspaceIds: [id] })
  }
  async function* gatherLists() {
    for (const { id: listId = 0 } of readListsIn(database, id))
      if (permits(findRight(from, listTarget(listId)), 'getListEntries')) yield await gatherList(from, listId, wanted)
  }
  function* gatherWorkspaces(): Generator<object> {
    for (const { id: innerId = 0 } of readWorkspacesIn(database, id))
      if (permits(findRight(from, workspaceTarget(innerId)), 'getWorkspace'))
        yield gatherWorkspace(from, innerId, wanted)
  }
  return {
    workspace: pick(getRecord(database, 'workspaces', id), described),
    ...(wanted.includeComments && { comments: new MadeInParts(gatherComments()) }),
    lists: new MadeInParts(gatherLists()),
    workspaces: new MadeInParts(gatherWorkspaces()),
  } satisfies Partial<Record<keyof ExportedWorkspace, unknown>>
}
