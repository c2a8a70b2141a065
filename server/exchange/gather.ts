/** What goes into an export, whatever its format: only what the person sees. */
import { pick } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { AllId } from '#contract/define'
import type { FilterTree } from '#contract/entries'
import type { ExportedList, ExportedWorkspace } from '#contract/list-exchange'
import { activityTypes } from '#shared/constants/data-model/activities'
import { byHand, findEntries } from '#shared/queries/readable-list'
import { findActivities } from '../activities/records'
import { type ActivityPlaces, openActivitySight } from '../activities/sight'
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

function readComments(from: ReadContext, places: ActivityPlaces): Activity[] {
  const { whereSeen, show } = openActivitySight(from)
  const { conditions, values } = whereSeen(places)
  const where = [...conditions, `isChat = 1 AND type = ${activityTypes.TYPE.COMMENT} AND deprecated_at IS NULL`].join(
    ' AND ',
  )
  return findActivities(from.database, `${where} ORDER BY happened_at, id`, ...values).map(show)
}

export async function gatherList(from: ReadContext, listAllId: AllId, wanted: ExportContents): Promise<ExportedList> {
  const seen = await openSeenList(from, listAllId)
  const { listId, elements } = seen
  const criteria = [wanted.orderBy ?? []].flat()
  const question = {
    filter: wanted.filter,
    orderBy: criteria.length ? criteria : byHand,
    allowDeprecated: wanted.includeDeprecatedEntries,
  }
  const entries = showEntries([seen], findEntries(seen, question).slice())
  const uuids = new Set(entries.map(({ uuid }) => uuid))
  const isAboutThese = ({ listEntryUUID }: Activity) => !listEntryUUID || uuids.has(listEntryUUID)
  return {
    list: pick(getRecord(from.database, 'lists', listId), described),
    elements,
    entries,
    ...(wanted.includeComments && { comments: readComments(from, { listIds: [listId] }).filter(isAboutThese) }),
    ...(wanted.includeRecurrences && { recurrenceRules: readSeenRules(from, listId) }),
  }
}

/** With the workspaces inside it. Those and the lists that the person may not open are left out. */
export async function gatherWorkspace(
  from: ReadContext,
  id: number,
  wanted: ExportContents,
): Promise<ExportedWorkspace> {
  const { database } = from
  requireRight(from, workspaceTarget(id), 'getWorkspace')
  const exported: ExportedWorkspace = {
    workspace: pick(getRecord(database, 'workspaces', id), described),
    ...(wanted.includeComments && { comments: readComments(from, { workspaceIds: [id] }) }),
    lists: [],
    workspaces: [],
  }
  for (const { id: listId = 0 } of readListsIn(database, id)) {
    if (permits(findRight(from, listTarget(listId)), 'getListEntries'))
      exported.lists.push(await gatherList(from, listId, wanted))
  }
  for (const { id: innerId = 0 } of readWorkspacesIn(database, id)) {
    if (permits(findRight(from, workspaceTarget(innerId)), 'getWorkspace'))
      exported.workspaces.push(await gatherWorkspace(from, innerId, wanted))
  }
  return exported
}
