/** How a saved view looks in menus, tabs and the navigation, by its type. */
import { userAddons } from '#shared/formats/addons'
import { type ViewType, viewTypes } from '#shared/views/view-types'

const icons: { readonly [Name in keyof typeof viewTypes]: string } = {
  TABLE: 'ti ti-mode-table',
  BADGE: 'ti ti-mode-table',
  GANTT: 'ti ti-mode-gantt',
  LIST: 'ti ti-mode-list',
  GRAPH: 'ti ti-mode-graph',
  CALENDAR: 'ti ti-mode-calendar-number',
  USER_CALENDAR: 'ti ti-mode-calendar-number',
  KANBAN: 'ti ti-mode-kanban',
  USER_KANBAN: 'ti ti-mode-kanban',
  MINDMAP: 'ti ti-mode-mindmap',
  MINDMAP_V2: 'ti ti-mode-mindmap',
  WIKI: 'ti ti-documentation',
  HIERARCHY: 'ti ti-subitems',
  OUTLINE: 'ti ti-subitems',
  FORM: 'ti ti-checklist',
  WIDGETS: 'ti ti-dashboard',
  USER_TAGS: userAddons.USER_TAGS.iconClassNames,
  USER_ASSIGNMENTS: userAddons.USER_ASSIGNMENTS.iconClassNames,
  USER_TODAY: 'ti ti-today',
  USER_AGENDA: 'ti ti-week',
  USER_DONE: 'ti ti-check',
  USER_ALL: 'ti ti-task-list',
  USER_RESOURCE_PLANNING: 'ti ti-resource5-o',
  USER_GROUPED_BAR_CHART: 'ti ti-mode-graph-columns',
  USER_GROUPED_PIE_CHART: 'ti ti-visualization',
  FILES: 'ti ti-attachment',
  USER_FILES: 'ti ti-attachment',
  USER_WIDGETS: 'ti ti-mode_widgets',
}

const colors: { readonly [Name in keyof typeof viewTypes]?: string } = {
  USER_CALENDAR: 'red',
  USER_TAGS: 'orange',
  USER_AGENDA: 'orange',
  USER_ASSIGNMENTS: 'purple',
  USER_TODAY: 'green',
  USER_DONE: '#737273',
  USER_ALL: '#9b5c1c',
}

const byType = (
  values: { readonly [Name in keyof typeof viewTypes]?: string },
): ReadonlyMap<number, string | undefined> =>
  new Map(Object.entries(viewTypes).map(([name, type]) => [type, values[name as keyof typeof viewTypes]]))
const iconsByType = byType(icons)
const colorsByType = byType(colors)

/** A type that this version does not know looks like a table. */
export const getIconClassNamesForViewType = (viewType: ViewType): string => iconsByType.get(viewType) ?? icons.TABLE
export const getIconColorForViewType = (viewType: ViewType): string => colorsByType.get(viewType) ?? '#007aff'
