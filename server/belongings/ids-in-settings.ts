/**
 * Where stored settings name something by its number or short id. Uuids need no place here: they are found wherever they
 * stand. Nothing is guessed from a name: a setting that isn't listed holds no such id.
 */
import { isPlainObject, mapValues } from 'es-toolkit'
import { constantOf, isNode, nodeTypes } from '#shared/expressions/nodes'
import { isFilterTree } from '#shared/filters/check-tree'
import { type FilterTree, mapFilterTerms } from '#shared/filters/filter-tree'
import { type ListViewType, type UserViewType, viewTypes } from '#shared/views/view-types'
import type { TranslatedKind, Translation } from './translation'

/** A kind stands for one id, or for lists of ids. */
type SettingTranslation = TranslatedKind | SettingTranslations | ((value: unknown, translation: Translation) => unknown)
interface SettingTranslations {
  readonly [name: string]: SettingTranslation
}

/** With the ids of the copies. What was not copied along is meant to lead where it does. */
export function translateIds<T>(value: T, place: SettingTranslation, translation: Translation): T {
  if (Array.isArray(value)) return value.map(inner => translateIds(inner, place, translation)) as T
  if (typeof place === 'function') return place(value, translation) as T
  if (typeof place === 'string')
    return (
      typeof value === 'number' || typeof value === 'string' ? (translation.find(place, value) ?? value) : value
    ) as T
  if (!isPlainObject(value)) return value
  return mapValues(value, (inner, name) => {
    const inside = Object.hasOwn(place, name) ? place[name as string] : undefined
    return inside ? translateIds(inner, inside, translation) : inner
  }) as T
}

export const inFilterTree = (tree: unknown, translation: Translation): unknown =>
  isFilterTree(tree)
    ? mapFilterTerms(tree as FilterTree, term =>
        translateIds(term, { elementId: 'field', filterCategories: 'category' }, translation),
      )
    : tree

/** Of the formula of a field. */
export function inExpression(node: unknown, translation: Translation): unknown {
  if (Array.isArray(node)) return node.map(inner => inExpression(inner, translation))
  if (!isNode(node)) return node
  const operands = nodeTypes[node.type]?.operands ?? {}
  return mapValues(node, (value, name) => {
    const operand = operands[name]
    const constant = constantOf(value)
    if (constant === undefined || !operand) return inExpression(value, translation)
    const isOfCategories = 'kind' in operand && operand.kind === 'categories'
    return {
      ...(value as object),
      value: translateIds(constant, isOfCategories ? 'category' : inFilterTree, translation),
    }
  })
}

const orderBy = { elementId: 'field', elementShortId: 'field' } as const
const sourceFilter = { listIds: 'list', workspaceIds: 'workspace' } as const
const widgets = {
  settings: {
    sourceFilter,
    filterTree: inFilterTree,
    virtualFilterTree: inFilterTree,
    filter: inFilterTree,
    actions: { listId: 'list' },
  },
} as const
const ofEveryList = { orderBy, filter: inFilterTree, filterId: 'filter' } as const

const form = {
  pages: { controls: { elementId: 'field' }, conditionalLogic: { filter: inFilterTree } },
  elementIdsForDuplicateCheck: 'field',
} as const
const timeline = {
  dateElementShortId: 'field',
  secondaryDateElementShortId: 'field',
  subentriesElementShortId: 'field',
  assignmentsElementShortId: 'field',
  workloadElementShortId: 'field',
} as const

/** A kind of view that has no line here does not compile. */
const ofListViews: Readonly<Record<ListViewType | typeof viewTypes.GRAPH, SettingTranslations>> = {
  [viewTypes.LIST]: ofEveryList,
  [viewTypes.TABLE]: { ...ofEveryList, subentriesElementShortId: 'field' },
  [viewTypes.KANBAN]: { ...ofEveryList, sortByX: 'field', sortByY: 'field', aggregateBy: 'field' },
  [viewTypes.CALENDAR]: { ...ofEveryList, start: 'field' },
  [viewTypes.GANTT]: { ...ofEveryList, ...timeline },
  [viewTypes.WIKI]: { ...ofEveryList, groupByElementShortId: 'field', textElementShortId: 'field' },
  [viewTypes.MINDMAP]: { ...ofEveryList, selectedHierarchyListElementId: 'field' },
  [viewTypes.MINDMAP_V2]: ofEveryList,
  [viewTypes.HIERARCHY]: ofEveryList,
  [viewTypes.OUTLINE]: ofEveryList,
  [viewTypes.FILES]: ofEveryList,
  [viewTypes.FORM]: { ...ofEveryList, ...form },
  [viewTypes.WIDGETS]: { ...ofEveryList, widgets },
  [viewTypes.GRAPH]: { ...ofEveryList, x: 'field', y: 'field' },
}

const ofManyLists = { sourceFilter, widgets, sources: { listId: 'list', dateElementId: 'field' } } as const

export const inListView = (type: number): SettingTranslations => ofListViews[type as ListViewType] ?? ofEveryList
/** Fields of many lists have names in common there instead of ids. */
export const inWorkspaceView = (_: UserViewType): SettingTranslations => ofManyLists
