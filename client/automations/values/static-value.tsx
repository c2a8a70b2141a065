import { isEqual, mapValues, omit, pick } from 'es-toolkit'
import { FieldInput, type FieldValue } from '#client/controls'
import { component, ObservableValue, peek } from '#client/core'
import type { ListElement } from '#contract/lists'
import { buildEntryPrototypeElementValueForElement } from '#shared/automations/build'
import { typeNameOf } from '#shared/entries/rules'
import { buildConstantExpression } from '#shared/expressions/build'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'

const readOperands = (node: ExpressionNode) => mapValues(omit(node, ['type']), constantOf) as FieldValue
/** The operands of a fixed value, with what stands for nothing. */
function operandsOf(element: ListElement): FieldValue {
  const nothing = readOperands(buildEntryPrototypeElementValueForElement(element).value)
  return typeNameOf(element) === 'Date' ? { ...nothing, hasTime: false } : nothing
}

function readValue(node: ExpressionNode | null | undefined): FieldValue {
  const value = node ? readOperands(node) : {}
  // Where there is no date yet, whoever chooses one says whether it has a time.
  return value.date === null ? { ...value, hasTime: null } : value
}

function writeValue(element: ListElement, value: FieldValue): ExpressionNode {
  const written = mapValues({ ...operandsOf(element) }, (nothing, key) =>
    buildConstantExpression(value[key as keyof FieldValue] ?? nothing),
  )
  const type = `${typeNameOf(element).toLowerCase()}-element-value` as ExpressionNode['type']
  return { type, ...written }
}

interface StaticValueProps {
  element: ListElement
  expression: ExpressionNode | null | undefined
  onUpdate: (value: ExpressionNode) => void
}

/** A value that is the same in each run, edited as everywhere else. */
export const StaticValue = component<StaticValueProps>(
  'tavrikAutomationStaticValue',
  ({ element$, expression$, onUpdate }, scope) => {
    const keys = Object.keys(operandsOf(peek(element$))) as (keyof FieldValue)[]
    const value$ = ObservableValue(readValue(peek(expression$)))
    scope.own(
      expression$.onChange(node => {
        const next = readValue(node)
        if (!isEqual(pick(next, keys), pick(peek(value$), keys))) value$.setValue(next)
      }),
    )
    const take = (value: FieldValue) => {
      const node = writeValue(peek(element$), value)
      if (!isEqual(node, peek(expression$))) onUpdate(node)
    }
    return () => <FieldInput element$={element$} value$={value$} label={element$.getValue().name} onChange={take} />
  },
)
