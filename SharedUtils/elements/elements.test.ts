/*
 * Runs `canTakeValuesOf` over pairs of fields, one row per rule: same type, one currency at most,
 * the same linked list, and no values for a field that works out its own. The fields are built
 * once and spread where a case needs a variation.
 */
import { expect, test } from 'vitest'
import type { ElementData, ListElement } from '#contract/lists'
import { aField } from '../entries/testing'
import { canTakeValuesOf } from './elements'

const sum = aField('Number', 'sum', { name: 'Sum' })
/**
 * Even an empty sum counts as a formula, since `hasFormula` only asks whether an expression is
 * there.
 */
const workedOut = { formulaData: { expression: { $add: [] } } } as Partial<ListElement>
const inCurrency = (code: string) =>
  aField('Number', code, { elementData: { format: { name: 'currency' }, currencyFormat: { code } } as ElementData })
/**
 * A field without this setting counts as leading to null, which differs from 'clients'.
 */
const toClients = { elementData: { childListUUID: 'clients' } } as Partial<ListElement>

test.each([
  ['a number goes to another number', sum, aField('Number', 'amount'), true],
  ['an amount goes to its own currency', inCurrency('EUR'), inCurrency('EUR'), true],
  ['an amount goes to no other currency', inCurrency('EUR'), inCurrency('USD'), false],
  ['a number can become an amount', sum, inCurrency('USD'), true],
  ['a number goes to no text', sum, aField('Textfield', 'sum'), false],
  ['a number would be gone where another is worked out', sum, aField('Number', 'amount', workedOut), false],
  ['so it would under the same name', sum, aField('Number', 'other', { name: 'Sum', ...workedOut }), false],
  ['a result stays as a number', { ...sum, ...workedOut }, aField('Number', 'amount'), true],
  [
    'a result follows anew from the same fields',
    aField('Number', 'a', { name: 'Sum', ...workedOut }),
    aField('Number', 'b', { name: 'sum', ...workedOut }),
    true,
  ],
  ['a result goes to no other one', { ...sum, ...workedOut }, aField('Number', 'tax', workedOut), false],
  [
    'links go where the same list is meant',
    aField('References', 'a', toClients),
    aField('References', 'b', toClients),
    true,
  ],
  ['links go to no field for another list', aField('References', 'a', toClients), aField('References', 'b'), false],
])('%s', (_case, own, other, expected) => {
  // The table names the giving field first, the function takes the receiving one first.
  expect(canTakeValuesOf(other, own)).toBe(expected)
})
