/*
 * Checks that each type option that builds a starting expression is recognised as that same option
 * by describeElementType once the expression is stored in a field.
 */
import { expect, test } from 'vitest'
import { aField } from '#shared/entries/testing'
import { describeElementType, getElementTypeOptions } from './element-types'

test.each(getElementTypeOptions().filter(({ buildFormula }) => buildFormula))(
  'a field made as $type is still one when its settings are opened again',
  ({ type, elementcategory, buildFormula }) => {
    const formulaData = { expression: buildFormula?.() }
    expect(describeElementType(aField(elementcategory.name, 'field', { formulaData })).type).toBe(type)
  },
)
