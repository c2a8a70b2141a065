/** Steps of automations, for tests. */
import type { AutomationAction, AutomationTrigger, Expression } from '#contract/automations'
import { createUUID } from '#shared/utils/random'

export const constant = (value: unknown): Expression => ({ type: 'constant', value })
export const whenCreatedIn = (listId: unknown): AutomationTrigger => ({
  type: 'created-entry-trigger',
  inputs: { listId: constant(listId) },
})
export const archive = (entryIdentifiers: Expression = { type: 'automation-trigger-entry' }): AutomationAction => ({
  uuid: createUUID(),
  type: 'deprecate-entry-action',
  inputs: { entryIdentifiers },
})
export const createIn = (listId: number, elementValues: unknown[] = []): AutomationAction => ({
  uuid: createUUID(),
  type: 'create-entry-action',
  inputs: { listId: constant(listId), entryPrototype: { type: 'entry-prototype', elementValues } },
})
