/** The nodes of expression trees, from which formulas and automations are made, and the parts of automations. */
import type { ValueOf } from './value-of'

export const expressions = {
  /** The `type` of a node. */
  EXPRESSION_TYPES: {
    CONSTANT: 'constant',
    TEMPLATE: 'template',
    ENTRY_IDENTIFIERS: 'entry-identifiers',
    ENTRY_ELEMENT_VALUE: 'entry-element-value',
    AUTOMATION_TRIGGER_ENTRY: 'automation-trigger-entry',
    AUTOMATION_TRIGGER_TIMESTAMP: 'automation-trigger-timestamp',
    AUTOMATION_ACTION_ENTRY: 'automation-action-entry',
    ENTRY_PROTOTYPE: 'entry-prototype',
    TEXTFIELD_ELEMENT_VALUE: 'textfield-element-value',
    NUMBER_ELEMENT_VALUE: 'number-element-value',
    LINK_ELEMENT_VALUE: 'link-element-value',
    DATE_ELEMENT_VALUE: 'date-element-value',
    CHECKBOX_ELEMENT_VALUE: 'checkbox-element-value',
    CATEGORIES_ELEMENT_VALUE: 'categories-element-value',
    PERSONS_ELEMENT_VALUE: 'persons-element-value',
    REFERENCES_ELEMENT_VALUE: 'references-element-value',
    SUBENTRIES_ELEMENT_VALUE: 'subentries-element-value',
    DEPENDENCIES_ELEMENT_VALUE: 'dependencies-element-value',
    ADD_DURATION_TO_DATE_ELEMENT_VALUE: 'add-duration-to-date-element-value',
    ENTRY_REFERENCES_ARRAY: 'entry-references-array',
    FORMAT_TEXTFIELD_ELEMENT_VALUE: 'format-textfield-element-value',
    FORMAT_NUMBER_ELEMENT_VALUE: 'format-number-element-value',
    FORMAT_DATE_ELEMENT_VALUE: 'format-date-element-value',
    FORMAT_CATEGORIES_ELEMENT_VALUE: 'format-categories-element-value',
    FORMAT_ENTRY_IDENTIFIERS: 'format-entry-identifiers',
    FORMULA_ITERATION_ENTRY: 'formula-iteration-entry',
    REFERENCES_ITERATION_ENTRY: 'references-iteration-entry',
    FORMAT_ENTRY_REFERENCES: 'format-entry-references',
    COUNT_ENTRY_REFERENCES: 'count-entry-references',
    AGGREGATE_ENTRY_REFERENCES_TO_NUMBER: 'aggregate-entry-references-to-number',
    AGGREGATE_ENTRY_REFERENCES_TO_CATEGORIES: 'aggregate-entry-references-to-categories',
    ADD_NUMBERS: 'add-numbers',
    SUBTRACT_NUMBERS: 'subtract-numbers',
    MULTIPLY_NUMBERS: 'multiply-numbers',
    DIVIDE_NUMBERS: 'divide-numbers',
    EXPONENTIATE_NUMBER: 'exponentiate-number',
  },
  NUMBER_AGGREGATION_OPERATORS: { SUM: 'sum', MIN: 'min', MAX: 'max', AVG: 'avg' },
  ARRAY_AGGREGATION_OPERATORS: {
    UNION: 'union',
    INTERSECTION: 'intersection',
    SYMMETRIC_DIFFERENCE: 'symmetric-difference',
  },
  ENTRY_IDENTIFIER_FORMATS: { ID: 'id' },
} as const
export type ExpressionType = ValueOf<typeof expressions.EXPRESSION_TYPES>
export type NumberAggregationOperator = ValueOf<typeof expressions.NUMBER_AGGREGATION_OPERATORS>
export type ArrayAggregationOperator = ValueOf<typeof expressions.ARRAY_AGGREGATION_OPERATORS>

export const automation = {
  /** After so many failed runs in a row an automation is shown as failed until someone resets it. */
  MAX_CONSECUTIVE_ERROR_COUNT: 5,
  MAX_ACTIONS_COUNT: 10,
  triggers: {
    MATCHED_ENTRY: 'matched-entry-trigger',
    CREATED_ENTRY: 'created-entry-trigger',
    UPDATED_ENTRY: 'updated-entry-trigger',
  },
  actions: {
    CREATE_ENTRY: 'create-entry-action',
    UPDATE_ENTRY: 'update-entry-action',
    DEPRECATE_ENTRY: 'deprecate-entry-action',
    CREATE_ENTRY_COMMENT: 'create-entry-comment-action',
  },
} as const
export type AutomationTriggerType = ValueOf<typeof automation.triggers>
export type AutomationActionType = ValueOf<typeof automation.actions>
