import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Field, Form, makeForm, Select } from '#client/ui'
import {
  buildConstantExpression,
  buildReferencesIterationEntryExpression,
  buildTemplateExpression,
  getTemplateExpression,
} from '#shared/expressions/build'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'
import { TemplateExpressionEditor } from '../editor/template-expression-editor'
import { makeTextFormulaHost } from './formula-host'
import { followReferences, SelectEntryReferencesElementRow, SelectEntryReferencesFilterRow } from './references-rows'

const separators = [
  { value: '\n', title: 'CSV_DELIMITERS.NEW_LINE' },
  { value: ', ', title: 'CSV_DELIMITERS.COMMA' },
  { value: ' ', title: 'CSV_DELIMITERS.SPACE' },
  { value: ' — ', title: 'CSV_DELIMITERS.DASH' },
  { value: ':', title: 'CSV_DELIMITERS.COLON' },
] as const

interface FormatEntryReferencesInput {
  expression: ExpressionNode
  /** The list whose field gets the formula. */
  listId: number
}

/** The entries to which one refers, as a text: what is written of each, and what stands between them. */
export const FormatEntryReferencesExpressionDialog = defineDialog<FormatEntryReferencesInput, ExpressionNode>(
  'FormatEntryReferencesExpressionDialog',
  { mode: 'modal', size: 'medium', isForm: true, submitOnEnter: ({ event }) => event.ctrlKey || event.metaKey },
  (props, scope, $dialog) => {
    const expression$ = ObservableValue(peek(props.expression$))
    const { listId$ } = props
    const followed = followReferences(scope, { expression$, listId$ })
    const { referencedListId$, referencedElements$ } = followed
    const host = makeTextFormulaHost(scope, {
      listId$: referencedListId$,
      entryIdentifiers: buildReferencesIterationEntryExpression(),
    })
    const iteratee$ = scope.ComputedObservableValue(() =>
      getTemplateExpression(expression$.getValue().iteratee as ExpressionNode | undefined),
    )
    const change = (part: string, node: ExpressionNode) => expression$.setValue({ ...peek(expression$), [part]: node })

    /** With no text of each, nothing would be written at all. */
    const begun$ = ObservableValue(0)
    let isNewList = true
    const placeholders = scope.service('ExpressionPlaceholderService')
    scope.own(
      referencedElements$.stream(elements => {
        const isFirstSight = isNewList
        isNewList = !elements
        if (!isFirstSight) return
        const { values } = getTemplateExpression(peek(expression$).iteratee as ExpressionNode | undefined)
        const element = elements?.find(({ isPrimary }) => isPrimary)
        if (!element || (values as readonly unknown[]).length) return
        const entryIdentifiers = buildReferencesIterationEntryExpression()
        const title = placeholders.getTemplatePlaceholderExpressionForElement({ element, entryIdentifiers })
        if (!title) return
        change('iteratee', buildTemplateExpression([title]))
        begun$.setValue(peek(begun$) + 1)
      }),
    )
    const form = makeForm(scope)
    $dialog.onSubmit(resolve => {
      if (form.check()) resolve(peek(expression$))
    })

    function renderSeparator() {
      const stored = String(constantOf(expression$.getValue().separator) ?? '')
      const known = separators.map(({ value, title }) => ({ value: value as string, title: text(title) }))
      const isKnown = known.some(({ value }) => value === stored)
      return (
        <Field label={text('DELIMITER')}>
          <Select
            value={stored}
            options={isKnown ? known : [...known, { value: stored, title: text('PROFILE.OFFLINE.UNKNOWN') }]}
            onChange={value => change('separator', buildConstantExpression(value))}
          />
        </Field>
      )
    }
    return () => (
      <>
        <DialogHeader title={text('FORMULA_EXPRESSIONS.FORMAT_ENTRY_REFERENCES')} submit={text('BUTTONS.OK')} />
        <DialogContent>
          <Form of={form}>
            <SelectEntryReferencesElementRow expression$={expression$} listId$={listId$} followed={followed} />
            {referencedListId$.getValue() && (
              <Field label={text('EXPRESSIONS.TEXT_OF_EACH')}>
                <TemplateExpressionEditor
                  // What was written of the entries of another list is gone with it.
                  key={`${referencedListId$.getValue()} ${begun$.getValue()}`}
                  {...host}
                  label={text('EXPRESSIONS.TEXT_OF_EACH')}
                  expression$={iteratee$}
                  onChange={iteratee => change('iteratee', iteratee)}
                />
              </Field>
            )}
            {renderSeparator()}
            <SelectEntryReferencesFilterRow expression$={expression$} listId$={listId$} followed={followed} />
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    FormatEntryReferencesExpressionDialog: typeof FormatEntryReferencesExpressionDialog
  }
}
