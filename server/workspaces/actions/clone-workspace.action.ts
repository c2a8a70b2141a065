/**
 * Copies a workspace with all in it that the person sees. It stands beside the original where they may put it there,
 * else at the top.
 */
import { pick } from 'es-toolkit'
import type { PayloadOf } from '#contract/define'
import type { Workspace } from '#contract/lists'
import { placeFields } from '#contract/place-values'
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { createUUID } from '#shared/utils/random'
import { defineAction, type ResourceChange } from '../../action'
import { answersTo } from '../../belongings/areas'
import type { CopyingCall } from '../../belongings/define-belongings'
import { Translation } from '../../belongings/translation'
import { type ListChange, readBranch, readListsIn } from '../../lists/changing'
import { cloneAtOnce, cloneInSteps, needsSteps } from '../../lists/cloning/clone-in-steps'
import { allListsOf, cloneStepwise } from '../../lists/cloning/clone-lists'
import type { CloningSteps } from '../../lists/cloning/cloning'
import { changeRecord, findRecords, getRecord } from '../../lists/records'
import {
  findRight,
  organizationTarget,
  permits,
  type ReadContext,
  requireRight,
  workspaceTarget,
} from '../../rights/rights'
import { addWorkspace } from '../add-workspace'

const keptKeys = [...Object.keys(placeFields), 'resourceType', 'visibility', 'ownerAppType'] as (
  | keyof typeof placeFields
  | 'resourceType'
  | 'visibility'
)[]

function placeBeside(
  from: ReadContext,
  { parentWorkspaceId, organizationId }: Workspace,
): Pick<Workspace, 'parentWorkspaceId' | 'organizationId'> {
  if (
    parentWorkspaceId !== null &&
    permits(findRight(from, workspaceTarget(parentWorkspaceId)), 'createWorkspaceInWorkspace')
  )
    return { parentWorkspaceId }
  const mayStay =
    organizationId && permits(findRight(from, organizationTarget(organizationId)), 'createWorkspaceInOrganization')
  return { parentWorkspaceId: null, ...(mayStay && { organizationId }) }
}

/** All in its first step but the entries and what belongs to them. */
function* cloneWorkspace(
  begun: CopyingCall,
  id: number,
  payload: PayloadOf<'CLONE_WORKSPACE'>,
  isBuilding?: true,
): CloningSteps<ListChange<Workspace>> {
  const { database } = begun
  requireRight(begun, workspaceTarget(id), neededRights.CLONE_WORKSPACE)
  const [top, ...below] = readBranch(database, id) as [Workspace, ...Workspace[]]
  if (isWorkspacePrivateChat(top)) throw new TavrikError('NOT_ELIGIBLE', 'Two people have one private chat')
  const changes: ResourceChange[] = []
  const copyIds = new Map<number, number>()
  const translation = new Translation()

  function copy(original: Workspace, own: Partial<Workspace> & Pick<Workspace, 'parentWorkspaceId'>): void {
    const added = addWorkspace(begun, begun.user.id, {
      ...pick(original, keptKeys),
      ...own,
      uuid: own.uuid ?? createUUID(),
    })
    const workspaceId = added.result.id
    const after = changeRecord(database, 'workspaces', workspaceId, pick(original, ['imageId', 'coverImageId']))
    changes.push(...added.changes.map(change => (change.resource === 'WORKSPACE' ? { ...change, after } : change)))
    copyIds.set(original.id, workspaceId)
    translation.add('workspace', original, after)
  }
  copy(top, { ...placeBeside(begun, top), uuid: payload.uuid, name: payload.name?.trim() ?? top.name })
  for (const each of below) {
    const parentWorkspaceId = copyIds.get(each.parentWorkspaceId as number)
    if (parentWorkspaceId && findRight(begun, workspaceTarget(each.id))) copy(each, { parentWorkspaceId })
  }

  const wanted = [...copyIds].flatMap(([sourceId, targetId]) => allListsOf(begun, sourceId, targetId))
  const cloning = cloneStepwise(
    begun,
    wanted.map(each => ({ ...each, isBuilding })),
    true,
    translation,
  )
  let call = begun
  let step = cloning.next()
  while (!step.done) {
    call = yield [...changes.splice(0), ...step.value]
    step = cloning.next(call)
  }
  const lists = step.value
  const others = [...copyIds].flatMap(([sourceWorkspaceId, targetWorkspaceId]) =>
    answersTo('folder', 'copied').flatMap(copy => copy(call, { sourceWorkspaceId, targetWorkspaceId, translation })),
  )
  return {
    result: getRecord(database, 'workspaces', copyIds.get(id) as number),
    changes: [...lists.changes, ...others],
  }
}

const listsBelow = ({ database }: ReadContext, id: number) =>
  readBranch(database, id).flatMap(workspace => readListsIn(database, workspace.id))

export default defineAction(
  'CLONE_WORKSPACE',
  ({ identifiers: { id }, payload, ...call }) =>
    cloneAtOnce(call, listsBelow(call, id), cloneWorkspace(call, id, payload)),
  {
    inSteps({ identifiers: { id }, payload, ...call }) {
      if (!needsSteps(call, listsBelow(call, id))) return undefined
      // The answer was lost, and the device asks again.
      const [known] = payload.uuid
        ? findRecords(call.database, 'workspaces', 'uuid = ? AND created_by = ?', payload.uuid, call.user.id)
        : []
      const cloning = known
        ? Promise.resolve(known)
        : cloneInSteps(call, current => cloneWorkspace(current, id, payload, true))
      return cloning.then(after => ({ result: after, changes: [{ resource: 'WORKSPACE', after }] }))
    },
  },
)
