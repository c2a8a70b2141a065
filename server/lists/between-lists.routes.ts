import type { AllId } from '#contract/define'
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceDocument, isWorkspaceNotebook } from '#shared/lists/resource-types'
import { findRole } from '#shared/people/roles'
import { uuidFrom } from '../core/uuid-from'
import { listTarget, type ReadContext, requireRight, workspaceTarget } from '../rights/rights'
import { defineRoutes } from '../routes'
import { findMadeLists, listOf, workspaceOf } from './changing'
import { cloneAtOnce, cloneInSteps, needsSteps } from './cloning/clone-in-steps'
import { allListsOf, cloneStepwise } from './cloning/clone-lists'
import { findLastTarget, suggestMapping } from './mappings'
import { getId, getRecord } from './records'

function folderNamed(call: ReadContext, allId: AllId): number {
  const id = getId(call.database, 'workspaces', allId)
  const workspace = getRecord(call.database, 'workspaces', id)
  requireRight(call, workspaceTarget(id), neededRights.CREATE_LIST)
  if (isWorkspaceDocument(workspace) || isWorkspaceNotebook(workspace))
    throw new TavrikError('NOT_ELIGIBLE', 'Templates are copied into folders')
  return id
}

export default defineRoutes({
  'GET lists/:listAllId/collapsedListPermission'(call) {
    const { roleId } = requireRight(call, listTarget(listOf(call).id), 'getList')
    return { roleId, permissions: findRole(roleId)?.permissions ?? [] }
  },
  'GET lists/:listAllId/lastTargetList': call => findLastTarget(call, listOf(call).id),
  'GET lists/:listAllId/elementMappingSuggestions/:targetListAllId': call =>
    suggestMapping(call, listOf(call).id, getId(call.database, 'lists', call.path.targetListAllId)),

  /** A template is a list that the person may read, usually a public one. */
  'POST clone/template/list/:listAllId/workspace/:workspaceAllId': call =>
    call.act(
      'CLONE_LIST',
      { id: listOf(call).id },
      { ...call.body, workspaceId: folderNamed(call, call.path.workspaceAllId) },
    ),
  async 'POST clone/template/source-workspace/:workspaceAllId/target-workspace/:targetWorkspaceAllId'(call) {
    const targetId = folderNamed(call, call.path.targetWorkspaceAllId)
    const { uuid, cloneEntries = true } = call.body
    const wanted = allListsOf(call, workspaceOf(call).id, targetId).map(list => ({
      ...list,
      uuid: uuid && uuidFrom('copy', call.user.id, uuid, list.id),
    }))
    const isLarge = cloneEntries && needsSteps(call, wanted)
    const clone = () =>
      isLarge
        ? cloneInSteps(call, current =>
            cloneStepwise(
              current,
              wanted.map(list => ({ ...list, isBuilding: true })),
              true,
            ),
          )
        : call.write(({ now }) =>
            cloneAtOnce({ ...call, now }, [], cloneStepwise({ ...call, now }, wanted, cloneEntries)),
          )
    const made = findMadeLists(call, wanted)
    const lists = made.length ? made : await clone()
    const { database } = call
    return {
      ...getRecord(database, 'workspaces', targetId),
      lists: lists.map(({ id = 0 }) => getRecord(database, 'lists', id)),
    }
  },
})
