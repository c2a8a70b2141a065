import type { AllId } from '#contract/define'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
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
import { readChangedActivities, readFeed, readLatest, readOrganizationActivities } from './feeds'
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
  const lists = from.database
    .prepare('SELECT id FROM lists WHERE workspaceId = ? AND deprecated_at IS NULL ORDER BY sortOrder, id')
    .all(workspaceId)
  return (lists as { id: number }[]).map(({ id }) => id).filter(id => findRight(from, listTarget(id)))
}

export default defineRoutes({
  'GET lists/:listAllId/activities': ({ path, query, ...from }) =>
    readFeed(from, { listIds: [getReadableList(from, path.listAllId)] }, query, LIST),
  'GET lists/:listAllId/entries/:entryAllId/activities'({ path, query, ...from }) {
    const listId = getReadableList(from, path.listAllId)
    const entry = getVisibleList(from, listId).getEntry(getEntryKeys(from.database, listId, path.entryAllId).uuid)
    return readFeed(from, { listIds: [listId], entry }, query, null)
  },
  'GET workspaces/:workspaceAllId/activities'({ path, query, ...from }) {
    const workspaceId = getId(from.database, 'workspaces', path.workspaceAllId)
    const listIds = findListIdsIn(from, workspaceId)
    // Some see no more of a workspace than a list in it.
    if (!listIds.length && !findRight(from, workspaceTarget(workspaceId))) throw new TavrikError('NOT_FOUND')
    return readFeed(from, { listIds, workspaceIds: [workspaceId] }, query, WORKSPACE)
  },
  'GET users/me/activities'({ query, ...from }) {
    const workspaces = readWorkspacesWithLists(from.database, asMember(from.caller))
    const listIds = workspaces
      .flatMap(({ lists = [] }) => lists.map(({ id }) => id as number))
      .filter(id => query.listIds?.includes(id) ?? true)
    return readFeed(from, { listIds, workspaceIds: workspaces.map(({ id }) => id as number) }, query, null)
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
