import { expect, test } from 'vitest'
import type { List, Workspace } from '#contract/lists'
import { chooseOrder, findFormFolders, type ListOrder, sortOptions } from './forms-of-folders'

const list = (id: number, name: string) => ({ id, name, sortOrder: -id }) as List
const lists = [list(1, 'beta'), list(2, 'Zeta'), list(3, 'alpha'), list(4, 'No form')]
const figures = (formViews: number, entries: number) => ({
  listId: 0,
  users: 1,
  groups: 0,
  formViewId: 'f',
  lastUpdated: undefined,
  formViews,
  entries,
})
const statistics = { 1: figures(1, 5), 2: figures(2, 9), 3: figures(1, 1), 4: figures(0, 99) }
const folder = { uuid: 'a', name: 'Studio', resourceType: 'folder', lists } as unknown as Workspace

test('a folder shows its lists with forms in the chosen order, which turns when it is chosen again', () => {
  let order: ListOrder = { key: 'name', direction: 'asc' }
  const find = (workspaces: Workspace[]) => findFormFolders({ workspaces, statistics, order, appType: 'base' })
  const shown = () => find([folder])[0]?.lists?.map(({ id }) => id)
  expect(shown()).toEqual([2, 3, 1])
  for (const [key, ids] of [
    ['entries', [2, 1, 3]],
    ['entries', [3, 1, 2]],
    ['sortOrder', [3, 2, 1]],
  ] as const) {
    order = chooseOrder(order, sortOptions.find(option => option.key === key) as (typeof sortOptions)[number])
    expect(shown()).toEqual(ids)
  }
  const without = { ...folder, lists: [lists[3] as List], ownerAppType: 'crm' } as unknown as Workspace
  expect(find([without, { ...folder, parentWorkspaceId: 7 }])).toEqual([])
})
