import { isEqual } from 'es-toolkit'
import { text } from '#client/core'
import type { ListElement } from '#contract/lists'
import { allElementsFilterId } from '#shared/constants/data-model/filters'
import {
  type Elementcategory,
  elementcategoriesById,
  elementcategoriesByName,
  type FieldTypeId,
  type FilterKey,
} from '#shared/elements/element-categories'
import type { FilterTerm } from '#shared/filters/filter-tree'
import { live } from './live'
import { findModus, getModiForElementcategory, type ListFilterTermModus } from './modes'

/** What a term tests: a field of the list, or one that stands for the fields of several lists and is known by a key. */
export type FilterElement = Pick<ListElement, 'uuid' | 'name' | 'elementcategory'> &
  Partial<Omit<ListElement, 'id'>> & { id?: number | string }

/** Stands for all fields at once. A term on it searches their texts. */
export const anyElement: FilterElement = {
  id: allElementsFilterId,
  uuid: 'all-element-term',
  elementcategory: elementcategoriesByName.Textfield.id,
  get name() {
    return text('FILTERS.ANY_ELEMENT')
  },
}

/** By the filter keys of the field's type. */
export type TermValues = { -readonly [Key in FilterKey]?: FilterTerm[Key] }

const isGiven = (value: unknown): boolean => {
  if (typeof value === 'number') return true
  if (typeof value === 'string') return value !== ''
  return typeof value === 'object' && value !== null && Object.keys(value).length > 0
}

let lastId = 0

/**
 * One condition of a filter. Editors set its fields in place, decide by `active` whether it counts, and then call
 * `filterCriteriaChanged` of the filter. A render that reads a field follows it.
 */
export class ListFilterTerm {
  /** On this page. */
  readonly id: number
  readonly element: FilterElement
  readonly elementcategory: Elementcategory
  /** Those that the field's type offers. */
  readonly MODI: readonly ListFilterTermModus[]
  modus: ListFilterTermModus | null
  /** Only active terms are applied. One that still waits for its value is kept beside them. */
  active: boolean
  negated: boolean
  /** Of a term that was typed into a search field. */
  ignoresAccents?: boolean
  declare text?: TermValues['text']
  declare link?: TermValues['link']
  declare numberFrom?: TermValues['numberFrom']
  declare numberTo?: TermValues['numberTo']
  declare dateType?: TermValues['dateType']
  declare dateFrom?: TermValues['dateFrom']
  declare dateTo?: TermValues['dateTo']
  declare checked?: TermValues['checked']
  declare filterCategories?: TermValues['filterCategories']
  declare filterPersons?: TermValues['filterPersons']
  declare filterReferences?: TermValues['filterReferences']
  declare level?: TermValues['level']
  declare lower?: TermValues['lower']
  declare upper?: TermValues['upper']
  declare connected?: TermValues['connected']
  declare ancestorUuid?: TermValues['ancestorUuid']
  declare includeAncestor?: TermValues['includeAncestor']
  declare path?: TermValues['path']

  /** A mode that the type does not offer gives way to its first one. */
  constructor(element: FilterElement, values: TermValues = {}, modus?: ListFilterTermModus | null, negated = false) {
    if (!element) {
      throw new Error('ListFilterTerm requires a listElement to be passed as the first argument to its constructor')
    }
    this.id = ++lastId
    this.element = element
    this.elementcategory = elementcategoriesById[element.elementcategory as FieldTypeId]
    this.MODI = getModiForElementcategory(this.elementcategory)
    this.modus = this.MODI.find(offered => offered.serverName === modus?.serverName) ?? this.MODI[0] ?? null
    this.active = this.modus?.alwaysActive === true || this.elementcategory.filterKeys.some(key => isGiven(values[key]))
    this.negated = negated
    Object.assign(this, values)
    // biome-ignore lint/correctness/noConstructorReturn: everybody gets the record whose fields can be followed
    return live(this)
  }

  /** Null for a field that is gone: such a term is dropped, and the rest of the filter survives. */
  static deserializeFromJSON(json: FilterTerm, elements: readonly FilterElement[]): ListFilterTerm | null {
    const element = [anyElement, ...elements].find(({ id }) => id !== undefined && id === json.elementId)
    if (!element) return null
    const { filterKeys } = elementcategoriesById[element.elementcategory as FieldTypeId]
    const values = getFilterableProperties(json, { filterKeys })
    const term = new ListFilterTerm(element, values, findModus(json.modus), json.negated)
    if (json.ignoresAccents) term.ignoresAccents = true
    return term
  }

  serializeToJSON(): FilterTerm {
    return {
      elementId: this.element.id as FilterTerm['elementId'],
      modus: this.modus?.serverName ?? null,
      negated: this.negated,
      ...getFilterableProperties(this, this.elementcategory),
      ...(this.ignoresAccents && { ignoresAccents: true }),
    }
  }

  /** Of the values only texts are compared. */
  equals(other: unknown): boolean {
    return (
      other instanceof ListFilterTerm &&
      other.element.id === this.element.id &&
      other.elementcategory.id === this.elementcategory.id &&
      other.modus?.serverName === this.modus?.serverName &&
      other.active === this.active &&
      other.negated === this.negated &&
      isEqual(getTermStringsForTerm(other), getTermStringsForTerm(this))
    )
  }
}

/** Its own values under the filter keys of the field's type. Null counts as a value. */
export const getFilterableProperties = (
  values: TermValues,
  { filterKeys }: { filterKeys: readonly FilterKey[] },
): TermValues =>
  Object.fromEntries(
    filterKeys.flatMap(key => (Object.hasOwn(values, key) && values[key] !== undefined ? [[key, values[key]]] : [])),
  )

/** What the term looks for in texts, for marking it there. */
export const getTermStringsForTerm = ({ text, elementcategory }: ListFilterTerm): string[] =>
  text && elementcategory.filterKeys.some(key => key === 'text') ? [text] : []
