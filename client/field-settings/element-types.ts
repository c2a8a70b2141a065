/** Which types a new field can have, with what it starts with. Knows no list: what one has already is left out later. */
import { isEqual, sortBy } from 'es-toolkit'
import { fieldViewOf } from '#client/controls'
import type { TextKey } from '#client/core'
import type { ListElement } from '#contract/lists'
import { availableMigrations } from '#shared/constants/data-model/fields'
import {
  type Elementcategory,
  elementcategoriesById,
  elementcategoriesByName,
  type FieldTypeName,
  TavrikElementcategories,
} from '#shared/elements/element-categories'
import { hasFormula } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { buildCountEntryReferencesExpression, buildNumberElementValueExpression } from '#shared/expressions/build'
import {
  buildEntryIdentifierFormulaExpression,
  buildFormulaExpressionForElementcategory,
} from '#shared/expressions/formulas'
import type { ExpressionNode } from '#shared/expressions/nodes'

/** How people know a type: a formula is one to them, though its values are plain texts, numbers or labels. */
export interface ElementTypeOption {
  /** "elementcategory-2", or the name of a kind of formula. */
  type: string
  elementcategory: Elementcategory
  titleTranslateId: TextKey
  descriptionTranslateId: TextKey
  iconClassNames: string
  /** Makes the expression that a new field of this kind begins with. */
  buildFormula?: () => ExpressionNode | null
  isAggregationFormula?: true
}

/** Only older lists have them. */
const legacyTypes: ReadonlySet<string> = new Set(['Hierarchy', 'Formula'])

const iconOfType = ({ id }: Elementcategory) => fieldViewOf({ elementcategory: id }).iconClassNames

export const getElementTypeOptionForElementcategory = (elementcategory: Elementcategory): ElementTypeOption => ({
  type: `elementcategory-${elementcategory.id}`,
  elementcategory,
  titleTranslateId: elementcategory.translateId,
  descriptionTranslateId: elementcategory.explanationTranslateId,
  iconClassNames: iconOfType(elementcategory),
})

type FormulaOption = Omit<ElementTypeOption, 'elementcategory' | 'iconClassNames'> & {
  of: FieldTypeName
  iconClassNames?: string
}
const formulaOptions: readonly FormulaOption[] = [
  {
    type: 'number-formula-expression',
    of: 'Number',
    titleTranslateId: 'FORMULA_TYPES.NUMBER_FORMULA',
    descriptionTranslateId: 'FORMULA_TYPE_EXPLANATIONS.NUMBER_FORMULA',
    iconClassNames: 'ti ti-formula',
  },
  {
    type: 'number-aggregation-formula-expression',
    of: 'Number',
    titleTranslateId: 'ELEMENT_SETTINGS.AGGREGATION',
    descriptionTranslateId: 'ELEMENTCATEGORIES_EXPLANATIONS.AGGREGATION',
    iconClassNames: 'ti ti-sum',
    // With which its settings begin: so nothing counts as changed before somebody has changed it.
    buildFormula: () => buildNumberElementValueExpression({ number: buildCountEntryReferencesExpression() }),
    isAggregationFormula: true,
  },
  {
    type: 'textfield-formula-expression',
    of: 'Textfield',
    titleTranslateId: 'FORMULA_TYPES.TEXTFIELD_FORMULA',
    descriptionTranslateId: 'FORMULA_TYPE_EXPLANATIONS.TEXTFIELD_FORMULA',
  },
  {
    type: 'entry-identifier-formula-expression',
    of: 'Textfield',
    titleTranslateId: 'ELEMENT_SETTINGS.ENTRY_IDENTIFIER',
    descriptionTranslateId: 'ELEMENT_SETTINGS.ENTRY_IDENTIFIER_EXPLANATION',
    iconClassNames: 'ti ti-number',
    buildFormula: buildEntryIdentifierFormulaExpression,
  },
  {
    type: 'labels-formula-expression',
    of: 'Categories',
    titleTranslateId: 'FORMULA_TYPES.CATEGORIES_FORMULA',
    descriptionTranslateId: 'FORMULA_TYPE_EXPLANATIONS.CATEGORIES_FORMULA',
  },
]
const getFormulaOptions = (): ElementTypeOption[] =>
  formulaOptions.map(({ of, ...option }) => {
    const elementcategory = elementcategoriesByName[of]
    return {
      elementcategory,
      iconClassNames: iconOfType(elementcategory),
      buildFormula: () => buildFormulaExpressionForElementcategory(elementcategory),
      ...option,
    }
  })

/** Formulas are offered where every type is: whoever asks for certain types wants values that people set. */
export const getElementTypeOptions = (selectable?: readonly Elementcategory[]): readonly ElementTypeOption[] => [
  ...sortBy(
    (selectable ?? TavrikElementcategories).filter(({ isStatic, name }) => !isStatic && !legacyTypes.has(name)),
    ['id'],
  ).map(getElementTypeOptionForElementcategory),
  ...(selectable ? [] : getFormulaOptions()),
]

/** What a list has one of at most is not offered twice. */
export const withoutTakenSingletons = (options: readonly ElementTypeOption[], elements: readonly ListElement[]) =>
  options.filter(
    ({ elementcategory: { singleton, id } }) =>
      !singleton || !elements.some(({ elementcategory }) => elementcategory === id),
  )

const aggregations: readonly unknown[] = ['count-entry-references', 'aggregate-entry-references-to-number']

/** Several kinds of formulas give values of one type: what is stored tells them apart. */
function isFormulaOfKind(stored: ExpressionNode, option: ElementTypeOption): boolean {
  if (option.isAggregationFormula) return aggregations.includes((stored.number as ExpressionNode | undefined)?.type)
  return isEqual(stored, option.buildFormula?.())
}
/** What kind of field it is to people. */
export function describeElementType(element: ListElement): ElementTypeOption {
  const usual = getElementTypeOptionForElementcategory(elementcategoriesById[element.elementcategory])
  if (!hasFormula(element)) return usual
  const { expression } = element.formulaData as { expression: ExpressionNode }
  const type = typeNameOf(element)
  const options = getFormulaOptions().filter(({ elementcategory: { name } }) => name === type)
  return options.slice(1).find(option => isFormulaOfKind(expression, option)) ?? options[0] ?? usual
}

/** The settings of a new field. A field of references leads to the open list until another is chosen. */
export const settingsOfNewField = (
  { id, name, elementDataDefaults, businessDataDefaults }: Elementcategory,
  openList: { uuid: string } | null | undefined,
): Pick<ListElement, 'elementcategory' | 'elementData' | 'businessData'> => ({
  elementcategory: id,
  elementData: {
    ...structuredClone(elementDataDefaults),
    ...(name === 'References' && { childListUUID: openList?.uuid }),
  },
  businessData: structuredClone(businessDataDefaults),
})

/** What the values of a field can be turned into. */
export function findConversionTargets(element: ListElement): readonly Elementcategory[] {
  const type = typeNameOf(element)
  const names = availableMigrations[type] ?? []
  return hasFormula(element) ? [] : TavrikElementcategories.filter(({ name }) => name !== type && names.includes(name))
}
