/** Which editor fills the terms of a field type. */
import type { FunctionComponent } from 'preact'
import type { FieldTypeName } from '#shared/elements/element-categories'
import type { TermEditorProps } from '../term-changes'
import { CategoriesFilter } from './categories-filter'
import { CheckboxFilter, HierarchyFilter } from './choice-terms'
import { DateFilter } from './date-filter'
import { PersonsFilter, ReferencesFilter } from './record-terms'
import { SubentriesFilter } from './subentries-filter'
import { LinkFilter, NumbertextfieldFilter, TextfieldFilter } from './text-terms'

/**
 * The Record asks for an entry for each FieldTypeName, so a new type does not compile until it has
 * an editor here. Types share an editor where their terms take the same kind of value, as
 * Created_at does with Date. An editor is not told which type it serves; it has to find that
 * through the term, as CategoriesFilter does with term.element.
 */
export const termEditors: Readonly<Record<FieldTypeName, FunctionComponent<TermEditorProps>>> = {
  Textfield: TextfieldFilter,
  Files: TextfieldFilter,
  Link: LinkFilter,
  Number: NumbertextfieldFilter,
  Formula: NumbertextfieldFilter,
  Date: DateFilter,
  Created_at: DateFilter,
  Updated_at: DateFilter,
  Deprecated_at: DateFilter,
  Checkbox: CheckboxFilter,
  Categories: CategoriesFilter,
  Persons: PersonsFilter,
  Created_by: PersonsFilter,
  Updated_by: PersonsFilter,
  Deprecated_by: PersonsFilter,
  References: ReferencesFilter,
  Dependencies: ReferencesFilter,
  Hierarchy: HierarchyFilter,
  Subentries: SubentriesFilter,
}
