/*
 * Checks formulas from the builder functions through to their results, with small lists and
 * entries held in memory. The first test asks which fields give away a hidden one, and so looks at
 * the expressions alone. The others hand a built expression, an entry and a hand-made data object
 * to `evaluateFormula` and compare the stored keys. Uuids double as readable names, so a key such
 * as `below_number` shows the field it belongs to.
 */
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import { decimalFormats } from '../formats/numbers'
import {
  buildAggregateEntryReferencesToNumberExpression,
  buildConstantExpression,
  buildEntryElementValueExpression,
  buildFormatTextElementValueExpression,
  buildFormulaIterationEntryExpression,
  buildNumberElementValueExpression,
  buildReferencesIterationEntryExpression,
  buildSubtractNumbersExpression,
  buildTemplateExpression,
  buildTextfieldElementValueExpression,
} from './build'
import { evaluateFormula } from './evaluate'
import { findTellingElements } from './formulas'
import type { ExpressionNode } from './nodes'

/**
 * A field has a formula only if `number` is given. That matters to the results, since an empty
 * field counts as 0 without a formula and as not worked out with one.
 */
const field = (uuid: string, type: FieldTypeName, number?: ExpressionNode) => {
  const formulaData = number && { expression: buildNumberElementValueExpression({ number }) }
  return { uuid, name: uuid, listId: 1, elementcategory: elementcategoriesByName[type].id, formulaData } as ListElement
}
const own = buildFormulaIterationEntryExpression()
/**
 * Names a field of the formula's own entry unless another entry node is passed, as the iteratees
 * do.
 */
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
  // Returns uuids in the order of `elements`, which the expected arrays depend on.
  const find = (...hidden: string[]) => findTellingElements(new Set(hidden), elements).map(({ uuid }) => uuid)
  // `price` reads only `cost`, so it is found by way of it. With `cost` hidden as well, `cost` is
  // no longer listed but `price` still is.
  expect([find('salary'), find('salary', 'cost'), find('hours'), find()]).toEqual([
    ['cost', 'price', 'total'],
    ['price', 'total'],
    ['time'],
    [],
  ])
})

test.each([
  ['plain', 'Order milk\nOrder eggs\n• first\n• second\nthe plan (https://example.org/plan)'],
  [
    'html',
    '<p>Order milk</p><p>Order eggs</p><ul><li><p>first</p></li><li><p>second</p></li></ul><p><a href="https://example.org/plan">the plan</a></p>',
  ],
] as const)('notes that go into a %s text keep their lines, lists and links', (textType, expected) => {
  const notes = field('notes', 'Textfield')
  const html =
    '<p>Order milk</p><p>Order eggs</p><ul><li><p>first</p></li><li><p>second</p></li></ul><p><a href="https://example.org/plan">the plan</a></p>'
  const expression = buildTextfieldElementValueExpression({
    text: buildTemplateExpression([buildFormatTextElementValueExpression({ value: held('notes') })]),
    textType: buildConstantExpression(textType),
  })
  // The notes are stored as HTML in both cases; only the type of the target text differs.
  const entry = { listId: 1, uuid: 'one', notes_text: html, notes_textType: 'html' } as unknown as ListEntry
  const data = {
    fields: () => ({ notes }),
    entries: () => undefined,
    matching: () => () => true,
    decimalFormat: decimalFormats.DECIMAL_POINT,
  }
  expect(evaluateFormula(field('copy', 'Textfield'), expression, entry, data)).toMatchObject({ copy_text: expected })
})

/**
 * The entry below holds no tasks, so `min` has no numbers and gives null. Such a null is no empty
 * field, and the subtraction fails instead of counting it as 0.
 */
const least = buildAggregateEntryReferencesToNumberExpression({
  references: held('tasks'),
  operator: 'min',
  iteratee: held('hours', buildReferencesIterationEntryExpression()),
})
test.each([
  ['what people left empty', held('hours'), 90],
  ['what another formula could not work out', held('rate'), null],
  ['the least of no entries', least, null],
  ['a field that is gone', held('gone'), null],
])('90 less %s', (_case, subtrahend, expected) => {
  const fields = {
    hours: field('hours', 'Number'),
    tasks: field('tasks', 'Subentries'),
    rate: field('rate', 'Number', held('hours')),
  }
  // The entry holds no values, and the Map has no entries to refer to. The four cases thus differ
  // only in why the subtrahend is missing.
  const data = {
    fields: () => fields,
    entries: () => new Map(),
    matching: () => () => true,
    decimalFormat: decimalFormats.DECIMAL_POINT,
  }
  const number = buildSubtractNumbersExpression({ minuend: buildConstantExpression(90), subtrahend })
  const entry = { listId: 1, uuid: 'one' } as unknown as ListEntry
  const values = evaluateFormula(field('below', 'Number'), buildNumberElementValueExpression({ number }), entry, data)
  expect(values).toEqual({ below_number: expected })
})
