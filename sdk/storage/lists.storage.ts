import type { List, Workspace } from '#contract/lists'
import { inOrder } from '#shared/places/order'
import {
  type Cells,
  collection,
  defineStorage,
  entries,
  entry,
  itemOf,
  memberOf,
  type StorageLayout,
  whole,
} from './layout'

const workspacesWithLists = whole('WORKSPACES_WITH_LISTS', { as: 'value', key: () => 'workspaces-with-lists' })
const workspacesIn = (cells: Pick<Cells, 'read'>) => (workspacesWithLists.get(cells, {}) ?? []) as readonly Workspace[]
const isLive = (record: { deprecated_at?: string | null } | null) => Boolean(record && !record.deprecated_at)

const workspace: StorageLayout = {
  home: 'WORKSPACES_WITH_LISTS',
  cellOf: () => '',
  get: (cells, { id }) => workspacesIn(cells).find(workspace => workspace.id === id),
  set(cells, { id }, value) {
    const workspaces = workspacesIn(cells)
    const others = workspaces.filter(workspace => workspace.id !== id)
    const given = value as Workspace | null
    const lists = given?.lists ?? workspaces.find(workspace => workspace.id === id)?.lists ?? []
    workspacesWithLists.set(cells, {}, given && isLive(given) ? inOrder([{ ...given, lists }, ...others]) : others)
  },
}

/** Lists lie in their workspaces, in the order of `sortOrder`; one that moved to another workspace moves there. */
const list: StorageLayout = {
  home: 'WORKSPACES_WITH_LISTS',
  cellOf: () => '',
  get: (cells, { id }) =>
    workspacesIn(cells)
      .flatMap(workspace => workspace.lists ?? [])
      .find(list => list.id === id),
  set(cells, { id }, value) {
    const given = value as List | null
    const workspaces = workspacesIn(cells).map(workspace => {
      const others = (workspace.lists ?? []).filter(list => list.id !== id)
      if (given && isLive(given) && given.workspaceId === workspace.id)
        return { ...workspace, lists: inOrder([given, ...others]) }
      return others.length === workspace.lists?.length ? workspace : { ...workspace, lists: others }
    })
    workspacesWithLists.set(cells, {}, workspaces)
  },
}

export default defineStorage({
  WORKSPACES_WITH_LISTS: workspacesWithLists,
  WORKSPACE: workspace,
  LIST: list,
  LIST_ENTRIES: entries,
  LIST_ENTRY: entry,
  LIST_ELEMENTS: collection(
    'LIST_ELEMENTS',
    'uuid',
    { as: 'records', store: 'listElements', keyFields: ['listId', 'uuid'] },
    'listId',
  ),
  LIST_ELEMENT: memberOf('LIST_ELEMENTS', 'uuid', 'listId'),
  CATEGORY_SORT_ORDERS_PER_LIST: whole(
    'CATEGORY_SORT_ORDERS_PER_LIST',
    { as: 'value', key: listId => `list:${listId}:category-sort-orders` },
    'listId',
  ),
  CATEGORY_SORT_ORDER: itemOf('CATEGORY_SORT_ORDERS_PER_LIST', ['elementId'], 'listId'),
  LIST_SYNCHRONIZATIONS: collection('LIST_SYNCHRONIZATIONS', 'listId', {
    as: 'records',
    store: 'listSynchronizations',
    keyFields: ['listId'],
  }),
  LIST_SYNCHRONIZATION: memberOf('LIST_SYNCHRONIZATIONS', 'listId'),
  WORKSPACE_SYNCHRONIZATIONS: collection('WORKSPACE_SYNCHRONIZATIONS', 'workspaceId', {
    as: 'records',
    store: 'workspaceSynchronizations',
    keyFields: ['workspaceId'],
  }),
  WORKSPACE_SYNCHRONIZATION: memberOf('WORKSPACE_SYNCHRONIZATIONS', 'workspaceId'),
})
