/** Lists as wholes. What the server alone can make of one (a new one, a copy, its archive) waits for the server. */
import { omit, pick } from 'es-toolkit'
import type { PayloadOf } from '#contract/define'
import { type List, listFields } from '#contract/lists'
import { formerValues, givenValues } from '#shared/places/fields'
import { anchorOf, inOrder, withArrivedList, withMoved } from '#shared/places/order'
import { isLeftToOthers, mergeChange, takingBack } from '#shared/utils/merge'
import { type Data, type DataStep, defineHandlers } from '../interfaces'
import { withWordsSeen } from './names'
import {
  changeList,
  formOf,
  type IdentifiedById,
  isLeftLive,
  isListHeld,
  makePlaceRules,
  renewList,
  takeList,
  uploadFailure,
} from './place-rules'
import { inRow } from './rows'

const at = ({ id }: IdentifiedById['identifiers']) => ({ listAllId: id })
const listsOf = (data: Data, id: number) => data.get('WORKSPACE', { id })?.lists ?? []

function takeLists(step: DataStep, lists: readonly List[]): void {
  for (const list of lists) takeList(step, list)
}

function textOfUpdate({ name, iconClassNames, defaultViewModus }: PayloadOf<'UPDATE_LIST'>): string {
  if (typeof name === 'string') return 'RENAME_LIST_FAILED'
  if (typeof iconClassNames === 'string') return 'LIST_SETTINGS_DIALOG.ERROR_MESSAGES.UPDATE_ICON_FAILED'
  return typeof defaultViewModus === 'number'
    ? 'LIST_SETTINGS_DIALOG.ERROR_MESSAGES.UPDATE_DEFAULT_VIEW_MODUS_FAILED'
    : 'UPDATE_LIST_FAILED'
}

export default defineHandlers(collaborators => {
  const { inMemoryDb, merge } = collaborators
  const { appType, failure, withAllItBrings } = makePlaceRules(collaborators)
  const naming =
    (translateId: string) =>
    (data: Data, { identifiers }: IdentifiedById) =>
      failure(data, translateId, { listId: identifiers.id })
  const ofList = { merge: renewList, getErrorMessage: naming('UPDATE_LIST_FAILED') }
  const leaving = {
    merge: (step: DataStep, _: unknown, { identifiers }: IdentifiedById) =>
      step.get('LIST', identifiers) && step.set('LIST', identifiers, null),
  }
  const without = (image: 'imageId' | 'coverImageId') => ({
    ...ofList,
    isOptimisticUpdatePossible: isListHeld,
    optimistic: (step: DataStep, { identifiers }: IdentifiedById) =>
      changeList(step, identifiers.id, { [image]: null }),
  })

  return {
    CREATE_LIST: {
      save({ ask, payload }) {
        const list = { ownerAppType: appType, ...omit(payload, ['workspaceId']) }
        return withAllItBrings(
          ask('POST workspaces/:workspaceAllId/lists', list, { workspaceAllId: payload.workspaceId }),
        )
      },
      merge: takeList,
      getErrorMessage: (_, { payload }) => ({
        translateId: 'STORE.ERROR_MESSAGES.CREATE_LIST_FAILED',
        translateValues: { list: payload.name },
      }),
    },
    UPDATE_LIST: {
      ...ofList,
      narrow: (data, { identifiers, payload }) => withWordsSeen(data.get('LIST', identifiers), payload),
      isOptimisticUpdatePossible: isListHeld,
      optimistic: (step, { identifiers, payload }) =>
        changeList(step, identifiers.id, givenValues(listFields, payload, step.get('LIST', identifiers))),
      getUndoAction(data, { identifiers, payload }) {
        const list = data.get('LIST', identifiers)
        return list ? { action: 'UPDATE_LIST', identifiers, payload: formerValues(listFields, payload, list) } : null
      },
      save({ ask, identifiers, payload }) {
        const values = { ...givenValues(listFields, payload), base: payload.base }
        return ask('PUT lists/:listAllId', values, at(identifiers))
      },
      getErrorMessage: (data, action) => naming(textOfUpdate(action.payload))(data, action),
    },
    UPDATE_LIST_VISIBILITY: {
      ...ofList,
      optimistic: (step, { identifiers, payload }) =>
        changeList(step, identifiers.id, mergeChange(step.get('LIST', identifiers), payload)),
      getUndoAction(data, { identifiers, payload }) {
        const list = data.get('LIST', identifiers)
        return list
          ? { action: 'UPDATE_LIST_VISIBILITY', identifiers, payload: takingBack(payload, pick(list, ['visibility'])) }
          : null
      },
      save: ({ ask, identifiers, payload }) => ask('PUT lists/:listAllId/visibility', payload, at(identifiers)),
      getErrorMessage: naming('UPDATE_LIST_VISIBILITY_FAILED'),
    },
    UPDATE_LIST_BACKGROUND: {
      ...ofList,
      isOptimisticUpdatePossible: (data, { payload: { backgroundId: id } }) =>
        id === null || Boolean(data.get('BACKGROUND', { id })),
      optimistic: (step, { identifiers, payload }) =>
        changeList(step, identifiers.id, mergeChange(step.get('LIST', identifiers), payload)),
      getUndoAction(data, { identifiers, payload }) {
        const list = data.get('LIST', identifiers)
        if (!list) return null
        const before = takingBack(payload, { backgroundId: list.backgroundId ?? null })
        return { action: 'UPDATE_LIST_BACKGROUND', identifiers, payload: before }
      },
      save: ({ ask, identifiers, payload }) => ask('PUT lists/:listAllId/background', payload, at(identifiers)),
    },
    REORDER_LISTS_OF_WORKSPACE: {
      optimistic: (step, { identifiers, payload }) =>
        takeLists(step, withMoved(listsOf(step, identifiers.id), payload)),
      ...inRow('REORDER_LISTS_OF_WORKSPACE', (data, { identifiers }) => inOrder(listsOf(data, identifiers.id))),
      async save({ ask, data, identifiers, payload }) {
        const lists = await ask('PUT workspaces/:workspaceAllId/lists/sort', payload, {
          workspaceAllId: identifiers.id,
        })
        const workspace = data.get('WORKSPACE', identifiers)
        return workspace ? { ...workspace, lists } : null
      },
      merge: (step, workspace) => takeLists(step, workspace?.lists ?? []),
      getErrorMessage: (data, { payload }) => failure(data, 'REORDER_LIST_FAILED', { listId: payload.toSortId }),
    },
    MOVE_LIST_TO_WORKSPACE: {
      optimistic(step, { payload }) {
        const { listId, workspaceId, beforeAnchorId } = payload
        const list = step.get('LIST', { id: listId })
        if (list && step.get('WORKSPACE', { id: workspaceId }) && !isLeftToOthers(list, payload))
          takeLists(step, withArrivedList(listsOf(step, workspaceId), list, workspaceId, beforeAnchorId))
      },
      optimisticServerResponse: () => null,
      getUndoAction(data, { identifiers, payload }) {
        const { listId } = payload
        const list = data.get('LIST', { id: listId })
        if (!list) return null
        const beforeAnchorId = anchorOf(listsOf(data, list.workspaceId), listId)
        const { workspaceId, base } = takingBack(pick(payload, ['workspaceId']), pick(list, ['workspaceId']))
        return { action: 'MOVE_LIST_TO_WORKSPACE', identifiers, payload: { listId, workspaceId, beforeAnchorId, base } }
      },
      async save({ ask, payload: { listId, workspaceId, beforeAnchorId, base } }) {
        const lists = await ask(
          'PUT lists/:listAllId/move/:workspaceAllId',
          { beforeAnchorId, base },
          { listAllId: listId, workspaceAllId: workspaceId },
        )
        // Else the list would jump back until the server tells of it.
        await inMemoryDb.update(step => takeLists(step, lists))
        return null
      },
      getErrorMessage: (data, { payload }) =>
        failure(data, 'STORE.ERROR_MESSAGES.MOVE_LIST_TO_WORKSPACE_FAILED', payload),
    },
    DEPRECATE_LIST: {
      merge: (step, list, action) =>
        isLeftLive(list, action) ? renewList(step, list) : leaving.merge(step, list, action),
      getUndoAction: (_, { identifiers }) => ({ action: 'RESTORE_LIST', identifiers, payload: takingBack({}, {}) }),
      save: ({ ask, identifiers, payload }) => ask('DELETE lists/:listAllId', { ...at(identifiers), ...payload }),
      getErrorMessage: () => ({ translateId: 'DEPRECATE_LIST_FAILED' }),
    },
    RESTORE_LIST: {
      getUndoAction: (_, { identifiers }) => ({ action: 'DEPRECATE_LIST', identifiers, payload: takingBack({}, {}) }),
      save: ({ ask, identifiers, payload }) =>
        withAllItBrings(ask('PUT deprecated-lists/:listAllId/restore', { ...at(identifiers), ...payload })),
      merge: renewList,
      getErrorMessage: () => ({ translateId: 'RESTORE_LIST_FAILED' }),
    },
    DELETE_LIST: {
      ...leaving,
      save: ({ ask, identifiers }) => ask('DELETE deprecated-lists/:listAllId', at(identifiers)),
      getErrorMessage: naming('DELETE_LIST_FAILED'),
    },
    CLONE_LIST: {
      save: ({ ask, identifiers, payload: { workspaceId, ...copy } }) =>
        withAllItBrings(
          ask('POST clone/list/:listAllId/workspace/:workspaceAllId', copy, {
            ...at(identifiers),
            workspaceAllId: workspaceId,
          }),
        ),
      merge: takeList,
      getErrorMessage: naming('CLONE_LIST_DIALOG.ERROR_MESSAGES.CLONE_LIST_FAILED'),
    },
    MIGRATE_LIST_TYPE: {
      ...ofList,
      async save({ ask, identifiers, payload }) {
        const { list, elements } = await ask('PUT lists/:listAllId/resource-type', payload, at(identifiers))
        await merge.onListElementsArrived({ listId: identifiers.id, listElements: elements })
        return list
      },
    },
    TRANSFER_LIST_OWNERSHIP: {
      ...ofList,
      save: ({ ask, identifiers, payload }) =>
        withAllItBrings(ask('PUT lists/:listAllId/owner', payload, at(identifiers))),
      getErrorMessage: naming('STORE.ERROR_MESSAGES.TRANSFER_LIST_OWNERSHIP_FAILED'),
    },
    TRANSFER_LIST_APP_OWNERSHIP: {
      ...ofList,
      save: ({ ask, identifiers, payload }) =>
        ask('PUT lists/:listAllId/apps/:targetAppType/owner', { ...at(identifiers), ...payload }),
    },
    UPLOAD_LIST_IMAGE: {
      ...ofList,
      save: call => call.ask('POST lists/:listAllId/image', formOf(call), at(call.identifiers)),
      getErrorMessage: uploadFailure,
    },
    UPLOAD_LIST_COVER_IMAGE: {
      ...ofList,
      save: call => call.ask('POST lists/:listAllId/cover-image', formOf(call), at(call.identifiers)),
      getErrorMessage: uploadFailure,
    },
    DELETE_LIST_IMAGE: {
      ...without('imageId'),
      save: ({ ask, identifiers }) => ask('DELETE lists/:listAllId/image', at(identifiers)),
    },
    DELETE_LIST_COVER_IMAGE: {
      ...without('coverImageId'),
      save: ({ ask, identifiers }) => ask('DELETE lists/:listAllId/cover-image', at(identifiers)),
    },
  }
})
