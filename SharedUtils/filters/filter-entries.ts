/** Tells which entries meet a filter tree: the same ones on the page, in the store and on the server. */
import type { NewEntry } from '#contract/entries'
import { allElementsFilterId, type FilterOperator, filterTermModi } from '../constants/data-model/filters'
import { compileSearch } from '../search/matches'
import type { EntryTest, FilterContext } from './context'
import { compileFieldTerm } from './field-tests'
import { type FilterNode, type FilterTerm, type FilterTree, isFilterEmpty } from './filter-tree'
import { compileModus } from './modes'

const never: EntryTest = () => false

function compileUserTags({ tagIds, modus }: FilterTerm, { userTagAssignments }: FilterContext): EntryTest {
  if (!userTagAssignments) {
    throw new Error(
      'TavrikSharedUtils.filterListEntries: userTagAssignments are required if the filter contains a userTags term.',
    )
  }
  const matches = compileModus({ query: tagIds, primaryType: 'array', modusServerName: modus ?? filterTermModi.EQUALS })
  // The first assignment of an entry counts.
  const tagsOfEntries = new Map(
    userTagAssignments.toReversed().map(({ listId, listEntryId, tagIds }) => [`${listId} ${listEntryId}`, tagIds]),
  )
  return ({ listId, id }) => matches(tagsOfEntries.get(`${listId} ${id}`) ?? [])
}

function compileTerm(term: FilterTerm, context: FilterContext): EntryTest {
  if (term.type === 'constant') return () => term.value === true
  if (term.type === 'userTags') return compileUserTags(term, context)
  const elements = Object.values(context.listElementsByUuid)
  if (term.elementId === allElementsFilterId)
    return compileSearch(term.text, term.modus ?? filterTermModi.EQUALS, elements, term.ignoresAccents === true)
  const element = elements.find(({ id }) => id === term.elementId)
  return element ? compileFieldTerm(term, element, context) : never
}

function compileNegatableTerm(term: FilterTerm, context: FilterContext): EntryTest {
  const meets = compileTerm(term, context)
  // A term on a field that is gone is not met, whichever way it asks.
  return term.negated && meets !== never ? entry => !meets(entry) : meets
}

/** Where nothing is asked, everything meets it. */
function join(operator: FilterOperator, tests: readonly EntryTest[]): EntryTest {
  if (tests.length < 2) return tests[0] ?? (() => true)
  const deciding = operator === 'OR'
  return entry => {
    for (const meets of tests) if (meets(entry) === deciding) return deciding
    return !deciding
  }
}

/** Reading texts takes longest, so it is left to the entries that the other terms have not decided. */
const readsText = ({ text, link }: FilterTerm) => Number(Boolean(text ?? link))

function compileNode(node: FilterNode, operator: FilterOperator, context: FilterContext): EntryTest {
  const { TERMS, AND, OR, ...unknown } = node
  for (const key of Object.keys(unknown)) console.warn('Unexpected key:', key)
  const terms = TERMS?.toSorted((term, other) => readsText(term) - readsText(other)).map(term =>
    compileNegatableTerm(term, context),
  )
  const operands = [
    terms && join(operator, terms),
    AND && compileNode(AND, 'AND', context),
    OR && compileNode(OR, 'OR', context),
  ]
  return join(
    operator,
    operands.filter(test => test !== undefined),
  )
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
