/**
 * Workspaces as wholes. What the server alone can make of one (a new one, a copy, its archive) waits for the server.
 */
import { pick } from 'es-toolkit'
import type { Workspace } from '#contract/lists'
import { placeFields } from '#contract/place-values'
import { formerValues, givenValues } from '#shared/places/fields'
import { anchorOf, inOrder, withMoved, withTopWorkspace } from '#shared/places/order'
import { canMoveWorkspace, findBranch } from '#shared/places/tree'
import { isLeftToOthers, mergeChange, takingBack } from '#shared/utils/merge'
import type { Move } from '#shared/utils/row'
import { type AppliedAction, type Data, type DataStep, defineHandlers } from '../interfaces'
import { isOutdated } from '../storage/merge'
import { withWordsSeen } from './names'
import {
  changeWorkspace,
  formOf,
  heldWorkspaces,
  type IdentifiedById,
  isLeftLive,
  isWorkspaceHeld,
  makePlaceRules,
  renewWorkspace,
  takeWorkspace,
  uploadFailure,
} from './place-rules'
import { inRow } from './rows'

const at = ({ id }: IdentifiedById['identifiers']) => ({ workspaceAllId: id })

const childrenOf = (data: Data, parentId: number) =>
  heldWorkspaces(data).filter(({ parentWorkspaceId }) => parentWorkspaceId === parentId)

function reorder(step: DataStep, parentId: number, move: Move, firstNumber: number): void {
  for (const child of withMoved(childrenOf(step, parentId), move, firstNumber)) takeWorkspace(step, child)
}

function move(step: DataStep, { identifiers: { id }, payload }: AppliedAction<'MOVE_WORKSPACE_TO_WORKSPACE'>): void {
  const { parentWorkspaceId = null, beforeAnchorId = -1 } = payload
  if (isLeftToOthers(step.get('WORKSPACE', { id }) ?? {}, payload)) return
  // Somebody else's move may have come in between; the server will refuse this one.
  if (!canMoveWorkspace(heldWorkspaces(step), id, parentWorkspaceId)) return
  changeWorkspace(step, id, { parentWorkspaceId })
  const user = step.get('CURRENT_USER', {})
  if (parentWorkspaceId !== null) reorder(step, parentWorkspaceId, { toSortId: id, beforeAnchorId }, 0)
  else if (user) {
    const sortedWorkspaceIds = withTopWorkspace(user.settings?.sortedWorkspaceIds, id, beforeAnchorId)
    step.set('CURRENT_USER', {}, { ...user, settings: { ...user.settings, sortedWorkspaceIds } })
  }
}

function takeWorkspaces(step: DataStep, workspaces: readonly Workspace[]): void {
  for (const workspace of workspaces) takeWorkspace(step, workspace)
}

export default defineHandlers(collaborators => {
  const { inMemoryDb } = collaborators
  const { appType, failure, withAllItBrings } = makePlaceRules(collaborators)
  const naming =
    (what: string) =>
    (data: Data, { identifiers }: IdentifiedById) =>
      failure(data, `STORE.ERROR_MESSAGES.${what}_FAILED`, { workspaceId: identifiers.id })
  const ofWorkspace = { merge: renewWorkspace, getErrorMessage: naming('UPDATE_WORKSPACE') }
  const without = (image: 'imageId' | 'coverImageId') => ({
    ...ofWorkspace,
    isOptimisticUpdatePossible: isWorkspaceHeld,
    optimistic: (step: DataStep, { identifiers }: IdentifiedById) =>
      changeWorkspace(step, identifiers.id, { [image]: null }),
  })

  return {
    CREATE_WORKSPACE: {
      save: ({ ask, payload }) => withAllItBrings(ask('POST workspaces', { ownerAppType: appType, ...payload })),
      merge: takeWorkspace,
      getErrorMessage: (_, { payload }) => ({
        translateId: 'STORE.ERROR_MESSAGES.CREATE_WORKSPACE_FAILED',
        translateValues: { workspace: payload.name },
      }),
    },
    ENSURE_PRIVATE_CHAT: {
      save: ({ ask, payload }) => withAllItBrings(ask('POST users/me/chats', payload)),
      merge: takeWorkspace,
      getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.ENSURE_PRIVATE_CHAT_FAILED' }),
    },
    UPDATE_WORKSPACE: {
      ...ofWorkspace,
      narrow: (data, { identifiers, payload }) => withWordsSeen(data.get('WORKSPACE', identifiers), payload),
      isOptimisticUpdatePossible: isWorkspaceHeld,
      optimistic: (step, { identifiers, payload }) =>
        changeWorkspace(step, identifiers.id, givenValues(placeFields, payload, step.get('WORKSPACE', identifiers))),
      getUndoAction(data, { identifiers, payload }) {
        const workspace = data.get('WORKSPACE', identifiers)
        return workspace
          ? { action: 'UPDATE_WORKSPACE', identifiers, payload: formerValues(placeFields, payload, workspace) }
          : null
      },
      save({ ask, identifiers, payload }) {
        const values = { ...givenValues(placeFields, payload), base: payload.base }
        return ask('PUT workspaces/:workspaceAllId', values, at(identifiers))
      },
    },
    UPDATE_WORKSPACE_VISIBILITY: {
      ...ofWorkspace,
      isOptimisticUpdatePossible: isWorkspaceHeld,
      optimistic: (step, { identifiers, payload }) =>
        changeWorkspace(step, identifiers.id, mergeChange(step.get('WORKSPACE', identifiers), payload)),
      getUndoAction(data, { identifiers, payload }) {
        const workspace = data.get('WORKSPACE', identifiers)
        if (!workspace) return null
        const before = takingBack(payload, pick(workspace, ['visibility']))
        return { action: 'UPDATE_WORKSPACE_VISIBILITY', identifiers, payload: before }
      },
      save: ({ ask, identifiers, payload }) =>
        ask('PUT workspaces/:workspaceAllId/visibility', payload, at(identifiers)),
    },
    MOVE_WORKSPACE_TO_WORKSPACE: {
      isOptimisticUpdatePossible: (data, action) =>
        isWorkspaceHeld(data, action) &&
        canMoveWorkspace(heldWorkspaces(data), action.identifiers.id, action.payload.parentWorkspaceId ?? null),
      optimistic: move,
      getUndoAction(data, { identifiers, payload }) {
        const workspace = data.get('WORKSPACE', identifiers)
        const target = data.get('WORKSPACE', { id: payload.parentWorkspaceId ?? Number.NaN })
        if (!workspace) return null
        const { parentWorkspaceId } = workspace
        const backBehind = (beforeAnchorId: number) =>
          ({
            action: 'MOVE_WORKSPACE_TO_WORKSPACE',
            identifiers,
            payload: {
              beforeAnchorId,
              ...takingBack({ parentWorkspaceId: payload.parentWorkspaceId ?? null }, { parentWorkspaceId }),
            },
          }) as const
        if (parentWorkspaceId !== null) return backBehind(anchorOf(childrenOf(data, parentWorkspaceId), identifiers.id))
        // At the top it would stay in the organization into which it went.
        if (target && target.organizationId !== workspace.organizationId) return null
        // The stored order need not name it, nor the one before it.
        const sortedWorkspaceIds = data.get('CURRENT_USER', {})?.settings?.sortedWorkspaceIds ?? []
        return [
          backBehind(-1),
          { action: 'UPDATE_CURRENT_USER_SETTINGS', identifiers: {}, payload: { sortedWorkspaceIds } },
        ]
      },
      async save({ ask, identifiers, payload }) {
        const { user, workspaces } = await ask('PUT workspaces/:workspaceAllId/move', payload, at(identifiers))
        await inMemoryDb.update(step => {
          takeWorkspaces(step, workspaces)
          const held = step.get('CURRENT_USER', {})
          if (held?.id === user.id && held.updated_at !== user.updated_at && !isOutdated(user, held))
            step.set('CURRENT_USER', {}, user)
        })
        return workspaces.find(({ id }) => id === identifiers.id) ?? null
      },
      merge() {},
      getErrorMessage: naming('MOVE_WORKSPACE'),
    },
    REORDER_WORKSPACES_OF_WORKSPACE: {
      optimistic: (step, { identifiers, payload }) => reorder(step, identifiers.id, payload, 1),
      ...inRow('REORDER_WORKSPACES_OF_WORKSPACE', (data, { identifiers }) => inOrder(childrenOf(data, identifiers.id))),
      async save({ ask, data, identifiers, payload }) {
        const children = await ask('PUT workspaces/:workspaceAllId/workspaces/sort', payload, at(identifiers))
        await inMemoryDb.update(step => takeWorkspaces(step, children))
        return data.get('WORKSPACE', identifiers) ?? null
      },
      merge() {},
      getErrorMessage: (data, { payload }) => naming('MOVE_WORKSPACE')(data, { identifiers: { id: payload.toSortId } }),
    },
    DEPRECATE_WORKSPACE: {
      getUndoAction: (_, { identifiers }) => ({
        action: 'RESTORE_WORKSPACE',
        identifiers,
        payload: takingBack({}, {}),
      }),
      save: ({ ask, identifiers, payload }) =>
        ask('DELETE workspaces/:workspaceAllId', { ...at(identifiers), ...payload }),
      // One by one, so that whoever shows one of them hears of it.
      merge(step, left, action) {
        if (isLeftLive(left, action)) return
        for (const id of findBranch(heldWorkspaces(step), action.identifiers.id)) {
          const workspace = step.get('WORKSPACE', { id })
          for (const list of workspace?.lists ?? []) step.set('LIST', { id: list.id }, null)
          if (workspace) step.set('WORKSPACE', { id }, null)
        }
      },
      getErrorMessage: naming('DEPRECATE_WORKSPACE'),
    },
    RESTORE_WORKSPACE: {
      getUndoAction: (_, { identifiers }) => ({
        action: 'DEPRECATE_WORKSPACE',
        identifiers,
        payload: takingBack({}, {}),
      }),
      save: ({ ask, identifiers, payload }) =>
        withAllItBrings(ask('PUT deprecated-workspaces/:workspaceAllId/restore', { ...at(identifiers), ...payload })),
      merge: renewWorkspace,
      getErrorMessage: naming('RESTORE_WORKSPACE'),
    },
    CLONE_WORKSPACE: {
      save: async ({ ask, identifiers, payload }) =>
        (await withAllItBrings(ask('POST workspaces/:workspaceAllId/clone', payload, at(identifiers)))).workspace,
      merge: takeWorkspace,
      getErrorMessage: naming('CLONE_WORKSPACE'),
    },
    TRANSFER_WORKSPACE_OWNERSHIP: {
      save: ({ ask, identifiers, payload }) =>
        withAllItBrings(ask('PUT workspaces/:workspaceAllId/owner', payload, at(identifiers))),
      merge: renewWorkspace,
      getErrorMessage: naming('TRANSFER_WORKSPACE'),
    },
    TRANSFER_WORKSPACE_TO_ORGANIZATION: {
      ...ofWorkspace,
      save: ({ ask, identifiers, payload }) =>
        withAllItBrings(ask('PUT workspaces/:workspaceAllId/organization', payload, at(identifiers))),
      getErrorMessage: naming('TRANSFER_WORKSPACE'),
    },
    TRANSFER_WORKSPACE_APP_OWNERSHIP: {
      ...ofWorkspace,
      save: ({ ask, identifiers, payload }) =>
        ask('PUT workspaces/:workspaceAllId/apps/:targetAppType/owner', { ...at(identifiers), ...payload }),
    },
    UPLOAD_WORKSPACE_IMAGE: {
      ...ofWorkspace,
      save: call => call.ask('POST workspaces/:workspaceAllId/image', formOf(call), at(call.identifiers)),
      getErrorMessage: uploadFailure,
    },
    UPLOAD_WORKSPACE_COVER_IMAGE: {
      ...ofWorkspace,
      save: call => call.ask('POST workspaces/:workspaceAllId/cover-image', formOf(call), at(call.identifiers)),
      getErrorMessage: uploadFailure,
    },
    DELETE_WORKSPACE_IMAGE: {
      ...without('imageId'),
      save: ({ ask, identifiers }) => ask('DELETE workspaces/:workspaceAllId/image', at(identifiers)),
    },
    DELETE_WORKSPACE_COVER_IMAGE: {
      ...without('coverImageId'),
      save: ({ ask, identifiers }) => ask('DELETE workspaces/:workspaceAllId/cover-image', at(identifiers)),
    },
  }
})
