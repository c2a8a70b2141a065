/** What a view is called that nobody has named, in the language of whoever it is made for. */
import type { User } from '#contract/users'
import { isUserViewType, type listViewModi, userViewTypeToNameTranslateId, viewTypes } from '#shared/views/view-types'
import { type TextKey, translatorFor } from '../texts'

const names: Record<keyof typeof listViewModi, TextKey> = {
  TABLE: 'VIEW_MODI.TABLE',
  CALENDAR: 'VIEW_MODI.CALENDAR',
  KANBAN: 'VIEW_MODI.KANBAN',
  LIST: 'VIEW_MODI.LIST',
  MINDMAP: 'VIEW_MODI.MINDMAP',
  MINDMAP_V2: 'VIEW_MODI.MINDMAP',
  HIERARCHY: 'VIEW_MODI.HIERARCHY',
  GANTT: 'VIEW_MODI.GANTT',
  WIKI: 'VIEW_MODI.WIKI',
  OUTLINE: 'VIEW_MODI.OUTLINE',
  FORM: 'VIEW_MODI.FORM',
  FILES: 'USER_VIEW_NAMES.USER_FILES',
  WIDGETS: 'VIEW_MODI.WIDGETS',
}
const namesByType = new Map<number, TextKey>(
  Object.entries(names).map(([key, name]) => [viewTypes[key as keyof typeof names], name]),
)

export const nameView = (type: number, user: User | undefined): string =>
  translatorFor(user)(
    isUserViewType(type) ? userViewTypeToNameTranslateId[type] : (namesByType.get(type) ?? names.TABLE),
  )
