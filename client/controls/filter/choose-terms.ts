/** The dialogs in which a filter gets a new term, and a term its mode. */
import { text } from '#client/core'
import {
  anyElement,
  type FilterElement,
  type ListFilter,
  type ListFilterTerm,
  type ListFilterTermModus,
} from '#client/filters'
import { type Dialog, type DialogOptions, type DialogService, selectDialog } from '#client/ui'
import { elementcategoriesById, type FieldTypeId } from '#shared/elements/element-categories'
import { fieldViewOf } from '../field-views'

export interface TermOption {
  key: string
  name: string
  /**
   * Decides under which heading the option stands; the default group has none.
   */
  group: 'default' | 'static'
  iconClassNames: string
  element: FilterElement
}

interface TermChoice {
  elements: readonly FilterElement[]
  /** False leaves out the term on all fields at once. */
  includeTermToFilterAllElements?: boolean
}

/**
 * The type of each element has to be in elementcategoriesById, that of anyElement included,
 * because isStatic is read without a fallback.
 */
const toOption = (element: FilterElement): TermOption => ({
  key: element.uuid,
  name: element.name,
  element,
  group: elementcategoriesById[element.elementcategory as FieldTypeId].isStatic ? 'static' : 'default',
  iconClassNames: element === anyElement ? 'ti ti-filter' : fieldViewOf(element).iconClassNames,
})

/** Which field a new term is about. */
export function AddFilterTermDialog(
  dialogs: DialogService,
  choice: TermChoice,
  how?: DialogOptions,
): Dialog<TermOption> {
  const { elements, includeTermToFilterAllElements = true } = choice
  // The term on all fields comes first, and leaving the choice undefined counts as wanting it.
  const options = [...(includeTermToFilterAllElements ? [anyElement] : []), ...elements].map(toOption)
  return selectDialog(
    dialogs,
    {
      options,
      key: 'key',
      displayKey: 'name',
      groupBy: 'group',
      getTitleForGroup: group => (group === 'static' ? text('FILTERS.ADD_TERM.SYSTEM_FIELDS') : undefined),
      getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
      titleTranslateId: 'FILTERS.ADD_TERM.DROPDOWN_HEADING',
    },
    { mode: 'dropdown', ...how },
  )
}

/** It takes the place of a search in all fields for which nothing was typed. */
export function addFilterTerm(filter: ListFilter, option: Pick<TermOption, 'element'> | null | undefined): void {
  // Without a chosen option the filter stays as it is.
  if (!option) return
  // This has to come before the new term is added. Afterwards, a fresh term on all fields that is
  // not active yet would be found too and removed at once.
  filter.removeTerms(filter.findTerms(anyElement).filter(({ active }) => !active))
  const { active } = filter.addTerm(option.element)
  // A term that is not active does not narrow the entries yet, so there is nothing to announce
  // until it gets a value.
  if (active) filter.filterCriteriaChanged()
}

/**
 * One mode in one direction: modus and negated are what a caller applies to the term, the rest
 * serves the display.
 */
export interface ModusOption {
  key: string
  label: string
  icon: string
  modus: ListFilterTermModus
  negated: boolean
}

/**
 * Goes through the modes twice, so A and B become A, B, ANegated, BNegated. The suffix keeps the
 * keys unique, as both directions share one serverName.
 */
const modusOptions = ({ MODI }: Pick<ListFilterTerm, 'MODI'>): ModusOption[] =>
  [false, true].flatMap(negated =>
    MODI.map(modus => ({
      modus,
      negated,
      key: `${modus.serverName}${negated ? 'Negated' : ''}`,
      label: text(negated ? modus.negatedTranslateId : modus.translateId),
      icon: negated ? modus.negatedIcon : modus.icon,
    })),
  )

/** How a term compares. Every mode has its opposite. */
export function SelectFilterModusDialog(
  dialogs: DialogService,
  { filterTerm }: { filterTerm: Pick<ListFilterTerm, 'MODI' | 'modus' | 'negated'> },
  how?: DialogOptions,
): Dialog<ModusOption> {
  // Kept in a variable because the initial option is looked up in this same list. It is found by
  // serverName and direction, so the term may hold another object for the same mode.
  const options = modusOptions(filterTerm)
  return selectDialog(
    dialogs,
    {
      options,
      key: 'key',
      displayKey: 'label',
      // Turns the direction into group 0 or 1, which separates the modes from their opposites.
      groupBy: ({ negated }) => Number(negated),
      getIconClassNamesForOption: ({ icon }) => icon,
      titleTranslateId: 'CONTROLS.FILTER_CONTROL_HEADER.DROPDOWN_HEADING',
      initialOption: options.find(
        ({ modus, negated }) => modus.serverName === filterTerm.modus?.serverName && negated === filterTerm.negated,
      ),
      showSearch: false,
    },
    { mode: 'dropdown', ...how },
  )
}
