import { component, type Observable, peek, text } from '#client/core'
import { Icon } from '#client/ui'
import { isExpression } from '#shared/expressions/build'
import type { ExpressionNode } from '#shared/expressions/nodes'
import type { ExpressionHost } from '../placeholder'
import { type EditorLook, ExpressionEditor } from './expression-editor'
import { convertDocumentToTemplateExpression, convertTemplateExpressionToDocument } from './template-document'

// biome-ignore lint/suspicious/noExplicitAny: see ExpressionEditor
export interface TemplateExpressionEditorProps extends ExpressionHost<any>, EditorLook {
  /**
   * A template: `getTemplateExpression` makes an empty one. It is read when the editor opens; from then on the editor
   * holds the text.
   */
  expression$: Observable<ExpressionNode | null | undefined>
  /** Hears of each of the user's own changes at once. */
  onChange: (expression: ExpressionNode) => void
}

/** A text with values in it, which are filled in when it is worked out. */
export const TemplateExpressionEditor = component<TemplateExpressionEditorProps>(
  'tavrikTemplateExpressionEditor',
  props => {
    const expression = peek(props.expression$)
    if (!isExpression(expression, 'template'))
      return () => (
        <p class="tavrik-expression-invalid ui-field__error">
          <Icon name="alert-triangle" />
          {text('EXPRESSION_PLACEHOLDER_INVALID_EXPRESSION_TITLE')}
        </p>
      )
    const document = convertTemplateExpressionToDocument(expression)
    return () => (
      <ExpressionEditor
        context$={props.context$}
        getPlaceholder={props.getPlaceholder}
        selectPlaceholderDialog={props.selectPlaceholderDialog}
        label={props.label$.getValue()}
        hint={props.hint$.getValue()}
        isCompact={props.isCompact$.getValue()}
        isDisabled={props.isDisabled$.getValue()}
        autofocus={props.autofocus$.getValue()}
        mentionsIn={props.mentionsIn$.getValue()}
        document={document}
        emptyMessage={text('CONTROLS.TEXTFIELD.ENTER_A_TEXT')}
        onDocument={changed => props.onChange(convertDocumentToTemplateExpression(changed))}
      />
    )
  },
)
