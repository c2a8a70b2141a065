import type { FormsStatistics } from '#contract/global-entries'
import type { List, Workspace } from '#contract/lists'
import { isAppResourceOwner } from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { isWorkspaceFolder } from '#shared/lists/resource-types'

export const sortOptions = [
  { translateId: 'NEW_LIST_TEMPLATE.ELEMENTS.TITLE', key: 'name', icon: 'align-left', direction: 'asc' },
  { translateId: 'ELEMENTCATEGORIES.CREATED_AT', key: 'created_at', icon: 'calendar-plus', direction: 'desc' },
  { translateId: 'ELEMENTCATEGORIES.UPDATED_AT', key: 'lastUpdated', icon: 'clock-edit', direction: 'desc' },
  { translateId: 'LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL', key: 'entries', icon: 'sum', direction: 'desc' },
  { translateId: 'MANUAL', key: 'sortOrder', icon: 'arrows-sort', direction: 'asc' },
] as const
export type SortOption = (typeof sortOptions)[number]
export interface ListOrder {
  key: SortOption['key']
  direction: 'asc' | 'desc'
}
export type StatisticsByListId = Readonly<Record<number, FormsStatistics>>

/** Choosing the same one again turns it around. */
export const chooseOrder = (present: ListOrder, { key, direction }: SortOption): ListOrder =>
  key === present.key ? { key, direction: present.direction === 'asc' ? 'desc' : 'asc' } : { key, direction }

export function sortLists(
  lists: readonly List[],
  statistics: StatisticsByListId,
  { key, direction }: ListOrder,
): List[] {
  const sortValueOf = (list: List): string | number =>
    (key === 'lastUpdated' || key === 'entries' ? statistics[list.id]?.[key] : list[key]) ?? ''
  const turn = direction === 'asc' ? 1 : -1
  return lists.toSorted((a, b) => {
    const first = sortValueOf(a)
    const second = sortValueOf(b)
    if (first === second) return 0
    return first < second ? -turn : turn
  })
}

interface FormFolders {
  workspaces: readonly Workspace[]
  statistics: StatisticsByListId
  order: ListOrder
  appType: AppType
}

/** The folders at the top with those of their lists that have a form. The app's own folders also show without any. */
export function findFormFolders({ workspaces, statistics, order, appType }: FormFolders): Workspace[] {
  return workspaces
    .filter(workspace => isWorkspaceFolder(workspace) && !workspace.parentWorkspaceId)
    .map(workspace => {
      const lists = (workspace.lists ?? []).filter(({ id }) => (statistics[id]?.formViews ?? 0) > 0)
      return { ...workspace, lists: sortLists(lists, statistics, order) }
    })
    .filter(workspace => workspace.lists.length > 0 || isAppResourceOwner({ appType, resource: workspace }))
}
