import { expect, test } from 'vitest'
import type { Automation, AutomationAction } from '#contract/automations'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import { buildMatchedEntryTrigger, buildUpdateEntryAction } from './build'
import { makeAutomationKanbanHeaderFilter } from './in-column'
import { constant, createIn, whenCreatedIn } from './testing'

const aField = (type: FieldTypeName) =>
  ({ id: 5, uuid: 'owners', elementcategory: elementcategoriesByName[type].id }) as ListElement
const isOwnedBy = (...filterPersons: number[]) => ({ elementId: 5, modus: 'equals', filterPersons }) as const
const anAutomation = (given: Partial<Automation>) =>
  ({ organizationId: 1, trigger: whenCreatedIn(8), actions: [], ...given }) as unknown as Automation
const when = (toFilter: object, listId = 8) => anAutomation({ trigger: buildMatchedEntryTrigger({ listId, toFilter }) })
const doing = (...actions: AutomationAction[]) => anAutomation({ actions })
const owners = (...persons: number[]) => ({
  elementUUID: constant('owners'),
  value: { type: 'persons-element-value', persons: constant(persons) },
})
const setOwners = buildUpdateEntryAction({
  entryIdentifiers: { type: 'automation-trigger-entry' },
  entryPrototype: { type: 'entry-prototype', elementValues: [owners(7, 3)] },
})

test.each<[string, Automation, boolean]>([
  ['begins with them', when({ AND: { TERMS: [isOwnedBy(3, 7)] } }), true],
  ['deeper inside', when({ AND: { TERMS: [], OR: { TERMS: [isOwnedBy(7, 3)] } } }), true],
  ['one of them', when({ AND: { TERMS: [isOwnedBy(3)] } }), false],
  ['one more', when({ AND: { TERMS: [isOwnedBy(3, 7, 9)] } }), false],
  ['not them', when({ AND: { TERMS: [{ ...isOwnedBy(3, 7), negated: true }] } }), false],
  ['another list', when({ AND: { TERMS: [isOwnedBy(3, 7)] } }, 9), false],
  ['gives the entry to them', doing(setOwners), true],
  ['gives one of another list to them', doing(createIn(9, [owners(3, 7)])), false],
  ['another organization', { ...doing(setOwners), organizationId: 2 }, false],
])('an automation belongs to the column of two people: %s', (_case, automation, belongs) => {
  const column = { organizationId: 1, listId: 8, headerIdentifiers: [7, 3] }
  expect(makeAutomationKanbanHeaderFilter({ ...column, headerElement: aField('Persons') })(automation)).toBe(belongs)
  expect(makeAutomationKanbanHeaderFilter({ ...column, headerElement: aField('Date') })(automation)).toBe(false)
})
