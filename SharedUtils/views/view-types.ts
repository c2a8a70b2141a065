/**
 * The kinds of saved views. Stored views carry these numbers as their `type`, and people's settings are kept under
 * them: a number never changes its meaning.
 */
import { pick } from 'es-toolkit'

export const viewTypes = {
  TABLE: 0,
  GRAPH: 1,
  CALENDAR: 2,
  KANBAN: 3,
  BADGE: 4,
  LIST: 5,
  /** The former mind map, kept in a hierarchy field. */
  MINDMAP: 6,
  USER_CALENDAR: 7,
  USER_TAGS: 8,
  USER_ASSIGNMENTS: 9,
  HIERARCHY: 10,
  /** The tree of a subentries field. */
  MINDMAP_V2: 11,
  GANTT: 12,
  WIKI: 13,
  USER_AGENDA: 14,
  USER_TODAY: 15,
  USER_ALL: 16,
  USER_DONE: 17,
  OUTLINE: 18,
  USER_KANBAN: 19,
  USER_RESOURCE_PLANNING: 20,
  USER_GROUPED_BAR_CHART: 21,
  USER_GROUPED_PIE_CHART: 22,
  FORM: 23,
  USER_FILES: 24,
  FILES: 25,
  USER_WIDGETS: 26,
  WIDGETS: 27,
} as const
export type ViewType = (typeof viewTypes)[keyof typeof viewTypes]

/** What a list can be shown as. */
export const listViewModi = pick(viewTypes, [
  'TABLE',
  'CALENDAR',
  'KANBAN',
  'LIST',
  'MINDMAP',
  'HIERARCHY',
  'MINDMAP_V2',
  'GANTT',
  'WIKI',
  'OUTLINE',
  'FORM',
  'FILES',
  'WIDGETS',
])
export type ListViewType = (typeof listViewModi)[keyof typeof listViewModi]

/** What gathers entries of many lists: the views of a person, and those of a workspace that holds views. */
export const userViewModi = pick(viewTypes, [
  'USER_CALENDAR',
  'USER_TAGS',
  'USER_ASSIGNMENTS',
  'USER_TODAY',
  'USER_AGENDA',
  'USER_DONE',
  'USER_ALL',
  'USER_KANBAN',
  'USER_RESOURCE_PLANNING',
  'USER_GROUPED_BAR_CHART',
  'USER_GROUPED_PIE_CHART',
  'USER_FILES',
  'USER_WIDGETS',
])
type UserViewName = keyof typeof userViewModi
export type UserViewType = (typeof userViewModi)[UserViewName]

/** It names the types too, for the documentation. */
const isAmong = <Type extends ViewType>(types: Readonly<Record<string, Type>>) => {
  const values = Object.values(types)
  const numbers = new Set<unknown>(values)
  return Object.assign((type: unknown): type is Type => numbers.has(type), { values })
}
export const isListViewType = isAmong(listViewModi)
export const isUserViewType = isAmong(userViewModi)

/** The name of a new personal view. */
export const userViewTypeToNameTranslateId = Object.fromEntries(
  Object.entries(userViewModi).map(([name, type]) => [type, `USER_VIEW_NAMES.${name}`]),
) as {
  readonly [Name in UserViewName as (typeof userViewModi)[Name]]: `USER_VIEW_NAMES.${Name}`
}
