import { isEqual } from 'es-toolkit'
import { component, getLanguage, ObservableValue, peek, text } from '#client/core'
import { NumberInput, Select } from '#client/ui'
import {
  buildAutomationTriggerTimestampDateElementExpression,
  buildEmptyDateElementExpression,
} from '#shared/automations/build'
import { nameDurationUnit } from '#shared/dates/durations'
import {
  buildAddDurationToDateElementValueExpression,
  buildConstantExpression,
  isExpression,
} from '#shared/expressions/build'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'
import type { AutomationPlaceholders } from '../words/placeholders'
import { DataChoice } from './data-choice'
import { StaticValue } from './static-value'
import { ExpressionTypeSettings, type ValueEditorProps, ValueFrame } from './value-frame'

type Node = ExpressionNode | null | undefined
interface Offset {
  /** Never 0: then there is none. */
  amount: number
  unit: string
}
const units = ['day', 'week', 'month', 'year'] as const

const isMoved = (node: Node) => isExpression(node, 'add-duration-to-date-element-value')
const sourceOf = (node: Node) => (isMoved(node) ? (node?.value as Node) : node)
const offsetOf = (node: Node) => (isMoved(node) ? (constantOf(node?.duration) as Offset | undefined) : undefined)

/** A date that only a run knows is fixed nowhere; all others are. */
export const isStaticDate = (node: Node): boolean =>
  !node || (isExpression(node, 'date-element-value') && (!node.date || isExpression(node.date, 'constant')))

/** Moves the date of a run. Offsets never nest, and one of 0 goes. */
export function withOffset(node: ExpressionNode, offset: Offset): ExpressionNode {
  const source = sourceOf(node) as ExpressionNode
  if (offset.amount === 0) return source
  return buildAddDurationToDateElementValueExpression({ value: source, duration: buildConstantExpression(offset) })
}

/** A fixed date, or one of the run: the time of the trigger or a date of an entry, moved by some days. */
export const DateValueEditor = component<ValueEditorProps & { data: AutomationPlaceholders }>(
  'tavrikAutomationDateElementValueEditor',
  props => {
    const { element$, expression$, context$, onUpdate, onRemove, data$ } = props
    const data = peek(data$)
    // Dates that tasks are due at are days, unless somebody gives them a time.
    const hasTime = peek(element$).resourceRole !== 'dueDate'
    const buildTime = () => buildAutomationTriggerTimestampDateElementExpression({ hasTime })
    const amount$ = ObservableValue<number | null>(offsetOf(peek(expression$))?.amount ?? 0)

    const update = (node: ExpressionNode) => {
      if (!isEqual(node, peek(expression$))) onUpdate(node)
    }
    const readUnit = () => units.find(unit => unit === offsetOf(expression$.getValue())?.unit) ?? 'day'
    const move = (offset: Offset) => update(withOffset(peek(expression$) as ExpressionNode, offset))
    const setAmount = (typed: number | null) => move({ amount: Math.trunc(typed ?? 0), unit: readUnit() })
    function setUnit(unit: string): void {
      const amount = offsetOf(peek(expression$))?.amount ?? 1
      amount$.setValue(amount)
      move({ amount, unit })
    }
    function setSource(source: ExpressionNode): void {
      const offset = offsetOf(peek(expression$))
      update(offset ? withOffset(source, offset) : source)
    }
    function switchKind(isStatic: boolean): void {
      amount$.setValue(0)
      onUpdate(isStatic ? buildEmptyDateElementExpression() : buildTime())
    }

    return () => {
      const expression = expression$.getValue()
      const isStatic = isStaticDate(expression)
      return (
        <ValueFrame
          element={element$.getValue()}
          onRemove={onRemove}
          kind={<ExpressionTypeSettings isStatic={isStatic} onChange={switchKind} />}
        >
          {isStatic ? (
            <StaticValue element={element$.getValue()} expression={expression} onUpdate={onUpdate} />
          ) : (
            <div class="tavrik-automation-value__line">
              <DataChoice
                expression={sourceOf(expression)}
                context={context$.getValue()}
                describe={data.getDateElementExpressionPlaceholder}
                offer={context => data.findDates(context, buildTime())}
                onChange={setSource}
              />
              <span class="tavrik-automation-value__amount">
                <NumberInput
                  value$={amount$}
                  label={text('AUTOMATIONS.MOVED_BY')}
                  // While a minus stands alone, nothing is meant yet.
                  onChange={typed => typed !== null && setAmount(typed)}
                  onCommit={typed => {
                    setAmount(typed)
                    amount$.setValue(Math.trunc(typed ?? 0))
                  }}
                />
              </span>
              <span class="tavrik-automation-value__unit">
                <Select
                  value={readUnit()}
                  onChange={setUnit}
                  label={text('AUTOMATIONS.MOVED_UNIT')}
                  options={units.map(unit => ({
                    value: unit as string,
                    title: nameDurationUnit(unit, amount$.getValue() ?? 0, getLanguage()),
                  }))}
                />
              </span>
            </div>
          )}
        </ValueFrame>
      )
    }
  },
)
