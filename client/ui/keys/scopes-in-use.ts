/** Which of the scopes belong to something that this build has. Only the folders of the views are looked at. */
import type { ShortcutScopeName } from './shortcuts'

const views = Object.keys(import.meta.glob('/client/viewModi/*/*.view.ts')).map(path => path.split('/').at(-2) ?? '')

/** By the folder of the view that obeys them. */
const folders: Partial<Record<ShortcutScopeName, readonly string[]>> = {
  tableViewScope: ['table'],
  kanbanViewScope: ['kanban'],
  groupedEntriesScope: ['list'],
  ganttViewScope: ['gantt', 'timeline'],
  hierarchyViewScope: ['hierarchy'],
  mindmapViewScope: ['mindmap', 'mind-map'],
}

export const isScopeInUse = (name: ShortcutScopeName): boolean =>
  folders[name]?.some(folder => views.includes(folder)) ?? true
