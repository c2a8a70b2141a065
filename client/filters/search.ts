/** The search field of a list: one term on all fields, joined by AND to whatever else the filter asks. */
import { joinSentences, text } from '#client/core'
import { filterOperators } from '#shared/constants/data-model/filters'
import { type FilterNode, type FilterTree, getAllFilterTerms, isFilterEmpty } from '#shared/filters/filter-tree'
import { ListFilter, ListFilterTermTreeNode } from './list-filter'
import { anyElement, type FilterElement, type ListFilterTerm } from './list-filter-term'

/** What the search field shows. */
export const getSearchText = (filter: ListFilter | null): string => findSearchTerm(filter)?.text ?? ''

/** What is searched for where nothing else hides entries. */
export function getLoneSearch(tree: FilterTree | null): string | undefined {
  const terms = getAllFilterTerms(tree)
  const search = terms.find(({ elementId, negated }) => elementId === anyElement.id && !negated)
  return terms.length === 1 ? search?.text : undefined
}

const looksLikeDay = (text: string) =>
  /^(?:\d{4}[./-])?(?:0?[1-9]|[12]\d|3[01])[./-](?:0?[1-9]|[12]\d|3[01])(?:[./-]\d{0,4})?$/.test(text.trim())

/** For whoever found nothing. The day that they look for may well stand in a column before them. */
export const describeEmptySearch = (search: string): string =>
  joinSentences([
    text('UI.NOTHING_FOUND.SEARCH', { query: search }),
    looksLikeDay(search) && text('UI.NOTHING_FOUND.DAY', { filter: text('FILTERS.FILTER') }),
  ])

/** Only a term that every entry has to meet is a search. */
function findSearchTerm(filter: ListFilter | null): ListFilterTerm | undefined {
  const root = filter?.termTree
  const isJoined = root?.operator === filterOperators.AND || (root?.terms.length === 1 && !root.child)
  return isJoined ? root?.terms.find(({ element, negated }) => element.id === anyElement.id && !negated) : undefined
}

/**
 * What a new entry is to meet. The words of a search belong in no field of it: people found them in their notes weeks
 * later.
 */
export function withoutSearch(tree: FilterTree): FilterTree | null {
  const clean = ({ TERMS, AND, OR }: FilterNode): FilterNode => ({
    ...(TERMS && { TERMS: TERMS.filter(({ elementId }) => elementId !== anyElement.id) }),
    ...(AND && { AND: clean(AND) }),
    ...(OR && { OR: clean(OR) }),
  })
  const others = clean(tree)
  return isFilterEmpty(others) ? null : others
}

/** A saved filter stays as it was saved: its terms go on in one that nobody saved. */
function toUnsaved(filter: ListFilter, elements: readonly FilterElement[]): ListFilter {
  if (filter.isStatic) return filter
  const unsaved = ListFilter.deserializeFromJSON({ ...filter.serializeToJSON(), id: undefined }, elements)
  return Object.assign(unsaved, { lacksFields: filter.lacksFields })
}

/** From then on, every entry has to meet a term that is added. */
function joinByAnd(filter: ListFilter): void {
  const { termTree } = filter
  if (termTree.operator !== filterOperators.AND)
    filter.termTree = new ListFilterTermTreeNode(filterOperators.AND, [], termTree)
}

/** Searches within a filter, and answers with the filter that is to be the current one. */
export function searchInFilter(given: ListFilter, text: string, elements: readonly FilterElement[]): ListFilter {
  if (getSearchText(given) === text) return given
  const filter = toUnsaved(given, elements)
  let term = findSearchTerm(filter)
  if (!term) {
    joinByAnd(filter)
    term = filter.addTerm(anyElement)
  }
  term.text = text
  term.ignoresAccents = true
  term.active = text !== ''
  // Behind an empty search nobody could edit the other terms.
  if (!term.active && filter.termTree.child) filter.removeTerm(term)
  if (filter === given) filter.filterCriteriaChanged()
  return filter
}

/**
 * Lets a screen add terms that every entry has to meet, and answers with the filter that is to be the current one.
 * `replaced`: the field whose present terms give way to them.
 */
export function narrowFilter(
  given: ListFilter,
  elements: readonly FilterElement[],
  addTerms: (filter: ListFilter) => void,
  replaced?: Pick<FilterElement, 'id'>,
): ListFilter {
  const filter = toUnsaved(given, elements)
  // Before the others are joined: without its outermost terms a filter is what stands inside.
  if (replaced) filter.removeTerms(filter.findTerms(replaced))
  joinByAnd(filter)
  addTerms(filter)
  if (filter === given) filter.filterCriteriaChanged()
  return filter
}
