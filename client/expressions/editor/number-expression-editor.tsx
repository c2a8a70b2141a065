import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import { fieldAround } from '#client/ui'
import type { ExpressionNode } from '#shared/expressions/nodes'
import { type DecimalFormat, decimalFormats } from '#shared/formats/numbers'
import type { ExpressionHost } from '../placeholder'
import type { EditorNode } from './editor-document'
import { type EditorLook, ExpressionEditor } from './expression-editor'
import {
  convertDocumentToNumberExpression,
  convertNumberExpressionToDocument,
  type SyntaxProblem,
} from './number-document'

// biome-ignore lint/suspicious/noExplicitAny: see ExpressionEditor
export interface NumberExpressionEditorProps extends ExpressionHost<any>, EditorLook {
  /** Read when the editor opens; from then on the editor holds the text. */
  expression$: Observable<ExpressionNode | null | undefined>
  /** Null while there is no formula, or none that can be read. */
  onChange: (expression: ExpressionNode | null) => void
}

function describe(problem: SyntaxProblem, decimalFormat: DecimalFormat): string {
  switch (problem.name) {
    case 'unexpectedCharacter':
      // Read as decimals, "1.500" of somebody who writes 1500 so would be 1.5.
      if ('.,'.includes(problem.character))
        return text('EXPRESSIONS.WRITE_DECIMALS', {
          example: decimalFormat === decimalFormats.DECIMAL_COMMA ? '1,5' : '1.5',
        })
      return /\p{L}/u.test(problem.character)
        ? text('EXPRESSIONS.FIELDS_ARE_INSERTED', { insert: text('EXPRESSIONS.INSERT') })
        : text('EXPRESSIONS.UNEXPECTED_CHARACTER', { character: problem.character })
    case 'missingBracket':
      return text('EXPRESSIONS.MISSING_BRACKET')
    case 'unexpectedEnd':
      return text('EXPRESSIONS.UNEXPECTED_END')
    case 'missingOperator':
      return text('EXPRESSIONS.MISSING_OPERATOR')
    case 'tooLong':
      return text('EXPRESSIONS.TOO_LONG')
  }
}

/** Arithmetic with values. The field around it says what can't be read, once somebody tries to save. */
export const NumberExpressionEditor = component<NumberExpressionEditorProps>(
  'tavrikNumberExpressionEditor',
  (props, scope) => {
    const { decimalFormat } = peek(scope.service('AuthenticationService').userSettings$)
    const problem$ = ObservableValue<SyntaxProblem | undefined>(undefined)
    fieldAround(scope)?.follow({
      problem$: scope.ComputedObservableValue(() => {
        const problem = problem$.getValue()
        return problem && describe(problem, decimalFormat)
      }),
    })
    const document = convertNumberExpressionToDocument(peek(props.expression$), decimalFormat)
    function take(changed: EditorNode): void {
      const result = convertDocumentToNumberExpression(changed, decimalFormat)
      problem$.setValue('problem' in result ? result.problem : undefined)
      props.onChange('problem' in result ? null : result.expression)
    }
    return () => (
      <ExpressionEditor
        context$={props.context$}
        getPlaceholder={props.getPlaceholder}
        selectPlaceholderDialog={props.selectPlaceholderDialog}
        label={props.label$.getValue()}
        hint={props.hint$.getValue() ?? text('EXPRESSIONS.ARITHMETIC_HINT')}
        isArithmetic
        isCompact={props.isCompact$.getValue()}
        isDisabled={props.isDisabled$.getValue()}
        document={document}
        emptyMessage={text('CONTROLS.NUMBER.ENTER_A_NUMBER')}
        onDocument={take}
      />
    )
  },
)
