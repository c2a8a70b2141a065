/** What formulas offer to the editors of expressions: the fields of a list, and what can be worked out through them. */
import { fieldViewOf } from '#client/controls'
import { type Observable, type Scope, text, writeWithName } from '#client/core'
import type { ListElement } from '#contract/lists'
import {
  buildAggregateEntryReferencesToNumberExpression,
  buildCountEntryReferencesExpression,
  buildEntryElementValueExpression,
  buildFormatEntryIdentifiersExpression,
  buildFormatEntryReferencesExpression,
  buildFormulaIterationEntryExpression,
  isExpression,
} from '#shared/expressions/build'
import { findDependentElements, isEntryReferencesElement } from '#shared/expressions/formulas'
import type { ExpressionNode } from '#shared/expressions/nodes'
import type { ExpressionHost, ExpressionPlaceholder, PlaceholderGroup, PlaceholderOption } from '../placeholder'
import { isNumberElement, isPlaceholderValid } from '../placeholder-service'
import { findNumberAggregation, isNumberEntryReferencesAggregation, numberAggregations } from './aggregations'
import { followElements } from './follow-elements'

export interface FormulaContext {
  listId: number
  /** Whose fields the chips read: the entry that has the formula, or each one to which that refers. */
  entryIdentifiers: ExpressionNode
  /** The field that has the formula: neither it nor what rests on it can stand in there. */
  elementUUID?: string
}
type Input = { context: FormulaContext; expression: ExpressionNode }

interface FormulaPlace {
  listId$: Observable<number | null | undefined>
  /** Without one the entry that has the formula. */
  entryIdentifiers?: ExpressionNode
  elementUUID?: string
}

/** What is written of each entry to which one refers leads to no further ones. */
const isEachReference = ({ entryIdentifiers }: Pick<FormulaContext, 'entryIdentifiers'>) =>
  entryIdentifiers.type === 'references-iteration-entry'

export const getFormulaExpressionEditorContext = ({
  listId,
  entryIdentifiers = buildFormulaIterationEntryExpression(),
  elementUUID,
}: Partial<FormulaContext>): FormulaContext | null => (listId ? { listId, entryIdentifiers, elementUUID } : null)

interface Inserted {
  element: ListElement
  entryIdentifiers: ExpressionNode
}
/** What a field becomes in arithmetic: its number, or how many entries it names. Null where it can't stand there. */
export function getNumberPlaceholderExpressionForElement({
  element,
  entryIdentifiers,
}: Inserted): ExpressionNode | null {
  const value = buildEntryElementValueExpression({ element, entryIdentifiers })
  if (isNumberElement(element)) return value
  if (!isEntryReferencesElement(element) || isEachReference({ entryIdentifiers })) return null
  return buildCountEntryReferencesExpression({ references: value })
}

/** The entries with which a new aggregation begins. */
function getReferencesEntryElementValueExpressionForElements(
  elements: readonly ListElement[],
  entryIdentifiers: ExpressionNode,
): ExpressionNode | null {
  const element = elements.find(isEntryReferencesElement)
  return element ? buildEntryElementValueExpression({ element, entryIdentifiers }) : null
}

function openData(scope: Scope) {
  const dialogs = scope.service('TavrikUiDialogService')
  const placeholders = scope.service('ExpressionPlaceholderService')
  const { elements } = scope.service('TavrikStore')

  const editAggregation = (listId: number, expression: ExpressionNode) =>
    dialogs.createDialog('NumberEntryReferencesAggregationDialog', { listId, expression })
  const editReferences = (listId: number, expression: ExpressionNode) =>
    dialogs.createDialog('FormatEntryReferencesExpressionDialog', { listId, expression })

  /** A chip that names the field through which it reaches other entries. */
  async function describeReferences(
    { context: { listId }, expression }: Input,
    describe: (element: ListElement) => ExpressionPlaceholder,
  ): Promise<ExpressionPlaceholder> {
    const { references } = expression as { references?: ExpressionNode }
    const placeholder = await placeholders.getEntryElementValueExpressionPlaceholder({
      expression: references,
      listId,
      isValidElement: isEntryReferencesElement,
    })
    const element = await placeholders
      .getEntryElementForEntryElementValueExpression({ expression: references, listId })
      .catch(() => undefined)
    return element && isPlaceholderValid(placeholder) ? describe(element) : placeholder
  }

  /** Fields that may stand in this formula. */
  async function loadSelectable({ listId, elementUUID }: FormulaContext): Promise<readonly ListElement[]> {
    const all = await elements({ listId }).load()
    const excluded = elementUUID ? findDependentElements(elementUUID, all) : new Set()
    return all.filter(({ uuid }) => !excluded.has(uuid))
  }
  /** What a field becomes in a text: its value, or a list of the entries that it names. */
  function getTemplatePlaceholderExpressionForElement({ element, entryIdentifiers }: Inserted): ExpressionNode | null {
    if (!isEntryReferencesElement(element))
      return placeholders.getTemplatePlaceholderExpressionForElement({ element, entryIdentifiers })
    if (isEachReference({ entryIdentifiers })) return null
    const references = buildEntryElementValueExpression({ element, entryIdentifiers })
    return buildFormatEntryReferencesExpression({ references })
  }
  /** Those that fit. One that names entries is asked first what is meant of them. */
  const listFields = (
    present: readonly ListElement[],
    { listId, entryIdentifiers }: FormulaContext,
    getExpression: (given: Inserted) => ExpressionNode | null,
    edit: typeof editAggregation,
  ): PlaceholderGroup => ({
    title: text('QUOTAS.ELEMENTS'),
    placeholders: present.flatMap((element): PlaceholderOption | [] => {
      const expression = getExpression({ element, entryIdentifiers })
      if (!expression) return []
      const option = { title: element.name, icon: fieldViewOf(element).iconClassNames, expression }
      return isEntryReferencesElement(element) ? { ...option, openDialog: () => edit(listId, expression) } : option
    }),
  })
  return {
    dialogs,
    placeholders,
    editAggregation,
    editReferences,
    describeReferences,
    loadSelectable,
    getTemplatePlaceholderExpressionForElement,
    listFields,
  }
}
type Data = ReturnType<typeof openData>

/** Each change of a field shows the chips anew: a renamed one renames them. */
function followContext(scope: Scope, { listId$, ...place }: FormulaPlace): Observable<FormulaContext | null> {
  const elements$ = followElements(scope, listId$)
  return scope.ComputedObservableValue([listId$, elements$], listId =>
    getFormulaExpressionEditorContext({ ...place, listId: listId ?? undefined }),
  )
}

async function findTextData(data: Data, context: FormulaContext): Promise<PlaceholderGroup[]> {
  const { listId, entryIdentifiers } = context
  const present = await data.loadSelectable(context)
  const identifier: PlaceholderOption = {
    title: text('ELEMENT_SETTINGS.ENTRY_IDENTIFIER'),
    icon: 'ti ti-number',
    expression: buildFormatEntryIdentifiersExpression({ entryIdentifiers }),
  }
  const references: PlaceholderOption = {
    title: text('FORMULA_EXPRESSIONS.FORMAT_ENTRY_REFERENCES'),
    icon: 'ti ti-alignment-left',
    openDialog: () =>
      data.editReferences(
        listId,
        buildFormatEntryReferencesExpression({
          references: getReferencesEntryElementValueExpressionForElements(present, entryIdentifiers),
        }),
      ),
  }
  return [
    data.listFields(present, context, data.getTemplatePlaceholderExpressionForElement, data.editReferences),
    {
      title: text('ELEMENTCATEGORIES.FORMULA'),
      placeholders: isEachReference(context) ? [identifier] : [identifier, references],
    },
  ]
}

async function findNumberData(data: Data, context: FormulaContext): Promise<PlaceholderGroup[]> {
  const { listId, entryIdentifiers } = context
  const present = await data.loadSelectable(context)
  const first = getReferencesEntryElementValueExpressionForElements(present, entryIdentifiers)
  return [
    data.listFields(present, context, getNumberPlaceholderExpressionForElement, data.editAggregation),
    {
      title: text('ELEMENT_SETTINGS.AGGREGATION'),
      description: text('NUMBER_AGGREGATION_EXPLANATION'),
      placeholders: isEachReference(context)
        ? []
        : numberAggregations.map(({ id, icon, title }) => ({
            title: text(title),
            icon,
            openDialog: () =>
              data.editAggregation(
                listId,
                id === 'count'
                  ? buildCountEntryReferencesExpression({ references: first })
                  : buildAggregateEntryReferencesToNumberExpression({ references: first, operator: id }),
              ),
          })),
    },
  ]
}

const selectFrom =
  (data: Data, find: typeof findTextData): ExpressionHost<FormulaContext>['selectPlaceholderDialog'] =>
  ({ context }) =>
    data.dialogs.createDialog('SelectExpressionPlaceholderDialog', {
      getPlaceholderGroups: () => find(data, context),
    })

/** For the text of a formula, and for what is written of each entry in a list of them. */
export function makeTextFormulaHost(scope: Scope, place: FormulaPlace): ExpressionHost<FormulaContext> {
  const data = openData(scope)
  return {
    context$: followContext(scope, place),
    async getPlaceholder({ context, expression }) {
      const { listId } = context
      if (isExpression(expression, 'format-entry-identifiers'))
        return { title: text('ELEMENT_SETTINGS.ENTRY_IDENTIFIER'), icon: 'ti ti-number', expression }
      if (!isExpression(expression, 'format-entry-references'))
        return data.placeholders.getTemplateExpressionPlaceholder({ expression, listId })
      return data.describeReferences({ context, expression }, element => ({
        title: element.name,
        icon: fieldViewOf(element).iconClassNames,
        expression,
        getEditDialog: given => data.editReferences(listId, given.expression),
      }))
    },
    selectPlaceholderDialog: selectFrom(data, findTextData),
  }
}

/** For arithmetic. */
export function makeNumberFormulaHost(scope: Scope, place: FormulaPlace): ExpressionHost<FormulaContext> {
  const data = openData(scope)
  return {
    context$: followContext(scope, place),
    async getPlaceholder({ context, expression }) {
      const { listId } = context
      if (isExpression(expression, 'entry-element-value'))
        return data.placeholders.getEntryElementValueExpressionPlaceholder({
          expression,
          listId,
          isValidElement: isNumberElement,
        })
      if (!isNumberEntryReferencesAggregation(expression)) return data.placeholders.getInvalidExpressionPlaceholder()
      const aggregation = findNumberAggregation(expression)
      return data.describeReferences({ context, expression }, element =>
        aggregation
          ? {
              title: writeWithName(text(aggregation.title), element.name),
              icon: aggregation.icon,
              expression,
              getEditDialog: given => data.editAggregation(listId, given.expression),
            }
          : data.placeholders.getInvalidExpressionPlaceholder(),
      )
    },
    selectPlaceholderDialog: selectFrom(data, findNumberData),
  }
}
