/** Builds the steps of automations as their editors begin with them, and tells which steps give an entry to others. */
import type { Automation, AutomationAction, AutomationTrigger, Expression } from '#contract/automations'
import type { ListElement } from '#contract/lists'
import {
  type AutomationActionType,
  type AutomationTriggerType,
  automation as constants,
} from '../constants/data-model/expressions'
import { type FieldTypeName, noStaticFields } from '../elements/element-categories'
import { typeNameOf } from '../entries/rules'
import {
  buildAutomationActionEntryExpression,
  buildAutomationTriggerEntryExpression,
  buildCategoriesElementValueExpression,
  buildCheckboxElementValueExpression,
  buildConstantExpression,
  buildDateElementValueExpression,
  buildDependenciesElementValueExpression,
  buildEntryIdentifiersExpression,
  buildEntryPrototypeElementValue,
  buildLinkElementValueExpression,
  buildNumberElementValueExpression,
  buildPersonsElementValueExpression,
  buildReferencesElementValueExpression,
  buildSubentriesElementValueExpression,
  buildTemplateExpression,
  buildTextfieldElementValueExpression,
  type EntryPrototypeValue,
} from '../expressions/build'
import type { ExpressionNode } from '../expressions/nodes'
import type { FilterTree } from '../filters/filter-tree'
import { createUUID } from '../utils/random'
import type { AutomationSteps } from './steps'

const { triggers, actions } = constants
type ListId = number | null | undefined
type Filter = FilterTree | null | undefined

/** What an action can refer to: the trigger, and the actions before it. */
export interface ExpressionContext {
  readonly automation: Partial<AutomationSteps> & { readonly organizationId?: number }
}

// Triggers

const triggerOn = (type: AutomationTriggerType, listId: ListId, inputs: AutomationTrigger['inputs'] = {}) => ({
  type,
  inputs: { listId: buildConstantExpression(listId ?? null), ...inputs },
})
export function buildMatchedEntryTrigger(given: {
  listId: ListId
  fromFilter?: Filter
  toFilter?: Filter
}): AutomationTrigger {
  const { listId, fromFilter, toFilter } = given
  return triggerOn(triggers.MATCHED_ENTRY, listId, {
    ...(fromFilter && { fromFilter: buildConstantExpression(fromFilter) }),
    ...(toFilter && { toFilter: buildConstantExpression(toFilter) }),
  })
}
export const buildCreatedEntryTrigger = ({ listId }: { listId: ListId }): AutomationTrigger =>
  triggerOn(triggers.CREATED_ENTRY, listId)
export const buildTriggerPrototype = (given: { listId: ListId; triggerType: AutomationTriggerType }) =>
  triggerOn(given.triggerType, given.listId)

// Actions

type OnEntry = { entryIdentifiers?: Expression | null }
const withUuid = (type: AutomationActionType, inputs: AutomationAction['inputs']): AutomationAction => ({
  uuid: createUUID(),
  type,
  inputs,
})
export const buildCreateEntryAction = ({ listId }: { listId: ListId }): AutomationAction =>
  withUuid(actions.CREATE_ENTRY, { listId: buildConstantExpression(listId ?? null) })
export const buildUpdateEntryAction = (given: OnEntry & { entryPrototype?: Expression }): AutomationAction =>
  withUuid(actions.UPDATE_ENTRY, { ...given })
export const buildDeprecateEntryAction = (given: OnEntry): AutomationAction =>
  withUuid(actions.DEPRECATE_ENTRY, { ...given })
export const buildCreatedEntryCommentAction = (given: OnEntry & { message?: Expression }): AutomationAction =>
  withUuid(actions.CREATE_ENTRY_COMMENT, { ...given })

export const doesTriggerReturnEntry = (trigger: AutomationTrigger | null | undefined): boolean =>
  Boolean(trigger && Object.values(triggers).includes(trigger.type))
export const doesActionReturnEntry = (action: AutomationAction | null | undefined): boolean =>
  action?.type === actions.CREATE_ENTRY || action?.type === actions.UPDATE_ENTRY

/** Without an action: for a new one, which comes last. */
export function getExpressionContextForAction(given: {
  organizationId: number
  trigger: AutomationTrigger | null | undefined
  actions: readonly AutomationAction[]
  action?: AutomationAction | null
}): ExpressionContext {
  const { organizationId, trigger, action, actions: all } = given
  const at = action ? all.findIndex(({ uuid }) => uuid === action.uuid) : -1
  return { automation: { organizationId, ...(trigger && { trigger }), actions: at < 0 ? all : all.slice(0, at) } }
}
export const getRelevantActionsForPlaceholder = ({ automation }: ExpressionContext): readonly AutomationAction[] =>
  (automation.actions ?? []).filter(doesActionReturnEntry)

/** An action mostly works on the entry that set the automation off. */
export function findUsualEntry({ automation }: ExpressionContext, listId: ListId): Expression | undefined {
  const action = automation.actions?.find(doesActionReturnEntry)
  if (doesTriggerReturnEntry(automation.trigger)) return buildAutomationTriggerEntryExpression()
  if (action) return buildAutomationActionEntryExpression(action)
  return listId ? buildEntryIdentifiersExpression({ listId, uuid: null }) : undefined
}
export function buildActionPrototype(given: {
  listId: ListId
  actionType: AutomationActionType
  context: ExpressionContext
}): AutomationAction {
  const { listId, actionType, context } = given
  if (actionType === actions.CREATE_ENTRY) return buildCreateEntryAction({ listId })
  const entryIdentifiers = findUsualEntry(context, listId)
  return withUuid(actionType, entryIdentifiers ? { entryIdentifiers } : {})
}

export const canAddActionsToAutomation = ({ actions: all }: { actions: readonly AutomationAction[] }): boolean =>
  all.length < constants.MAX_ACTIONS_COUNT
export const didAutomationExceededConsecutiveErrorCount = (
  automation: Pick<Automation, 'consecutiveErrorCount'> | null | undefined,
): boolean => (automation?.consecutiveErrorCount ?? 0) >= constants.MAX_CONSECUTIVE_ERROR_COUNT

// Values

/** The moment at which the trigger fired; without a time, its day. */
export const buildAutomationTriggerTimestampDateElementExpression = ({ hasTime = true } = {}): ExpressionNode =>
  buildDateElementValueExpression({
    date: { type: 'automation-trigger-timestamp' },
    hasTime: buildConstantExpression(hasTime),
  })
export const buildEmptyDateElementExpression = (): ExpressionNode => buildDateElementValueExpression()

const constant = buildConstantExpression
/** What an action that sets such a field begins with. Null: no action sets one. */
const firstValues: { readonly [Name in FieldTypeName]: (() => ExpressionNode) | null } = {
  Textfield: () => buildTextfieldElementValueExpression(),
  Number: () => buildNumberElementValueExpression({ number: constant(null) }),
  Link: () => buildLinkElementValueExpression({ link: buildTemplateExpression() }),
  Date: buildEmptyDateElementExpression,
  Checkbox: () => buildCheckboxElementValueExpression({ checked: constant(false) }),
  Categories: () => buildCategoriesElementValueExpression({ categories: constant([]) }),
  Persons: () => buildPersonsElementValueExpression({ persons: constant([]) }),
  References: () => buildReferencesElementValueExpression({ references: constant([]) }),
  Dependencies: () => buildDependenciesElementValueExpression(),
  Subentries: () => buildSubentriesElementValueExpression({ connected: constant(false) }),
  Formula: null,
  Files: null,
  Hierarchy: null,
  ...noStaticFields,
}
export const isSupportedElement = (element: ListElement): boolean => firstValues[typeNameOf(element)] != null

export function buildEntryPrototypeElementValueForElement(element: ListElement): EntryPrototypeValue {
  const build = firstValues[typeNameOf(element)]
  if (!build) throw new Error(`No action sets fields of the type ${typeNameOf(element)}`)
  return buildEntryPrototypeElementValue({ element, value: build() })
}
