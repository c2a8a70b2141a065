import type { AllId, QueryOf } from '#contract/define'
import { activityModes, activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { idsOf } from '../accesses/records'
import { getVisibleList } from '../entries/visible-list'
import { getId } from '../lists/records'
import { readWorkspacesWithLists } from '../lists/workspaces'
import {
  asMember,
  findRight,
  listTarget,
  organizationTarget,
  type ReadContext,
  requireRight,
  workspaceTarget,
} from '../rights/rights'
import { defineRoutes } from '../routes'
import { type FeedContext, readChangedActivities, readFeed, readLatest, readOrganizationActivities } from './feeds'
import { hidesActions, hidesActionsIn } from './hidden-modes'
import { getEntryKeys } from './named'

const { LIST, WORKSPACE } = activityTypes.CREATED_IN

function getReadableList(from: ReadContext, listAllId: AllId): number {
  const listId = getId(from.database, 'lists', listAllId)
  requireRight(from, listTarget(listId), 'getListActivities')
  return listId
}
function getReadableWorkspace(from: ReadContext, workspaceAllId: AllId): number {
  const workspaceId = getId(from.database, 'workspaces', workspaceAllId)
  requireRight(from, workspaceTarget(workspaceId), 'getWorkspaceActivities')
  return workspaceId
}

function findListIdsIn(from: ReadContext, workspaceId: number): number[] {
  const ofWorkspace = 'SELECT id FROM lists WHERE workspaceId = ? AND deprecated_at IS NULL ORDER BY sortOrder, id'
  return idsOf(from.database, ofWorkspace, workspaceId).filter(id => findRight(from, listTarget(id)))
}

function readListFeed(from: FeedContext, listId: number, query: QueryOf<'GET lists/:listAllId/activities'>) {
  const isWithoutActions = hidesActionsIn(from.database, listTarget(listId), activityModes.LIST)
  return readFeed(from, { listIds: [listId] }, query, LIST, isWithoutActions)
}

export default defineRoutes({
  'GET lists/:listAllId/activities': ({ path, query, ...from }) =>
    readListFeed(from, getReadableList(from, path.listAllId), query),
  'GET lists/:listAllId/entries/:entryAllId/activities'({ path, query, ...from }) {
    const listId = getReadableList(from, path.listAllId)
    const sight = getVisibleList(from, listId)
    const entry = sight.getEntry(getEntryKeys(from.database, listId, path.entryAllId).uuid)
    // What is said about an entry is not for whoever has handed it over.
    if (!sight.knows(entry)) throw new TavrikError('NOT_FOUND', 'There is no such entry')
    const isWithoutActions = hidesActionsIn(from.database, listTarget(listId), activityModes.LIST_ENTRY)
    return readFeed(from, { listIds: [listId], entry }, query, null, isWithoutActions)
  },
  'GET workspaces/:workspaceAllId/activities'({ path, query, ...from }) {
    const workspaceId = getId(from.database, 'workspaces', path.workspaceAllId)
    const listIds = findListIdsIn(from, workspaceId)
    // Some see no more of a workspace than a list in it.
    if (!listIds.length && !findRight(from, workspaceTarget(workspaceId))) throw new TavrikError('NOT_FOUND')
    const isWithoutActions = hidesActionsIn(from.database, workspaceTarget(workspaceId), activityModes.WORKSPACE)
    return readFeed(from, { listIds, workspaceIds: [workspaceId] }, query, WORKSPACE, isWithoutActions)
  },
  'GET users/me/activities'({ query, ...from }) {
    const workspaces = readWorkspacesWithLists(from.database, asMember(from.caller))
    const listIds = workspaces
      .flatMap(({ lists = [] }) => lists.map(({ id }) => id))
      .filter(id => query.listIds?.includes(id) ?? true)
    const isWithoutActions = hidesActions(from.database, from.caller.user?.organizationId, activityModes.USER)
    const places = { listIds, workspaceIds: workspaces.map(({ id }) => id) }
    return readFeed(from, places, query, null, isWithoutActions)
  },
  'GET organizations/:organizationId/activities'({ path, query, ...from }) {
    const organizationId = Number(path.organizationId)
    requireRight(from, organizationTarget(organizationId), 'getOrganizationActivities')
    return readOrganizationActivities(from, organizationId, query)
  },
  'POST latest-activities': ({ body, ...from }) =>
    readLatest(from, body, workspaceId => findListIdsIn(from, workspaceId)),
  'POST lists/:listAllId/activities/sync': ({ path, body, ...from }) =>
    readChangedActivities(from, { listIds: [getReadableList(from, path.listAllId)] }, body),
  'POST workspaces/:workspaceAllId/activities/sync': ({ path, body, ...from }) =>
    readChangedActivities(from, { workspaceIds: [getReadableWorkspace(from, path.workspaceAllId)] }, body),
})
