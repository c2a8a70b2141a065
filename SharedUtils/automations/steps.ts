/**
 * Which steps of an automation are complete, and on which lists they work. They may come from anywhere: nothing in them
 * is taken for granted.
 */
import { isPlainObject, uniq } from 'es-toolkit'
import type { Automation, AutomationAction, AutomationTrigger, Expression } from '#contract/automations'
import { automation, expressions } from '#shared/constants/data-model/expressions'
import { isFilterTree } from '#shared/filters/check-tree'

export type AutomationSteps = Pick<Automation, 'trigger' | 'actions'>
type Node = Expression | null | undefined

const { EXPRESSION_TYPES: TYPES } = expressions
const { triggers, actions } = automation
const nodeTypes: readonly unknown[] = Object.values(TYPES)
/** Nobody builds trees that deep, and reading one takes a step into each node. */
const maxDepth = 50

const constantOf = (node: unknown): unknown =>
  (node as Node)?.type === TYPES.CONSTANT ? (node as Expression).value : undefined
function asListId(node: unknown): number | undefined {
  const id = constantOf(node)
  return Number.isSafeInteger(id) && (id as number) > 0 ? (id as number) : undefined
}
const isUuid = (value: unknown) => typeof value === 'string' && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(value)

/** An action can use the entries of those before it, and of no other: so nothing leads in a circle. */
const stepsBefore = (
  action: object,
  { trigger, actions: all = [] }: Partial<AutomationSteps>,
): Partial<AutomationSteps> => {
  const at = all.findIndex(({ uuid }) => uuid === (action as AutomationAction).uuid)
  return { trigger, actions: at < 0 ? all : all.slice(0, at) }
}

export function getListIdFromExpression(node: Node, steps: Partial<AutomationSteps> = {}): number | undefined {
  if (node?.type === TYPES.ENTRY_IDENTIFIERS) return asListId(node.listId)
  if (node?.type === TYPES.AUTOMATION_TRIGGER_ENTRY) return asListId(steps.trigger?.inputs?.listId)
  if (node?.type !== TYPES.AUTOMATION_ACTION_ENTRY) return asListId(node)
  const action = steps.actions?.find(({ uuid }) => uuid === constantOf(node.actionUUID))
  return action && getListIdFromStep(action, steps)
}

export function getListIdFromStep(
  step: AutomationTrigger | AutomationAction,
  steps: Partial<AutomationSteps> = {},
): number | undefined {
  const isOnEntry =
    step.type === actions.UPDATE_ENTRY ||
    step.type === actions.DEPRECATE_ENTRY ||
    step.type === actions.CREATE_ENTRY_COMMENT
  return isOnEntry
    ? getListIdFromExpression(step.inputs?.entryIdentifiers, stepsBefore(step, steps))
    : asListId(step.inputs?.listId)
}

/** The list that it watches, and those that it changes. */
export const getListIdsOfSteps = (steps: AutomationSteps): number[] =>
  uniq([steps.trigger, ...steps.actions].flatMap(step => getListIdFromStep(step, steps) ?? []))

/** Also those from which it only takes values. */
export function getNamedListIds(part: unknown): number[] {
  if (typeof part !== 'object' || part === null || (part as Node)?.type === TYPES.CONSTANT) return []
  return uniq(
    Object.entries(part).flatMap(([name, inner]) =>
      name === 'listId' ? (asListId(inner) ?? []) : getNamedListIds(inner),
    ),
  )
}

/** Operands are nodes, lists of them, or pairs of a field and its value. Plain data lies in constants. */
function isOperand(part: unknown, depth = 0): boolean {
  if (part === null || part === undefined) return true
  if (depth > maxDepth) return false
  if (Array.isArray(part)) return part.every(inner => isOperand(inner, depth + 1))
  if (!isPlainObject(part)) return false
  const { type, ...operands } = part
  if (type === TYPES.CONSTANT) return true
  return (
    (nodeTypes.includes(type) || (type === undefined && 'elementUUID' in part)) &&
    Object.values(operands).every(inner => isOperand(inner, depth + 1))
  )
}
const hasInputs = (step: AutomationTrigger | AutomationAction | null | undefined) =>
  isPlainObject(step?.inputs) && isOperand(Object.values(step.inputs))

const hasTerms = (tree: object): boolean =>
  Object.entries(tree).some(([key, inner]) =>
    key === 'TERMS' ? inner?.length > 0 : inner !== undefined && hasTerms(inner),
  )

export function isValidTrigger(trigger: AutomationTrigger | null | undefined): boolean {
  if (!trigger || !hasInputs(trigger) || !asListId(trigger.inputs.listId)) return false
  const { fromFilter, toFilter, elementUUIDs } = trigger.inputs
  if (trigger.type === triggers.MATCHED_ENTRY) {
    const filters = [fromFilter, toFilter].flatMap(node => (node ? [constantOf(node)] : []))
    return filters.every(filter => isFilterTree(filter)) && filters.some(hasTerms)
  }
  if (trigger.type !== triggers.UPDATED_ENTRY) return trigger.type === triggers.CREATED_ENTRY
  const watched = constantOf(elementUUIDs) ?? []
  return Array.isArray(watched) && watched.every(uuid => typeof uuid === 'string')
}

const isPrototype = (node: Node) =>
  node?.type === TYPES.ENTRY_PROTOTYPE &&
  Array.isArray(node.elementValues) &&
  node.elementValues.every(
    pair => typeof constantOf(pair?.elementUUID) === 'string' && nodeTypes.includes(pair.value?.type),
  )

export function isValidAction(
  action: AutomationAction | null | undefined,
  steps: Partial<AutomationSteps> = {},
): boolean {
  if (!action || !hasInputs(action) || !getListIdFromStep(action, steps)) return false
  const { entryIdentifiers: entry, entryPrototype } = action.inputs
  if (action.type === actions.CREATE_ENTRY) return isPrototype(entryPrototype)
  if (entry?.type === TYPES.CONSTANT || (entry?.type === TYPES.ENTRY_IDENTIFIERS && !isUuid(constantOf(entry.uuid))))
    return false
  return action.type === actions.UPDATE_ENTRY
    ? isPrototype(entryPrototype)
    : action.type === actions.DEPRECATE_ENTRY || action.type === actions.CREATE_ENTRY_COMMENT
}

/** What keeps them from being saved, if anything. */
export function findFaultInSteps(steps: AutomationSteps): string | undefined {
  const { length } = steps.actions
  if (!isValidTrigger(steps.trigger)) return 'The trigger is not complete'
  if (length < 1 || length > automation.MAX_ACTIONS_COUNT)
    return `An automation has 1 to ${automation.MAX_ACTIONS_COUNT} actions`
  const uuids = steps.actions.map(action => action?.uuid)
  if (!uuids.every(isUuid) || uniq(uuids).length < length) return 'Each action needs a uuid of its own'
  const at = steps.actions.findIndex(action => !isValidAction(action, steps))
  return at < 0 ? undefined : `Action ${at + 1} is not complete`
}
