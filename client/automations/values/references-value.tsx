import { component, peek } from '#client/core'
import {
  buildConstantExpression,
  buildEntryReferenceArrayExpression,
  buildReferencesElementValueExpression,
  isExpression,
} from '#shared/expressions/build'
import type { ExpressionNode } from '#shared/expressions/nodes'
import { referencedListIdOf } from '#shared/expressions/reads'
import type { AutomationPlaceholders } from '../words/placeholders'
import { DataChoice } from './data-choice'
import { StaticValue } from './static-value'
import { ExpressionTypeSettings, type ValueEditorProps, ValueFrame } from './value-frame'

/** Fixed entries of the other list, or the one that a run works on. */
export const ReferencesValueEditor = component<ValueEditorProps & { data: AutomationPlaceholders }>(
  'tavrikAutomationReferencesElementValueEditor',
  ({ element$, expression$, context$, onUpdate, onRemove, data$ }) => {
    const data = peek(data$)
    const set = (references: ExpressionNode) => onUpdate(buildReferencesElementValueExpression({ references }))
    return () => {
      const element = element$.getValue()
      const expression = expression$.getValue()
      const references = expression?.references as ExpressionNode | undefined
      const isStatic = isExpression(references, 'constant')
      const [chosen] = (references?.values ?? []) as readonly ExpressionNode[]
      return (
        <ValueFrame
          element={element}
          onRemove={onRemove}
          kind={
            <ExpressionTypeSettings
              isStatic={isStatic}
              onChange={toStatic =>
                set(toStatic ? buildConstantExpression([]) : buildEntryReferenceArrayExpression([]))
              }
            />
          }
        >
          {isStatic ? (
            <StaticValue element={element} expression={expression} onUpdate={onUpdate} />
          ) : (
            <DataChoice
              expression={chosen}
              context={context$.getValue()}
              describe={data.getEntryExpressionPlaceholder}
              offer={context => data.findEntries(context, referencedListIdOf(element) ?? Number.NaN)}
              onChange={entry => set(buildEntryReferenceArrayExpression([entry]))}
            />
          )}
        </ValueFrame>
      )
    }
  },
)
