import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Form, makeForm } from '#client/ui'
import type { ExpressionNode } from '#shared/expressions/nodes'
import { NumberEntryReferencesAggregationSettings } from './references-rows'

interface ReferencesInput {
  expression: ExpressionNode
  /** The list whose field gets the formula. */
  listId: number
}

/** A number from all entries to which one refers, as it stands in a formula. */
export const NumberEntryReferencesAggregationDialog = defineDialog<ReferencesInput, ExpressionNode>(
  'NumberEntryReferencesAggregationDialog',
  { mode: 'modal', size: 'small', isForm: true },
  (props, scope, $dialog) => {
    const expression$ = ObservableValue(peek(props.expression$))
    const form = makeForm(scope)
    $dialog.onSubmit(resolve => {
      if (form.check()) resolve(peek(expression$))
    })
    return () => (
      <>
        <DialogHeader title={text('ELEMENT_SETTINGS.AGGREGATION')} submit={text('BUTTONS.OK')} />
        <DialogContent>
          <Form of={form}>
            <NumberEntryReferencesAggregationSettings expression$={expression$} listId$={props.listId$} />
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    NumberEntryReferencesAggregationDialog: typeof NumberEntryReferencesAggregationDialog
  }
}
