/** The data that exists only when an automation runs: as chips, and as the lists from which it is chosen. */
import { getListEntryNameForList, type Scope, text } from '#client/core'
import {
  type ExpressionPlaceholder,
  isDateElement,
  type PlaceholderGroup,
  type PlaceholderOption,
} from '#client/expressions'
import type { AutomationAction, AutomationTrigger } from '#contract/automations'
import {
  buildAutomationTriggerTimestampDateElementExpression,
  doesActionReturnEntry,
  doesTriggerReturnEntry,
  type ExpressionContext,
  getRelevantActionsForPlaceholder,
} from '#shared/automations/build'
import { getListIdFromExpression, getListIdFromStep } from '#shared/automations/steps'
import {
  buildAutomationActionEntryExpression,
  buildAutomationTriggerEntryExpression,
  buildEntryElementValueExpression,
  isExpression,
} from '#shared/expressions/build'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'
import type { StepWords } from './step-words'

interface ExpressionInContext {
  context: ExpressionContext
  expression: ExpressionNode | null | undefined
}
interface Step {
  /** Undefined for the trigger. */
  action?: AutomationAction
  listId: number | undefined
  entry: ExpressionNode
}

export type AutomationPlaceholders = ReturnType<typeof makeAutomationPlaceholders>

export function makeAutomationPlaceholders(scope: Scope, words: StepWords) {
  const chips = scope.service('ExpressionPlaceholderService')
  const store = scope.service('TavrikStore')

  const numberOf = ({ automation }: ExpressionContext, { uuid }: AutomationAction) =>
    (automation.actions ?? []).findIndex(action => action.uuid === uuid) + 1
  const findAction = ({ automation }: ExpressionContext, node: ExpressionNode) =>
    automation.actions?.find(({ uuid }) => uuid === constantOf(node.actionUUID))
  const nameEntry = (context: ExpressionContext, listId: number | undefined, action?: AutomationAction) => {
    const entry = getListEntryNameForList({ list: words.findList(listId) })
    return action
      ? text('EXPRESSION_PLACEHOLDER_ACTION_ENTRY_TITLE', { entry, number: numberOf(context, action) })
      : text('EXPRESSION_PLACEHOLDER_TRIGGER_ENTRY_TITLE', { entry })
  }
  const describeTime = (expression: ExpressionNode): ExpressionPlaceholder => ({
    title: text('EXPRESSION_PLACEHOLDER_TRIGGER_TIMESTAMP_TITLE'),
    icon: 'ti ti-due-date',
    expression,
  })
  const listIdOf = (node: ExpressionNode, { automation }: ExpressionContext) =>
    getListIdFromExpression(node.entryIdentifiers as ExpressionNode | undefined, automation)

  /** An entry that only a run knows. */
  async function getEntryExpressionPlaceholder({
    context,
    expression,
  }: ExpressionInContext): Promise<ExpressionPlaceholder> {
    const { trigger } = context.automation
    const action = isExpression(expression, 'automation-action-entry') ? findAction(context, expression) : undefined
    const isTrigger = isExpression(expression, 'automation-trigger-entry') && doesTriggerReturnEntry(trigger)
    if (!expression || (!isTrigger && !doesActionReturnEntry(action))) return chips.getInvalidExpressionPlaceholder()
    const listId = getListIdFromExpression(expression, context.automation)
    return { title: nameEntry(context, listId, action), icon: 'ti ti-move', expression }
  }
  /** A date that only a run knows. */
  async function getDateElementExpressionPlaceholder({
    context,
    expression,
  }: ExpressionInContext): Promise<ExpressionPlaceholder> {
    if (isExpression(expression, 'date-element-value'))
      return isExpression(expression.date, 'automation-trigger-timestamp')
        ? describeTime(expression)
        : chips.getInvalidExpressionPlaceholder()
    const listId = expression ? listIdOf(expression, context) : undefined
    return chips.getEntryElementValueExpressionPlaceholder({ expression, listId, isValidElement: isDateElement })
  }
  /** A value in a text. */
  async function getTemplateExpressionPlaceholder({
    context,
    expression,
  }: ExpressionInContext): Promise<ExpressionPlaceholder> {
    const value = expression?.value as ExpressionNode | undefined
    if (!expression || !value) return chips.getInvalidExpressionPlaceholder()
    const placeholder = isExpression(expression, 'format-date-element-value')
      ? await getDateElementExpressionPlaceholder({ context, expression: value })
      : await chips.getTemplateExpressionPlaceholder({ expression, listId: listIdOf(value, context) })
    return placeholder.expression ? { ...placeholder, expression } : placeholder
  }

  /** The trigger, then the actions before the edited one, as far as they have an entry. */
  function findSteps(context: ExpressionContext): Step[] {
    const { trigger, actions } = context.automation
    const ofTrigger = doesTriggerReturnEntry(trigger)
      ? [{ listId: getListIdFromStep(trigger as AutomationTrigger), entry: buildAutomationTriggerEntryExpression() }]
      : []
    const ofActions = getRelevantActionsForPlaceholder(context).map(action => ({
      action,
      listId: getListIdFromStep(action, { trigger, actions }),
      entry: buildAutomationActionEntryExpression(action),
    }))
    return [...ofTrigger, ...ofActions]
  }
  const titleOf = (context: ExpressionContext, { action }: Step) =>
    action ? text('AUTOMATIONS.DATA.ACTION', { number: numberOf(context, action) }) : text('AUTOMATIONS.DATA.TRIGGER')

  /** The fields of each step that `read` makes something of, behind the time of the trigger. */
  async function findValues(
    context: ExpressionContext,
    time: ExpressionNode,
    read: (field: Parameters<typeof buildEntryElementValueExpression>[0]) => ExpressionNode | null,
  ): Promise<PlaceholderGroup[]> {
    const steps = findSteps(context)
    const first = steps.some(({ action }) => !action)
      ? []
      : [{ title: text('AUTOMATIONS.DATA.TRIGGER'), placeholders: [describeTime(time)] }]
    const groups = steps.map(async (step): Promise<PlaceholderGroup> => {
      const { listId, entry, action } = step
      const elements = listId === undefined ? [] : await store.elements({ listId }).load()
      const placeholders = elements.flatMap((element): PlaceholderOption[] => {
        const expression = read({ element, entryIdentifiers: entry })
        return expression ? [chips.getPlaceholderForElement({ expression, element })] : []
      })
      return {
        title: titleOf(context, step),
        description: words.findList(listId)?.name,
        placeholders: action ? placeholders : [describeTime(time), ...placeholders],
      }
    })
    return [...first, ...(await Promise.all(groups))]
  }

  return {
    getEntryExpressionPlaceholder,
    getDateElementExpressionPlaceholder,
    getTemplateExpressionPlaceholder,

    /** With a list: only its entries. */
    async findEntries(context: ExpressionContext, restrictToListId?: number): Promise<PlaceholderGroup[]> {
      const steps = findSteps(context).filter(
        ({ listId }) => restrictToListId === undefined || listId === restrictToListId,
      )
      const placeholders = steps.map(({ action, listId, entry }) => ({
        title: nameEntry(context, listId, action),
        subtitle: words.findList(listId)?.name,
        icon: 'ti ti-move',
        expression: entry,
      }))
      return [{ title: text('AUTOMATION_USE_DATA_FROM'), placeholders }]
    },
    findDates: (context: ExpressionContext, time: ExpressionNode) =>
      findValues(context, time, field =>
        field.element && isDateElement(field.element as never) ? buildEntryElementValueExpression(field) : null,
      ),
    findTexts: (context: ExpressionContext) =>
      findValues(
        context,
        chips.getFormatDateExpression(buildAutomationTriggerTimestampDateElementExpression()),
        ({ element, entryIdentifiers }) =>
          chips.getTemplatePlaceholderExpressionForElement({
            element: element as never,
            entryIdentifiers: entryIdentifiers as ExpressionNode,
          }),
      ),
  }
}
