/** What can be worked out from all entries to which one refers, and how the parts of such a node depend on each other. */
import { omit } from 'es-toolkit'
import type { TextKey } from '#client/core'
import type { ListElement } from '#contract/lists'
import type { ArrayAggregationOperator, NumberAggregationOperator } from '#shared/constants/data-model/expressions'
import {
  buildAggregateEntryReferencesToNumberExpression,
  buildCountEntryReferencesExpression,
  buildEntryElementValueExpression,
  buildReferencesIterationEntryExpression,
  isExpression,
} from '#shared/expressions/build'
import { buildEntryReferencesExpressionForElement, getReferencedListIdFromElement } from '#shared/expressions/formulas'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'

type Node = ExpressionNode | null | undefined

export interface NumberAggregation {
  id: 'count' | NumberAggregationOperator
  icon: string
  title: TextKey
}
export const numberAggregations: readonly NumberAggregation[] = [
  { id: 'count', icon: 'ti ti-number', title: 'KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION' },
  { id: 'sum', icon: 'ti ti-sum', title: 'AGGREGATION_MODI.SUM' },
  { id: 'min', icon: 'ti ti-min', title: 'AGGREGATION_MODI.MIN' },
  { id: 'max', icon: 'ti ti-max', title: 'AGGREGATION_MODI.MAX' },
  { id: 'avg', icon: 'ti ti-average', title: 'AGGREGATION_MODI.AVG' },
]

export interface CategoriesAggregation {
  operator: ArrayAggregationOperator
  title: TextKey
  explanation: TextKey
}
export const categoriesAggregations: readonly CategoriesAggregation[] = [
  { operator: 'union', title: 'AGGREGATION_MODI.UNION', explanation: 'CATEGORIES_UNION_EXPLANATION' },
  {
    operator: 'intersection',
    title: 'AGGREGATION_MODI.INTERSECTION',
    explanation: 'CATEGORIES_INTERSECTION_EXPLANATION',
  },
  {
    operator: 'symmetric-difference',
    title: 'AGGREGATION_MODI.SYMMETRIC_DIFFERENCE',
    explanation: 'CATEGORIES_SYMMETRIC_DIFFERENCE_EXPLANATION',
  },
]

export const isNumberEntryReferencesAggregation = (expression: Node): boolean =>
  isExpression(expression, 'count-entry-references', 'aggregate-entry-references-to-number')

/** Undefined for a node that is none, or that asks for something unknown. */
export function findNumberAggregation(expression: Node): NumberAggregation | undefined {
  if (!expression || !isNumberEntryReferencesAggregation(expression)) return undefined
  const id = expression.type === 'count-entry-references' ? 'count' : constantOf(expression.operator)
  return numberAggregations.find(each => each.id === id)
}

/** Field and filter stay; which number is meant is asked anew after a count. */
export function withNumberAggregation(expression: ExpressionNode, id: NumberAggregation['id']): ExpressionNode {
  const { references, filter, iteratee } = expression as { [part: string]: Node }
  if (id === 'count') return buildCountEntryReferencesExpression({ references, filter })
  const built = buildAggregateEntryReferencesToNumberExpression({ references, iteratee, operator: id })
  return filter ? { ...built, filter } : built
}

/** What was asked of the entries of another list goes with that list. */
export function withReferences(
  expression: ExpressionNode,
  element: ListElement,
  referencedListId: number | undefined,
): ExpressionNode {
  const isSameList = referencedListId !== undefined && getReferencedListIdFromElement(element) === referencedListId
  return {
    ...((isSameList ? expression : omit(expression, ['filter', 'iteratee'])) as ExpressionNode),
    references: buildEntryReferencesExpressionForElement({ element }),
  }
}

export const withIteratee = (expression: ExpressionNode, element: ListElement): ExpressionNode => ({
  ...expression,
  iteratee: buildEntryElementValueExpression({
    element,
    entryIdentifiers: buildReferencesIterationEntryExpression(),
  }),
})
