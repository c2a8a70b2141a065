/** Which automations bring entries into one column of a board. */
import { isEqual } from 'es-toolkit'
import type { Automation } from '#contract/automations'
import type { ListElement } from '#contract/lists'
import { automation as constants } from '../constants/data-model/expressions'
import { filterTermModi } from '../constants/data-model/filters'
import { typeNameOf } from '../entries/rules'
import { constantOf, isNode } from '../expressions/nodes'
import { type FilterTree, getAllFilterTerms } from '../filters/filter-tree'
import { getListIdFromStep, getListIdsOfSteps } from './steps'

const { triggers, actions } = constants

/** Those whose trigger or actions work on the list. */
export const isAutomationForList = (given: {
  organizationId: number | null | undefined
  listId: number
  automation: Automation
}): boolean =>
  given.automation.organizationId === given.organizationId && getListIdsOfSteps(given.automation).includes(given.listId)

/** Where a field of such a type names what it holds: in a filter, and in a value that an action sets. */
const places = {
  Categories: { filter: 'filterCategories', value: 'categories' },
  Persons: { filter: 'filterPersons', value: 'persons' },
} as const

export function makeAutomationKanbanHeaderFilter(given: {
  organizationId: number | null | undefined
  listId: number
  headerElement: ListElement
  headerIdentifiers: readonly number[]
}): (automation: Automation) => boolean {
  const { organizationId, listId, headerElement, headerIdentifiers } = given
  const place = (places as Partial<Record<string, (typeof places)[keyof typeof places]>>)[typeNameOf(headerElement)]
  if (!place) return () => false
  const sorted = (ids: readonly number[]) => [...ids].sort((one, other) => one - other)
  const wanted = sorted(headerIdentifiers)
  const matches = (ids: unknown) => Array.isArray(ids) && ids.length > 0 && isEqual(sorted(ids), wanted)

  const isSetOffHere = ({ trigger }: Automation) =>
    trigger?.type === triggers.MATCHED_ENTRY &&
    getListIdFromStep(trigger) === listId &&
    getAllFilterTerms(constantOf(trigger.inputs.toFilter) as FilterTree | undefined).some(
      term =>
        term.elementId === headerElement.id &&
        !term.negated &&
        (term.modus === filterTermModi.EQUALS || term.modus === filterTermModi.CONTAINS) &&
        matches(term[place.filter]),
    )
  const bringsHere = (automation: Automation) =>
    automation.actions.some(action => {
      const { entryPrototype } = action.inputs
      const isWriting = action.type === actions.CREATE_ENTRY || action.type === actions.UPDATE_ENTRY
      if (!isWriting || getListIdFromStep(action, automation) !== listId) return false
      const pairs = (entryPrototype?.elementValues ?? []) as readonly { elementUUID: unknown; value: unknown }[]
      return pairs.some(
        ({ elementUUID, value }) =>
          constantOf(elementUUID) === headerElement.uuid &&
          isNode(value) &&
          value.type === `${place.value}-element-value` &&
          matches(constantOf(value[place.value])),
      )
    })
  return automation =>
    automation.organizationId === organizationId && (isSetOffHere(automation) || bringsHere(automation))
}
