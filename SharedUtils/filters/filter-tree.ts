/**
 * The form in which views, saved filters, widgets, automations and restrictions say which entries they mean.
 * `{ AND: { TERMS: [a], OR: { TERMS: [b, c] } } }` means a and (b or c). Nobody changes a tree in place: combined trees
 * share their parts.
 */
import {
  type allElementsFilterId,
  dateTimeFilterModi,
  type FilterOperator,
  type FilterTermModus,
} from '../constants/data-model/filters'
import type { DateInput } from '../dates/zones'

/** What a term compares with stands under the filter keys of its field's type. */
export interface FilterTerm {
  /** Absent for a term on a field. */
  type?: 'userTags' | 'constant'
  elementId?: number | typeof allElementsFilterId
  /** Instead of the id, while a tree speaks of several lists at once. No entry meets it before it names a field. */
  elementKey?: string
  /** Without one a term asks for equal values. */
  modus?: FilterTermModus | null
  negated?: boolean
  text?: string
  /**
   * Only what is typed into a search field asks so. Whoever stored a filter without it, or restricted somebody by one,
   * meant the letters as they stand.
   */
  ignoresAccents?: boolean
  link?: string
  numberFrom?: number | string | null
  numberTo?: number | string | null
  /** One of `dateTimeFilterModi`. */
  dateType?: number
  dateFrom?: DateInput | null
  dateTo?: DateInput | null
  checked?: 'selected' | 'notSelected'
  filterCategories?: readonly number[]
  filterPersons?: readonly number[]
  filterReferences?: readonly string[]
  level?: number | string
  lower?: number | null
  upper?: number | null
  connected?: boolean | null
  ancestorUuid?: string | null
  includeAncestor?: boolean | null
  path?: string | null
  /** Of a term on the reader's own tags. */
  tagIds?: readonly number[]
  /** Of a constant term. */
  value?: unknown
}

/** The terms and the nested nodes are joined by the operator under which the node stands. */
export interface FilterNode {
  readonly TERMS?: readonly FilterTerm[]
  readonly AND?: FilterNode
  readonly OR?: FilterNode
}
/** Holds one node, under its operator. */
export type FilterTree = Pick<FilterNode, FilterOperator>

/** From the top node down. */
export function getAllFilterTerms(tree: FilterNode | null | undefined): FilterTerm[] {
  return tree ? [...(tree.TERMS ?? []), ...getAllFilterTerms(tree.AND), ...getAllFilterTerms(tree.OR)] : []
}

/** The same tree with other terms. */
export const mapFilterTerms = (
  { TERMS, AND, OR }: FilterNode,
  change: (term: FilterTerm) => FilterTerm,
): FilterNode => ({
  ...(TERMS && { TERMS: TERMS.map(change) }),
  ...(AND && { AND: mapFilterTerms(AND, change) }),
  ...(OR && { OR: mapFilterTerms(OR, change) }),
})

/** Only then the reader's tags are needed. */
export const asksForTags = (tree: FilterTree | null | undefined): boolean =>
  getAllFilterTerms(tree).some(({ type }) => type === 'userTags')

const fixedDates: readonly number[] = [
  dateTimeFilterModi.EVERYTIME,
  dateTimeFilterModi.CUSTOM,
  dateTimeFilterModi.EMPTY,
  dateTimeFilterModi.FILLED,
]
/** Whether other entries pass tomorrow, though nobody changes any. */
export const dependsOnToday = (tree: FilterTree | null | undefined): boolean =>
  getAllFilterTerms(tree).some(({ dateType }) => dateType !== undefined && !fixedDates.includes(Number(dateType)))

/** Every entry passes an empty filter. */
export const isFilterEmpty = (tree: FilterTree | null | undefined): boolean => getAllFilterTerms(tree).length === 0

const isMultiLevelNode = ({ AND, OR }: FilterNode) => Boolean(AND ?? OR)
export const isMultiLevelFilter = ({ AND, OR }: FilterTree): boolean => isMultiLevelNode(AND ?? OR ?? {})

const hangBelowInnermostAnd = (node: FilterNode, added: FilterNode): FilterNode => ({
  ...node,
  AND: node.AND ? hangBelowInnermostAnd(node.AND, added) : added,
})

/** The tree that an entry meets when it meets both. */
export function combineFilterTrees(
  filterA: FilterTree | null | undefined,
  filterB: FilterTree | null | undefined,
): FilterTree | null {
  if (!filterA || isFilterEmpty(filterA)) return filterB && !isFilterEmpty(filterB) ? filterB : null
  if (!filterB || isFilterEmpty(filterB)) return filterA
  const { AND: a } = filterA
  const { AND: b } = filterB
  if (a && b && !isMultiLevelNode(a) && !isMultiLevelNode(b))
    return { AND: { TERMS: [...(a.TERMS ?? []), ...(b.TERMS ?? [])] } }
  if (Boolean(a) === Boolean(b)) return { AND: hangBelowInnermostAnd(a ?? filterA, b ?? filterB) }
  return { AND: { ...filterA, ...filterB } }
}
