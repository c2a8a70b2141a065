/** Tells which entries meet a filter tree: the same ones on the page, in the store and on the server. */
import type { NewEntry } from '#contract/entries'
import { allElementsFilterId, filterTermModi } from '../constants/data-model/filters'
import { compileSearch } from '../search/matches'
import type { EntryTest, FilterContext } from './context'
import { compileFieldTerm } from './field-tests'
import { type FilterNode, type FilterTerm, type FilterTree, isFilterEmpty } from './filter-tree'
import { compileModus } from './modes'

const never: EntryTest = () => false

function compileUserTags({ tagIds, modus }: FilterTerm, { userTagAssignments }: FilterContext): EntryTest {
  if (!userTagAssignments) {
    throw new Error('TavrikSharedUtils.filterListEntries: userTagAssignments are required if the filter contains a userTags term.')
  }
  const matches = compileModus({ query: tagIds, primaryType: 'array', modusServerName: modus ?? filterTermModi.EQUALS })
  const tagsOfEntries = new Map(userTagAssignments.toReversed().map(({ listId, listEntryId, tagIds }) => [`${listId} ${listEntryId}`, tagIds]))
  return ({ listId, id }) => matches(tagsOfEntries.get(`${listId} ${id}`) ?? [])
}

function compileTerm(term: FilterTerm, context: FilterContext): EntryTest {
  if (term.type === 'constant') return () => term.value === true
  if (term.type === 'userTags') return compileUserTags(term, context)
  const elements = Object.values(context.listElementsByUuid)
  if (term.elementId === allElementsFilterId) return compileSearch(term.text, term.modus ?? filterTermModi.EQUALS, elements)
  const element = elements.find(({ id }) => id === term.elementId)
  return element ? compileFieldTerm(term, element, context) : never
}

function compileNegatableTerm(term: FilterTerm, context: FilterContext): EntryTest {
  const meets = compileTerm(term, context)
  // A term on a field that is gone is not met, whichever way it asks.
  return term.negated && meets !== never ? entry => !meets(entry) : meets
}

/** Nothing to meet is met. */
function join(operator: 'AND' | 'OR', tests: readonly EntryTest[]): EntryTest {
  const [only] = tests
  if (!only) return () => true
  if (tests.length === 1) return only
  return operator === 'AND' ? entry => tests.every(meets => meets(entry)) : entry => tests.some(meets => meets(entry))
}

function compileNode(node: FilterNode, operator: 'AND' | 'OR', context: FilterContext): EntryTest {
  const operands = Object.entries(node).flatMap(([key, value]) => {
    if (key === 'AND' || key === 'OR') return [compileNode(value, key, context)]
    if (key === 'TERMS') {
      return [
        join(
          operator,
          (value as FilterTerm[]).map(term => compileNegatableTerm(term, context)),
        ),
      ]
    }
    console.warn('Unexpected key:', key)
    return []
  })
  return join(operator, operands)
}

/** Works out once what many entries are asked, and gives the test for one of them. */
export const compileFilter = (filter: FilterTree | null | undefined, context: FilterContext): EntryTest =>
  isFilterEmpty(filter) ? () => true : compileNode(filter ?? {}, 'AND', context)

/** In their order; an empty filter gives the list itself. */
export const filterListEntries = <Entry extends NewEntry>({
  listEntries,
  filter,
  ...context
}: FilterContext & { listEntries: readonly Entry[]; filter: FilterTree | null }): readonly Entry[] =>
  isFilterEmpty(filter) ? listEntries : listEntries.filter(compileFilter(filter, context))
