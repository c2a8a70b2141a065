/**
 * Views of lists, of workspaces and of the person. New ones wait for the server: they are opened by the short id that
 * it gives.
 */
import { isUndefined, omit, omitBy, pick } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import type { ListView, SavedView } from '#contract/views'
import { mergeValues } from '#shared/utils/merge'
import { changeView, undoOfView } from '#shared/views/change-view'
import { bySortOrder, moveView, type ViewMove } from '#shared/views/order'
import { type AnyAction, type Data, type DataStep, defineHandlers } from '../interfaces'
import { readLive, takeAll, takeSome } from '../storage/take-views'
import { withWordsSeen } from './names'
import { inRow } from './rows'

const kinds = {
  LIST: { one: 'VIEW', all: 'VIEWS' },
  WORKSPACE: { one: 'WORKSPACE_VIEW', all: 'WORKSPACE_VIEWS' },
  USER: { one: 'USER_VIEW', all: 'USER_VIEWS' },
} as const

interface ViewAction<Payload = object> {
  identifiers: object
  payload: Payload
  timestamp: string
}

/** All of these end in the settings. */
const mergedFields = [
  'settings',
  'changedSettings',
  'changedWidgets',
  'usualWidgets',
  'seenWidgets',
  'nodePositions',
  'branchColors',
  'formChange',
  'base',
] as never[]

const failed = (what: string, name?: string) => ({
  translateId: `STORE.ERROR_MESSAGES.${what}_FAILED`,
  translateValues: { name: name ?? '' },
})
const creating = { getErrorMessage: () => failed('CREATE_LIST_VIEW') }
const asAsked = ({ toSortUuid, beforeAnchorUuid, base }: ViewMove) => ({
  base,
  toSortAllId: toSortUuid,
  beforeAnchorAllId: beforeAnchorUuid,
})

/** All but the requests is the same for the three kinds. */
function handle(kind: keyof typeof kinds) {
  const { one, all } = kinds[kind]
  const find = (data: Data, identifiers: object): SavedView | undefined => data.get(one, identifiers as never)
  const isHeld = (data: Data, { identifiers }: Pick<ViewAction, 'identifiers'>) => Boolean(find(data, identifiers))
  function change(step: DataStep, identifiers: object, values: object, updated_at: string): void {
    const view = find(step, identifiers)
    if (view) step.set(one, identifiers as never, { ...view, ...values, updated_at } as never)
  }
  /** In a list the public views have an order of their own, and so have the private ones. */
  function findGroup(data: Data, { identifiers, payload }: ViewAction<ViewMove>): SavedView[] {
    const views: SavedView[] = readLive(data, all, identifiers as never) ?? []
    const moved = views.find(({ uuid }) => uuid === payload.toSortUuid)
    return moved ? views.filter(({ isPublic }) => kind !== 'LIST' || isPublic === moved.isPublic) : []
  }

  return {
    update: {
      narrow: <Payload extends Based>(data: Data, { identifiers, payload }: ViewAction<Payload>): Payload =>
        withWordsSeen(find(data, identifiers), payload),
      isOptimisticUpdatePossible: isHeld,
      optimistic(step: DataStep, { identifiers, payload, timestamp }: ViewAction) {
        const view = find(step, identifiers)
        const settings = changeView(view?.settings ?? {}, payload)
        const named = mergeValues(view ?? {}, omitBy(omit(payload, mergedFields), isUndefined), baseOf(payload))
        change(step, identifiers, { ...named, settings }, timestamp)
      },
      getUndoAction(data: Data, { identifiers, payload }: ViewAction): AnyAction | null {
        const view = find(data, identifiers)
        const named = omitBy(omit(payload, mergedFields), isUndefined)
        const before = {
          ...pick(view ?? {}, Object.keys(named) as never[]),
          ...undoOfView(view?.settings ?? {}, payload, named),
        }
        return view ? ({ action: `UPDATE_${kind}_VIEW`, identifiers, payload: before } as AnyAction) : null
      },
      isReplacedByLater: true,
      getErrorMessage: (data: Data, { identifiers, payload }: ViewAction<{ name?: string }>) =>
        failed('UPDATE_LIST_VIEW', payload.name ?? find(data, identifiers)?.name),
    },
    deprecate: {
      isOptimisticUpdatePossible: isHeld,
      optimistic: (step: DataStep, { identifiers, timestamp }: ViewAction) =>
        change(step, identifiers, { deprecated_at: timestamp }, timestamp),
      getErrorMessage: (data: Data, { identifiers }: ViewAction) =>
        failed('DEPRECATE_LIST_VIEW', find(data, identifiers)?.name),
    },
    reorder: {
      isOptimisticUpdatePossible: (data: Data, action: ViewAction<ViewMove>) => findGroup(data, action).length > 0,
      optimistic(step: DataStep, action: ViewAction<ViewMove>) {
        const { identifiers, payload, timestamp } = action
        for (const { uuid, sortOrder } of moveView(findGroup(step, action), payload))
          change(step, { ...identifiers, uuid }, { sortOrder }, timestamp)
      },
      optimisticServerResponse: (data: Data, { identifiers }: ViewAction) =>
        (readLive(data, all, identifiers as never) ?? []) as never[],
      merge: (step: DataStep, views: readonly SavedView[], { identifiers }: ViewAction) =>
        takeAll(step, all, identifiers as never, views as ListView[]),
      ...inRow(`REORDER_${kind}_VIEW`, (data, action) => bySortOrder(findGroup(data, action))),
      getErrorMessage: () => failed('REORDER_VIEW'),
    },
  }
}
const ofList = handle('LIST')
const ofWorkspace = handle('WORKSPACE')
const ofUser = handle('USER')

const inList = ({ listId, uuid }: { listId: number; uuid: string }) => ({ listAllId: listId, viewAllId: uuid })
const inWorkspace = ({ workspaceId, uuid }: { workspaceId: number; uuid: string }) => ({
  workspaceAllId: workspaceId,
  viewAllId: uuid,
})

export default defineHandlers(() => ({
  CREATE_LIST_VIEW: {
    ...creating,
    save: ({ ask, identifiers: { listId, uuid }, payload }) =>
      ask('POST lists/:listAllId/views', { ...payload, uuid }, { listAllId: listId }),
  },
  COPY_LIST_VIEW: {
    ...creating,
    save: ({ ask, identifiers, payload }) =>
      ask('POST lists/:listAllId/views/:viewAllId/copy', payload, inList(identifiers)),
    merge: (step, copy, { identifiers: { listId } }) => takeSome(step, 'VIEWS', { listId }, [copy]),
  },
  UPDATE_LIST_VIEW: {
    ...ofList.update,
    save: ({ ask, identifiers, payload }) => ask('PUT lists/:listAllId/views/:viewAllId', payload, inList(identifiers)),
  },
  DEPRECATE_LIST_VIEW: {
    ...ofList.deprecate,
    save: ({ ask, identifiers }) => ask('DELETE lists/:listAllId/views/:viewAllId', inList(identifiers)),
  },
  REORDER_LIST_VIEW: {
    ...ofList.reorder,
    save: ({ ask, identifiers, payload }) =>
      ask('PUT lists/:listAllId/views/sort', asAsked(payload), { listAllId: identifiers.listId }),
  },
  MIGRATE_MINDMAP_VIEW: {
    save: ({ ask, identifiers }) => ask('PUT lists/:listAllId/views/:viewAllId/migrate-mindmap', inList(identifiers)),
    merge(step, { mindmapView, subentriesElement }, { identifiers }) {
      step.set('VIEW', identifiers, mindmapView)
      step.set('LIST_ELEMENT', pick(subentriesElement, ['listId', 'uuid']), subentriesElement)
    },
    getErrorMessage: () => failed('MIGRATE_MINDMAP_VIEW'),
  },

  CREATE_WORKSPACE_VIEW: {
    ...creating,
    save: ({ ask, identifiers: { workspaceId, uuid }, payload }) =>
      ask('POST workspaces/:workspaceAllId/views', { ...payload, uuid }, { workspaceAllId: workspaceId }),
  },
  UPDATE_WORKSPACE_VIEW: {
    ...ofWorkspace.update,
    save: ({ ask, identifiers, payload }) =>
      ask('PUT workspaces/:workspaceAllId/views/:viewAllId', payload, inWorkspace(identifiers)),
  },
  DEPRECATE_WORKSPACE_VIEW: {
    ...ofWorkspace.deprecate,
    save: ({ ask, identifiers }) => ask('DELETE workspaces/:workspaceAllId/views/:viewAllId', inWorkspace(identifiers)),
  },
  REORDER_WORKSPACE_VIEW: {
    ...ofWorkspace.reorder,
    save: ({ ask, identifiers, payload }) =>
      ask('PUT workspaces/:workspaceAllId/views/sort', asAsked(payload), { workspaceAllId: identifiers.workspaceId }),
  },

  CREATE_USER_VIEW: {
    ...creating,
    save: ({ ask, identifiers: { uuid }, payload }) => ask('POST users/me/views', { ...payload, uuid }),
  },
  UPDATE_USER_VIEW: {
    ...ofUser.update,
    save: ({ ask, identifiers, payload }) =>
      ask('PUT users/me/views/:viewAllId', payload, { viewAllId: identifiers.uuid }),
  },
  DEPRECATE_USER_VIEW: {
    ...ofUser.deprecate,
    save: ({ ask, identifiers }) => ask('DELETE users/me/views/:viewAllId', { viewAllId: identifiers.uuid }),
  },
  REORDER_USER_VIEW: {
    ...ofUser.reorder,
    save: ({ ask, payload }) => ask('PUT users/me/views/sort', asAsked(payload)),
  },
}))
