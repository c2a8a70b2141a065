import { expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import {
  buildAggregateEntryReferencesToNumberExpression,
  buildEntryElementValueExpression,
  buildFormulaIterationEntryExpression,
  buildNumberElementValueExpression,
  buildReferencesIterationEntryExpression,
} from './build'
import { findTellingElements } from './formulas'
import type { ExpressionNode } from './nodes'

const field = (uuid: string, type: FieldTypeName, number?: ExpressionNode) => {
  const formulaData = number && { expression: buildNumberElementValueExpression({ number }) }
  return { uuid, name: uuid, listId: 1, elementcategory: elementcategoriesByName[type].id, formulaData } as ListElement
}
const own = buildFormulaIterationEntryExpression()
const held = (uuid: string, entryIdentifiers = own) =>
  buildEntryElementValueExpression({ element: { uuid }, entryIdentifiers })

test('what is worked out from a hidden field tells of it, also by way of others and of subentries', () => {
  const total = buildAggregateEntryReferencesToNumberExpression({
    references: held('tasks'),
    operator: 'sum',
    iteratee: held('salary', buildReferencesIterationEntryExpression()),
  })
  const elements = [
    field('salary', 'Number'),
    field('hours', 'Number'),
    field('tasks', 'Subentries'),
    field('cost', 'Number', held('salary')),
    field('price', 'Number', held('cost')),
    field('total', 'Number', total),
    field('time', 'Number', held('hours')),
  ]
  const find = (...hidden: string[]) => findTellingElements(new Set(hidden), elements).map(({ uuid }) => uuid)
  expect([find('salary'), find('salary', 'cost'), find('hours'), find()]).toEqual([
    ['cost', 'price', 'total'],
    ['price', 'total'],
    ['time'],
    [],
  ])
})
