/**
 * Texts and numbers that are worked out from data: the editors in which people write them, with the data as chips.
 * Formulas and automations are their hosts. A host says what its chips mean and which data there is:
 *
 *     <TemplateExpressionEditor
 *       label={text('COMMENT')}
 *       expression$={message$}
 *       onChange={setMessage}
 *       context$={context$}
 *       getPlaceholder={({ context, expression }) => describeChip(context, expression)}
 *       selectPlaceholderDialog={({ context }) =>
 *         dialogs.createDialog('SelectExpressionPlaceholderDialog', { getPlaceholderGroups: () => findData(context) })}
 *     />
 *
 * Trees are built and read with `#shared/expressions/build`; `#shared/expressions/nodes` says what may stand where.
 */
import type texts from '#localization/en/expressions.json'

export { NumberExpressionEditor, type NumberExpressionEditorProps } from './editor/number-expression-editor'
export { TemplateExpressionEditor, type TemplateExpressionEditorProps } from './editor/template-expression-editor'
export type { ExpressionHost, ExpressionPlaceholder, PlaceholderGroup, PlaceholderOption } from './placeholder'
export {
  type ExpressionPlaceholderService,
  isCategoriesElement,
  isDateElement,
  isNumberElement,
  isPlaceholderValid,
  isTextfieldElement,
} from './placeholder-service'

declare module '#client/core' {
  interface Texts extends ExpressionTexts {}
}
type ExpressionTexts = typeof texts
