import { Choice } from '#client/controls'
import { component, type Observable, peek, text } from '#client/core'
import type { ExpressionPlaceholder, PlaceholderGroup } from '#client/expressions'
import { classes, Icon, iconOf } from '#client/ui'
import type { ExpressionContext } from '#shared/automations/build'
import type { ExpressionNode } from '#shared/expressions/nodes'

interface DataChoiceProps {
  expression: ExpressionNode | null | undefined
  context: ExpressionContext
  /** What the chosen data is called. */
  describe: (given: { context: ExpressionContext; expression: ExpressionNode }) => Promise<ExpressionPlaceholder>
  /** What there is to choose from. */
  offer: (context: ExpressionContext) => Promise<readonly PlaceholderGroup[]>
  onChange: (expression: ExpressionNode) => void
}

/** One piece of data that only a run knows, chosen out of all that there is. */
export const DataChoice = component<DataChoiceProps>('tavrikAutomationDataChoice', (props, scope) => {
  const { expression$, context$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const placeholder$ = scope.AsyncComputedObservableValue(
    [expression$ as Observable<ExpressionNode | null | undefined>, context$ as Observable<ExpressionContext>],
    async (expression, context): Promise<ExpressionPlaceholder | undefined> =>
      expression ? props.describe({ context, expression }) : undefined,
    undefined,
  )
  const opens = () =>
    dialogs.createDialog('SelectExpressionPlaceholderDialog', {
      title: text('AUTOMATION_USE_DATA_FROM'),
      getPlaceholderGroups: () => props.offer(peek(context$)),
    })
  return () => {
    const placeholder = placeholder$.getValue()
    const isChosen = Boolean(expression$.getValue())
    const icon = iconOf(placeholder?.icon)
    return (
      <Choice opens={opens} onResult={props.onChange}>
        {isChosen ? (
          <span
            class={classes('tavrik-run-data', placeholder && !placeholder.expression && 'tavrik-run-data--invalid')}
          >
            {icon && <Icon name={icon} />}
            <span class="ui-truncate" dir="auto">
              {placeholder?.title ?? '…'}
            </span>
          </span>
        ) : (
          <span class="ui-muted">{text('AUTOMATIONS.CHOOSE')}</span>
        )}
      </Choice>
    )
  }
})
