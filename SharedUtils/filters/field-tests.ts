/** What a term asks of an entry, by the type of its field. */
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { filterTermModi } from '../constants/data-model/filters'
import {
  elementcategoriesById,
  type FieldTypeId,
  type FieldTypeName,
  type ValueKey,
} from '../elements/element-categories'
import { subentryPathToDepth } from '../entries/subentry-paths'
import { TavrikError } from '../errors/errors'
import { isUnknown } from '../expressions/gaps'
import { baseLengthOfHierarchyValue } from '../formats/entries'
import { makeWordsReader } from '../search/readable-values'
import { ignoringAccents } from '../search/searched-text'
import { getPrimaryColumn } from '../sorting/primary-column'
import type { EntryTest, FilterContext } from './context'
import { compileDateField, compileTimestamp } from './date-tests'
import type { FilterTerm } from './filter-tree'
import { getFilterKeyForTerm } from './filter-tree-builder'
import { compileModus } from './modes'

const keyOf = ({ uuid }: ListElement, key: ValueKey) => `${uuid}_${key}` as keyof NewEntry
const modusOf = ({ modus }: FilterTerm) => modus ?? filterTermModi.EQUALS

type CompileTerm = (term: FilterTerm, element: ListElement, context: FilterContext) => EntryTest

/** The field's main value with the one that the term names, as values of its kind compare. */
const compareMainValue: CompileTerm = (term, element) => {
  const type = elementcategoriesById[element.elementcategory as FieldTypeId]
  const column = getPrimaryColumn({ listElement: element })
  const primaryType = Object.values(type.businessDataDefinition).find(({ primary }) => primary)?.type ?? 'text'
  const matches = compileModus({
    query: term[getFilterKeyForTerm(term, type)],
    primaryType,
    modusServerName: modusOf(term),
    // Nobody owes nothing because the bills can't be read.
    treatNilAsZero: !isUnknown(element),
  })
  return entry => matches(entry[column])
}

const comparingTimestamp =
  (key: 'created_at' | 'updated_at' | 'deprecated_at'): CompileTerm =>
  (term, _element, context) =>
    compileTimestamp(term, context, key)

const comparingPerson =
  (key: 'created_by' | 'updated_by' | 'deprecated_by'): CompileTerm =>
  term => {
    const matches = compileModus({ query: term.filterPersons, primaryType: 'array', modusServerName: modusOf(term) })
    return entry => matches(entry[key] == null ? [] : [entry[key]])
  }

const compileTermByType: { readonly [Name in FieldTypeName]?: CompileTerm } = {
  Textfield(term, element) {
    const readWords = makeWordsReader(element)
    const compare = compileModus({ query: term.text, primaryType: 'text', modusServerName: modusOf(term) })
    const matches = term.ignoresAccents ? ignoringAccents(term.text, compare) : compare
    return entry => matches(readWords(entry))
  },
  Date: (term, element, context) => compileDateField(term, context, element),
  Created_at: comparingTimestamp('created_at'),
  Updated_at: comparingTimestamp('updated_at'),
  Deprecated_at: comparingTimestamp('deprecated_at'),
  Created_by: comparingPerson('created_by'),
  Updated_by: comparingPerson('updated_by'),
  Deprecated_by: comparingPerson('deprecated_by'),

  Persons(term, element, context) {
    if (term.modus !== filterTermModi.CONTAINS_CURRENT_USER) return compareMainValue(term, element, context)
    const key = keyOf(element, 'persons')
    const userId = context.currentUser?.id
    return entry => userId !== undefined && ((entry[key] ?? []) as readonly number[]).includes(userId)
  },

  Checkbox({ checked }, element) {
    const key = keyOf(element, 'checked')
    return entry => (entry[key] === true) === (checked === 'selected')
  },

  Files(term, element) {
    const filesKey = keyOf(element, 'files')
    const dataKey = keyOf(element, 'filesData')
    if (term.modus === filterTermModi.EMPTY)
      return entry => !(entry[filesKey] as readonly number[] | null | undefined)?.length
    const matches = compileModus({ query: term.text, primaryType: 'text', modusServerName: modusOf(term) })
    return entry =>
      matches(((entry[dataKey] ?? []) as readonly { fileName: string }[]).map(({ fileName }) => fileName).join(' '))
  },

  Hierarchy(term, element) {
    const key = keyOf(element, 'value')
    if (term.modus === filterTermModi.EMPTY) return entry => !entry[key]
    const level = Number.parseInt(String(term.level), 10)
    if (Number.isNaN(level)) throw new TavrikError('API_VALIDATION_FAILED', 'Hierarchy Filter: level is required.')
    // Segments of one length, with full stops between them.
    const query = baseLengthOfHierarchyValue * (level + 1) + level
    const matches = compileModus({ query, primaryType: 'float', modusServerName: modusOf(term), treatNilAsZero: false })
    return entry => matches(((entry[key] ?? '') as string).length)
  },

  Subentries(term, element) {
    const connectedKey = keyOf(element, 'connected')
    const pathKey = keyOf(element, 'path')
    const parentsKey = keyOf(element, 'parents')
    const { connected, ancestorUuid, includeAncestor, path } = term
    const lower = term.lower ?? 0
    const upper = term.upper ?? Number.POSITIVE_INFINITY
    const matches = path
      ? compileModus({ query: path, primaryType: 'text', modusServerName: modusOf(term) })
      : undefined
    return entry => {
      if (typeof connected === 'boolean' && entry[connectedKey] !== connected) return false
      const depth = subentryPathToDepth(entry[pathKey] as string | null | undefined)
      if (depth < lower || depth > upper) return false
      if (typeof ancestorUuid !== 'string') return matches?.(entry[pathKey]) ?? true
      return (
        (includeAncestor === true && entry.uuid === ancestorUuid) ||
        ((entry[parentsKey] ?? []) as readonly string[]).includes(ancestorUuid)
      )
    }
  },
}

/** Makes the test of a term on a field, as if it were not negated. */
export function compileFieldTerm(term: FilterTerm, element: ListElement, context: FilterContext): EntryTest {
  const { name } = elementcategoriesById[element.elementcategory as FieldTypeId]
  return (compileTermByType[name] ?? compareMainValue)(term, element, context)
}
