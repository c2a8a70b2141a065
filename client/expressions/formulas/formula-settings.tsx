/** The formula of a field, in the settings of that field. Nothing is saved here: the dialog around it does that. */
import { isEqual, keyBy } from 'es-toolkit'
import { ElementSettings } from '#client/controls'
import { component, type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { Field, Select } from '#client/ui'
import type { ElementData, List, ListElement } from '#contract/lists'
import { type TextType, textTypes } from '#shared/constants/data-model/fields'
import { typeNameOf } from '#shared/entries/rules'
import {
  buildAggregateEntryReferencesToCategoriesExpression,
  buildCategoriesElementValueExpression,
  buildConstantExpression,
  buildCountEntryReferencesExpression,
  buildNumberElementValueExpression,
  buildTextfieldElementValueExpression,
  getTemplateExpression,
  isExpression,
} from '#shared/expressions/build'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'
import { readExpression } from '#shared/expressions/reads'
import type { NumberFormatName } from '#shared/formats/numbers'
import { NumberExpressionEditor } from '../editor/number-expression-editor'
import { TemplateExpressionEditor } from '../editor/template-expression-editor'
import { followElements } from './follow-elements'
import { makeNumberFormulaHost, makeTextFormulaHost } from './formula-host'
import {
  CategoriesEntryReferencesAggregationSettings,
  NumberEntryReferencesAggregationSettings,
} from './references-rows'

export interface FormulaSettingsProps {
  list$: Observable<List>
  /** The working copy of the field. */
  element$: ObservableValue<ListElement>
  isReadOnly?: boolean
  /** For a field that is nothing but one number from other entries. */
  isAggregation?: boolean
}

type Node = ExpressionNode | undefined

const readFormula = ({ formulaData }: ListElement): Node =>
  (formulaData as { expression?: ExpressionNode } | null | undefined)?.expression
const writeFormula = (element$: ObservableValue<ListElement>, expression: ExpressionNode) =>
  element$.setValue({ ...peek(element$), formulaData: { expression } })
const placeOf = (element$: Observable<ListElement>) => {
  const { listId, uuid } = peek(element$)
  return { listId$: ObservableValue(listId), elementUUID: uuid }
}

/**
 * What the server would refuse, such as a chip from a formula of another kind. A formula that nobody has changed is left
 * alone: its fields may have gone since.
 */
function followProblem(scope: Scope, element$: Observable<ListElement>): Observable<string | undefined> {
  const { listId } = peek(element$)
  const elements$ = followElements(scope, ObservableValue(listId))
  const stored = readFormula(peek(element$))
  return scope.ComputedObservableValue(() => {
    const element = element$.getValue()
    const formula = readFormula(element)
    const fields = keyBy(elements$.getValue() ?? [], ({ uuid }) => uuid)
    if (isEqual(formula, stored)) return undefined
    try {
      readExpression(formula, element, id => (id === listId ? fields : undefined))
      return undefined
    } catch {
      return text('EXPRESSIONS.DOES_NOT_FIT')
    }
  })
}

const textTypeNames = {
  plain: 'RICH_TEXT_EDITOR.EDITOR_TYPES.PLAIN',
  html: 'RICH_TEXT_EDITOR.EDITOR_TYPES.HTML',
  markdown: 'RICH_TEXT_EDITOR.EDITOR_TYPES.MARKDOWN',
} as const satisfies Record<TextType, string>

const TextFormulaSettings = component<FormulaSettingsProps>(
  'tavrikTextFormulaSettings',
  ({ element$, isReadOnly$ }, scope) => {
    const host = makeTextFormulaHost(scope, placeOf(element$))
    const problem$ = followProblem(scope, element$)
    const readValue = () => {
      const formula = readFormula(element$.getValue())
      return isExpression(formula, 'textfield-element-value') ? formula : undefined
    }
    const template$ = scope.ComputedObservableValue(() => getTemplateExpression(readValue()?.text as Node))
    const change = (changes: { text?: ExpressionNode; textType?: ExpressionNode }) => {
      const { text, textType } = (readValue() ?? {}) as { text?: Node; textType?: Node }
      writeFormula(element$, buildTextfieldElementValueExpression({ text, textType, ...changes }))
    }
    return () => {
      const isReadOnly = isReadOnly$.getValue()
      const held = constantOf(readValue()?.textType)
      return (
        <>
          <Field label={text('ELEMENTCATEGORIES.FORMULA')} error={problem$.getValue()}>
            <TemplateExpressionEditor
              {...host}
              label={text('ELEMENTCATEGORIES.FORMULA')}
              hint={text('EXPRESSIONS.TEXT_HINT')}
              expression$={template$}
              onChange={template => change({ text: template })}
              isDisabled={isReadOnly}
            />
          </Field>
          <Field label={text('RICH_TEXT_EDITOR.EDITOR_TYPES.HEADING')}>
            <Select
              value={Object.values(textTypes).find(type => type === held) ?? textTypes.PLAIN}
              options={Object.values(textTypes).map(value => ({ value, title: text(textTypeNames[value]) }))}
              onChange={textType => change({ textType: buildConstantExpression(textType) })}
              isDisabled={isReadOnly}
            />
          </Field>
        </>
      )
    }
  },
)

/** How its result is written. New entries begin with that, not with a number of their own. */
const ResultFormat = ({ list$, element$, isReadOnly }: FormulaSettingsProps) => (
  <ElementSettings list$={list$} element$={element$} occasion="converting" isReadOnly={isReadOnly} />
)

const NumberFormulaSettings = component<FormulaSettingsProps>('tavrikNumberFormulaSettings', (props, scope) => {
  const { list$, element$ } = props
  const host = makeNumberFormulaHost(scope, placeOf(element$))
  const problem$ = followProblem(scope, element$)
  const number$ = scope.ComputedObservableValue(() => {
    const formula = readFormula(element$.getValue())
    return isExpression(formula, 'number-element-value') ? (formula.number as Node) : undefined
  })
  return () => {
    const isReadOnly = props.isReadOnly$.getValue()
    return (
      <>
        <ResultFormat list$={list$} element$={element$} isReadOnly={isReadOnly} />
        <Field label={text('ELEMENTCATEGORIES.FORMULA')} error={problem$.getValue()}>
          <NumberExpressionEditor
            {...host}
            label={text('ELEMENTCATEGORIES.FORMULA')}
            expression$={number$}
            onChange={number => writeFormula(element$, buildNumberElementValueExpression({ number }))}
            isDisabled={isReadOnly}
          />
        </Field>
      </>
    )
  }
})

/** A part of the formula that has settings of its own. What they change is written through. */
function editPart(
  scope: Scope,
  element$: ObservableValue<ListElement>,
  part: ExpressionNode,
  wrap: (part: ExpressionNode) => ExpressionNode,
) {
  const part$ = ObservableValue(part)
  scope.own(part$.onChange(changed => writeFormula(element$, wrap(changed))))
  return part$
}

const CategoriesFormulaSettings = component<FormulaSettingsProps>('tavrikCategoriesFormulaSettings', (props, scope) => {
  const { element$ } = props
  const formula = readFormula(peek(element$))
  const categories = isExpression(formula, 'categories-element-value') ? (formula.categories as Node) : undefined
  const expression$ = editPart(
    scope,
    element$,
    categories ?? buildAggregateEntryReferencesToCategoriesExpression(),
    part => buildCategoriesElementValueExpression({ categories: part }),
  )
  const { listId$ } = placeOf(element$)
  return () => (
    <CategoriesEntryReferencesAggregationSettings
      expression$={expression$}
      listId$={listId$}
      isReadOnly={props.isReadOnly$.getValue()}
    />
  )
})

const AggregationFormulaSettings = component<FormulaSettingsProps>(
  'tavrikAggregationFormulaSettings',
  (props, scope) => {
    const { list$, element$ } = props
    const formula = readFormula(peek(element$))
    const number = isExpression(formula, 'number-element-value') ? (formula.number as Node) : undefined
    const expression$ = editPart(scope, element$, number ?? buildCountEntryReferencesExpression(), part =>
      buildNumberElementValueExpression({ number: part }),
    )
    // Entries are counted in whole numbers, and what is worked out of their values has decimals.
    const isCount$ = scope.ComputedObservableValue(() => isExpression(expression$.getValue(), 'count-entry-references'))
    scope.own(
      isCount$.onChange(isCount => {
        const element = peek(element$)
        const { format } = element.elementData as { format?: { name: NumberFormatName } }
        if ((format?.name === 'integer') === isCount) return
        element$.setValue({
          ...element,
          elementData: {
            ...element.elementData,
            format: { name: isCount ? 'integer' : 'decimal' },
            currencyFormat: null,
          },
        })
      }),
    )
    /** A sum of euros is one of euros. */
    function takeCurrency({ elementData }: ListElement): void {
      const { format, currencyFormat } = (elementData ?? {}) as { format?: { name: NumberFormatName } } & ElementData
      if (format?.name !== 'currency') return
      const element = peek(element$)
      element$.setValue({ ...element, elementData: { ...element.elementData, format, currencyFormat } })
    }
    const { listId$ } = placeOf(element$)
    return () => {
      const isReadOnly = props.isReadOnly$.getValue()
      return (
        <>
          <NumberEntryReferencesAggregationSettings
            expression$={expression$}
            listId$={listId$}
            onField={takeCurrency}
            isReadOnly={isReadOnly}
          />
          <ResultFormat list$={list$} element$={element$} isReadOnly={isReadOnly} />
        </>
      )
    }
  },
)

/** Picks the editor by what the field holds. */
export const FormulaElementSettings = component<FormulaSettingsProps>('tavrikFormulaElementSettings', props => {
  const { list$, element$ } = props
  return () => {
    const place = { list$, element$, isReadOnly: props.isReadOnly$.getValue() }
    if (props.isAggregation$.getValue()) return <AggregationFormulaSettings {...place} />
    switch (typeNameOf(element$.getValue())) {
      case 'Textfield':
        return <TextFormulaSettings {...place} />
      case 'Number':
        return <NumberFormulaSettings {...place} />
      case 'Categories':
        return <CategoriesFormulaSettings {...place} />
      default:
        return null
    }
  }
})
