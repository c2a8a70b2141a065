/**
 * A filter while it is edited: a tree of terms. Editors change terms in place and then call `filterCriteriaChanged`;
 * `buildFilterCriteria` gives the tree that store, views and automations understand.
 * Always true: what is drawn from a filter follows it, and only `onChange` tells that other entries may match.
 */
import { text } from '#client/core'
import type { ListFilter as StoredFilter } from '#contract/filters'
import { filterOperators } from '#shared/constants/data-model/filters'
import { type FilterNode, type FilterTree, getAllFilterTerms } from '#shared/filters/filter-tree'
import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import { type FilterElement, getTermStringsForTerm, ListFilterTerm } from './list-filter-term'
import { live } from './live'

/** Words and names of the two ways to join terms. */
export const ListFilterOperators = filterOperators
export type ListFilterOperator = (typeof filterOperators)[keyof typeof filterOperators]

type IsWanted = (term: ListFilterTerm) => boolean

/** Terms and at most one inner node, joined by one operator. */
export class ListFilterTermTreeNode {
  operator: ListFilterOperator
  terms: readonly ListFilterTerm[]
  child: ListFilterTermTreeNode | null

  constructor(
    operator: ListFilterOperator = filterOperators.AND,
    terms: readonly ListFilterTerm[] = [],
    child: ListFilterTermTreeNode | null = null,
  ) {
    this.operator = operator
    this.terms = terms
    this.child = child
    // biome-ignore lint/correctness/noConstructorReturn: everybody gets the record whose fields can be followed
    return live(this)
  }

  static deserializeFromJSON(
    tree: FilterNode | null | undefined,
    elements: readonly FilterElement[],
  ): ListFilterTermTreeNode {
    const operator = Object.values(filterOperators).find(({ serverName }) => tree?.[serverName])
    const body = operator && tree?.[operator.serverName]
    const terms = (body?.TERMS ?? []).flatMap(
      term => (term && ListFilterTerm.deserializeFromJSON(term, elements)) ?? [],
    )
    const hasChild = Boolean(body?.AND ?? body?.OR)
    return new ListFilterTermTreeNode(
      operator,
      terms,
      hasChild ? ListFilterTermTreeNode.deserializeFromJSON(body, elements) : null,
    )
  }

  /** The inner node comes first: a filter in words reads in this order. */
  serializeToJSON(isWanted: IsWanted = () => true): FilterTree {
    const terms = this.terms.filter(isWanted).map(term => term.serializeToJSON())
    return { [this.operator.serverName]: { ...this.child?.serializeToJSON(isWanted), TERMS: terms } }
  }

  /** This node and those inside it. */
  getNodes(): ListFilterTermTreeNode[] {
    return [this, ...(this.child?.getNodes() ?? [])]
  }

  getActiveTerms(): ListFilterTerm[] {
    return this.getNodes().flatMap(({ terms }) => terms.filter(({ active }) => active))
  }
}

/** What a stored filter says, or only a list and a tree: then it is a filter that nobody saved. */
export type FilterJSON = Partial<Omit<StoredFilter, 'listId'>> & { listId: number | string }

export class ListFilter {
  id?: number
  shortId?: string
  uuid?: string
  readonly listId: number | string
  readonly userId: number | null | undefined
  name: string
  description: string | null
  /** Not a saved filter: the usual one, or that of a view or an address. */
  isStatic: boolean
  isPublic: boolean
  /** It was saved with terms on fields that are archived, or hidden from the user. They count no more. */
  lacksFields = false
  /** As adding and removing left it. */
  termCount = 0
  termTree = new ListFilterTermTreeNode()
  onChange: (callback: () => void) => () => void
  triggerChange: () => void

  constructor(
    listId: number | string,
    userId?: number | null,
    name?: string | null,
    description?: string | null,
    isStatic = false,
    isPublic = true,
  ) {
    const changes = ChangeCallbackMixin()
    this.onChange = changes.onChange
    this.triggerChange = () => void changes.triggerChange()
    this.listId = listId
    this.userId = userId
    this.name = name || text('FILTERS.NEW_FILTER')
    this.description = description || null
    this.isStatic = isStatic
    this.isPublic = isPublic
    // biome-ignore lint/correctness/noConstructorReturn: everybody gets the record whose fields can be followed
    return live(this)
  }

  static deserializeFromJSON(json: FilterJSON, elements: readonly FilterElement[]): ListFilter
  static deserializeFromJSON(json: FilterJSON | null | undefined, elements: readonly FilterElement[]): ListFilter | null
  static deserializeFromJSON(
    json: FilterJSON | null | undefined,
    elements: readonly FilterElement[],
  ): ListFilter | null {
    if (!json) return null
    const { id, shortId, uuid, listId, userId, name, description, isPublic } = json
    const filter = new ListFilter(listId, userId, name, description, id === undefined, isPublic)
    const termTree = ListFilterTermTreeNode.deserializeFromJSON(json.filterTree, elements)
    const present = termTree.getNodes().flatMap(({ terms }) => terms)
    const lacksFields = present.length < getAllFilterTerms(json.filterTree).length
    return Object.assign(filter, { id, shortId, uuid, termTree, termCount: termTree.terms.length, lacksFields })
  }

  /** With the terms that have no value yet. */
  serializeToJSON(): FilterJSON {
    const { id, shortId, uuid, listId, userId, name, description, isPublic } = this
    const named = id === undefined ? {} : { id, shortId, uuid }
    return { ...named, listId, userId, name, description, isPublic, filterTree: this.termTree.serializeToJSON() }
  }

  /** Of the active terms only. */
  buildFilterCriteria(): FilterTree {
    return this.termTree.serializeToJSON(({ active }) => active)
  }

  /** Tells everybody who follows the filter that other entries may match now. */
  filterCriteriaChanged(): void {
    this.triggerChange()
  }

  findTerms(element?: Pick<FilterElement, 'id'>): ListFilterTerm[] {
    const terms = this.termTree.getNodes().flatMap(node => node.terms)
    return element ? terms.filter(term => term.element.id === element.id) : terms
  }

  /** It has no value yet, so nobody is told of it, unless its mode needs none: then the caller tells them. */
  addTerm(element: FilterElement): ListFilterTerm {
    const term = new ListFilterTerm(element)
    this.termTree.terms = [...this.termTree.terms, term]
    this.termCount++
    return term
  }

  addTerms(elements: readonly FilterElement[]): ListFilterTerm[] {
    return elements.map(element => this.addTerm(element))
  }

  removeTerm(removed: ListFilterTerm): void {
    const isOuter = this.termTree.terms.includes(removed)
    for (const node of this.termTree.getNodes()) {
      const terms = node.terms.filter(term => term !== removed)
      this.termCount -= node.terms.length - terms.length
      node.terms = terms
    }
    const { terms, child } = this.termTree
    if (!isOuter || terms.length || !child) return
    // Only the outermost terms can be edited.
    this.termTree = child
    this.termCount = child.terms.length
  }

  /** Without terms: all of them. */
  removeTerms(terms: readonly ListFilterTerm[] = this.findTerms()): void {
    for (const term of terms) this.removeTerm(term)
  }

  getTermTree(): ListFilterTermTreeNode {
    return this.termTree
  }

  setTermTree(tree: ListFilterTermTreeNode): void {
    this.termTree = tree
    this.triggerChange()
  }

  getActiveTerms(): ListFilterTerm[] {
    return this.termTree.getActiveTerms()
  }

  getTotal(): number {
    return this.getActiveTerms().length
  }

  /** What the active terms look for in texts. */
  getActiveTermStrings(element?: Pick<FilterElement, 'id'>): string[] {
    return getActiveTermStringsForTermTreeNode(this.termTree, element)
  }
}

export const getActiveTermStringsForTermTreeNode = (
  node: ListFilterTermTreeNode,
  element?: Pick<FilterElement, 'id'>,
): string[] =>
  node
    .getActiveTerms()
    .filter(term => !element || term.element.id === element.id)
    .flatMap(getTermStringsForTerm)
