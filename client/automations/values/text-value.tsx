import { component, peek, text } from '#client/core'
import { TemplateExpressionEditor, type TemplateExpressionEditorProps } from '#client/expressions'
import type { ExpressionContext } from '#shared/automations/build'
import {
  buildLinkElementValueExpression,
  buildTextfieldElementValueExpression,
  getTemplateExpression,
} from '#shared/expressions/build'
import type { ExpressionNode } from '#shared/expressions/nodes'
import type { AutomationPlaceholders } from '../words/placeholders'
import { type ValueEditorProps, ValueFrame } from './value-frame'

interface AutomationTextProps {
  label: string
  /** A template; without one the text is empty. */
  expression: ExpressionNode | null | undefined
  context: ExpressionContext
  data: AutomationPlaceholders
  isCompact?: boolean
  autofocus?: boolean
  mentionsIn?: TemplateExpressionEditorProps['mentionsIn']
  onChange: (template: ExpressionNode) => void
}

/** A text in which data of the run can stand. */
export const AutomationTemplateExpressionEditor = component<AutomationTextProps>(
  'tavrikAutomationTemplateExpressionEditor',
  ({ label$, expression$, context$, data$, isCompact$, autofocus$, mentionsIn$, onChange }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const data = peek(data$)
    const template$ = scope.ComputedObservableValue(() => getTemplateExpression(expression$.getValue()))
    return () => (
      <TemplateExpressionEditor
        label={label$.getValue()}
        isCompact={isCompact$.getValue()}
        autofocus={autofocus$.getValue()}
        mentionsIn={mentionsIn$.getValue()}
        expression$={template$}
        onChange={onChange}
        context$={context$}
        getPlaceholder={data.getTemplateExpressionPlaceholder}
        selectPlaceholderDialog={({ context }: { context: ExpressionContext }) =>
          dialogs.createDialog('SelectExpressionPlaceholderDialog', {
            title: text('AUTOMATION_USE_DATA_FROM'),
            getPlaceholderGroups: () => data.findTexts(context),
          })
        }
      />
    )
  },
)

/** What a text or a link is set to. Changed, a text is always a plain one. */
export const TextValueEditor = component<ValueEditorProps & { data: AutomationPlaceholders; operand: 'text' | 'link' }>(
  'tavrikAutomationTextfieldElementValueEditor',
  ({ element$, expression$, context$, onUpdate, onRemove, data$, operand$ }) => {
    const operand = peek(operand$)
    const update = (template: ExpressionNode) =>
      onUpdate(
        operand === 'text'
          ? buildTextfieldElementValueExpression({ text: template })
          : buildLinkElementValueExpression({ link: template }),
      )
    return () => (
      <ValueFrame element={element$.getValue()} onRemove={onRemove}>
        <AutomationTemplateExpressionEditor
          label={element$.getValue().name}
          expression={expression$.getValue()?.[operand] as ExpressionNode | undefined}
          context={context$.getValue()}
          data={peek(data$)}
          isCompact
          onChange={update}
        />
      </ValueFrame>
    )
  },
)
