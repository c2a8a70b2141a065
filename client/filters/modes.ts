/** The ways in which a filter term can compare, and which of them each field type offers. */
import type { TextKey } from '#client/core'
import { type FilterTermModus, filterTermModi } from '#shared/constants/data-model/filters'
import type { FieldTypeName } from '#shared/elements/element-categories'

export interface ListFilterTermModus {
  /** As the filter tree has it. */
  readonly serverName: FilterTermModus
  readonly translateId: TextKey
  readonly negatedTranslateId: TextKey
  readonly icon: string
  readonly negatedIcon: string
  /** Needs no value: a term in this mode counts at once. */
  readonly alwaysActive: boolean
}

/** `GREATER_THAN` and `LESS_THAN` include the value itself; negated they are the strict ones. */
export const MODI = {
  STARTS_WITH: {
    serverName: filterTermModi.STARTS_WITH,
    translateId: 'FILTERS.TERM_MODI.STARTS_WITH',
    negatedTranslateId: 'FILTERS.TERM_MODI.DOES_NOT_START_WITH',
    icon: 'ti ti-starts-with',
    negatedIcon: 'ti ti-does-not-start-with',
    alwaysActive: false,
  },
  ENDS_WITH: {
    serverName: filterTermModi.ENDS_WITH,
    translateId: 'FILTERS.TERM_MODI.ENDS_WITH',
    negatedTranslateId: 'FILTERS.TERM_MODI.DOES_NOT_END_WITH',
    icon: 'ti ti-ends-with',
    negatedIcon: 'ti ti-does-not-end-with',
    alwaysActive: false,
  },
  CONTAINS: {
    serverName: filterTermModi.CONTAINS,
    translateId: 'FILTERS.TERM_MODI.CONTAINS',
    negatedTranslateId: 'FILTERS.TERM_MODI.DOES_NOT_CONTAIN',
    icon: 'ti ti-contains',
    negatedIcon: 'ti ti-does-not-contain',
    alwaysActive: false,
  },
  EQUALS: {
    serverName: filterTermModi.EQUALS,
    translateId: 'FILTERS.TERM_MODI.IS_EQUAL',
    negatedTranslateId: 'FILTERS.TERM_MODI.IS_NOT_EQUAL',
    icon: 'ti ti-is-equal',
    negatedIcon: 'ti ti-is-not-equal',
    alwaysActive: false,
  },
  EMPTY: {
    serverName: filterTermModi.EMPTY,
    translateId: 'FILTERS.TERM_MODI.IS_EMPTY',
    negatedTranslateId: 'FILTERS.TERM_MODI.IS_NOT_EMPTY',
    icon: 'ti ti-is-empty',
    negatedIcon: 'ti ti-is-not-empty',
    alwaysActive: true,
  },
  /** Stored filters may hold it; no field type offers it. */
  IN_RANGE: {
    serverName: filterTermModi.IN_RANGE,
    translateId: 'FILTERS.TERM_MODI.IN_RANGE',
    negatedTranslateId: 'FILTERS.TERM_MODI.NOT_IN_RANGE',
    icon: 'ti ti-is-empty',
    negatedIcon: 'ti ti-is-not-empty',
    alwaysActive: false,
  },
  GREATER_THAN: {
    serverName: filterTermModi.GREATER_OR_EQUAL,
    translateId: 'FILTERS.TERM_MODI.IS_GREATER_OR_EQUAL',
    negatedTranslateId: 'FILTERS.TERM_MODI.IS_LESS_THAN',
    icon: 'ti ti-is-greater-or-equal',
    negatedIcon: 'ti ti-is-less',
    alwaysActive: false,
  },
  LESS_THAN: {
    serverName: filterTermModi.LESS_OR_EQUAL,
    translateId: 'FILTERS.TERM_MODI.IS_LESS_OR_EQUAL',
    negatedTranslateId: 'FILTERS.TERM_MODI.IS_GREATER_THAN',
    icon: 'ti ti-is-less-or-equal',
    negatedIcon: 'ti ti-is-greater',
    alwaysActive: false,
  },
  CONTAINS_CURRENT_USER: {
    serverName: filterTermModi.CONTAINS_CURRENT_USER,
    translateId: 'FILTERS.TERM_MODI.CONTAINS_CURRENT_USER',
    negatedTranslateId: 'FILTERS.TERM_MODI.DOES_NOT_CONTAIN_CURRENT_USER',
    icon: 'ti ti-contains',
    negatedIcon: 'ti ti-does-not-contain',
    alwaysActive: true,
  },
} as const satisfies Record<string, ListFilterTermModus>

const { STARTS_WITH, ENDS_WITH, CONTAINS, EQUALS, EMPTY, GREATER_THAN, LESS_THAN, CONTAINS_CURRENT_USER } = MODI
const ofTexts = [CONTAINS, STARTS_WITH, ENDS_WITH, EQUALS, EMPTY]
const ofNumbers = [LESS_THAN, GREATER_THAN, EQUALS, EMPTY]
const ofLists = [CONTAINS, EQUALS, EMPTY]

/** The first is that of a new term. Dates and subentries say by their values alone what they mean. */
const modiByType: Readonly<Record<FieldTypeName, readonly ListFilterTermModus[]>> = {
  Textfield: ofTexts,
  Link: ofTexts,
  Files: ofTexts,
  Number: ofNumbers,
  Formula: ofNumbers,
  Hierarchy: ofNumbers,
  References: ofLists,
  Categories: ofLists,
  Persons: [...ofLists, CONTAINS_CURRENT_USER],
  Checkbox: [EQUALS],
  Created_by: [EQUALS],
  Updated_by: [EQUALS],
  Deprecated_by: [EQUALS],
  Date: [],
  Created_at: [],
  Updated_at: [],
  Deprecated_at: [],
  Subentries: [],
  Dependencies: [CONTAINS],
}

export const getModiForElementcategory = ({ name }: { name: FieldTypeName }): readonly ListFilterTermModus[] =>
  modiByType[name]

export const findModus = (serverName: string | null | undefined): ListFilterTermModus | null =>
  Object.values(MODI).find(modus => modus.serverName === serverName) ?? null
