/** Whether a saved view is built on a field of its list: by the role that its settings give the field, or as a column. */
import type { ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { type ViewType, viewTypes } from '#shared/views/view-types'

type Field = Pick<ListElement, 'id' | 'uuid' | 'shortId' | 'elementcategory'>
type Settings = ListView['settings']
type Test = (settings: Settings, field: Field) => boolean

/** The settings of these names hold the short id of a field. */
const isNamedIn =
  (...names: readonly string[]): Test =>
  (settings, { shortId }) =>
    shortId !== undefined && names.some(name => settings[name] === shortId)
const isHiddenIn = (settings: Settings, { uuid }: Field) =>
  (settings[uuid] as { isHidden?: unknown } | null | undefined)?.isHidden
const isTree: Test = (_, { elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id
const isInTimeline = isNamedIn(
  'workloadElementShortId',
  'dateElementShortId',
  'secondaryDateElementShortId',
  'assignmentsElementShortId',
)

interface FormPage {
  controls?: readonly { elementId?: unknown }[]
}

const tests: { readonly [Type in ViewType]?: Test } = {
  [viewTypes.KANBAN]: isNamedIn('sortByX', 'sortByY', 'aggregateBy'),
  [viewTypes.TABLE]: (settings, field) => isHiddenIn(settings, field) !== true,
  [viewTypes.CALENDAR]: isNamedIn('start'),
  [viewTypes.MINDMAP]: isTree,
  [viewTypes.MINDMAP_V2]: isTree,
  [viewTypes.HIERARCHY]: isNamedIn('subentriesElementShortId'),
  [viewTypes.GANTT]: (settings, field) => isInTimeline(settings, field) || isHiddenIn(settings, field) === false,
  [viewTypes.WIKI]: isNamedIn('textElementShortId', 'groupByElementShortId'),
  [viewTypes.OUTLINE]: isTree,
  [viewTypes.FORM]: ({ pages }, { id }) =>
    Array.isArray(pages) &&
    (pages as FormPage[]).some(({ controls }) => controls?.some(({ elementId }) => elementId === id)),
}

export const dependsOnField = ({ type, settings }: Pick<ListView, 'type' | 'settings'>, field: Field): boolean =>
  tests[type as ViewType]?.(settings ?? {}, field) ?? false
