import { expect, test } from 'vitest'
import { ObservableValue, type Scope, setTexts } from '#client/core'
import type { Access } from '#contract/accesses'
import type { List } from '#contract/lists'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { findRemarks } from './who-sees'

const persons = aField('Persons', 'assigned')
const ownOnly = { filter: { AND: { TERMS: [{ elementId: persons.id, modus: 'containsCurrentUser' }] } } }
const ofFolder = { resourceType: 'Workspace', roleId: 'workspaceUser' }
const ofList = { resourceType: 'List', roleId: 'listUser' }

test.each<[string, object, Partial<List>, string | undefined]>([
  ['a member of the list', ofList, {}, undefined],
  ['a member of the folder around an open list', ofFolder, { visibility: 1 }, undefined],
  ['a member of the folder around a closed list', ofFolder, { visibility: 0 }, 'hidden'],
  ['somebody who only adds entries', { ...ofList, roleId: 'writeOnlyListUser' }, {}, 'hidden'],
  ['somebody who sees their own, as this one', { ...ofList, entryRestrictions: ownOnly, userId: 7 }, {}, undefined],
  ['somebody who sees their own, not this one', { ...ofList, entryRestrictions: ownOnly, userId: 8 }, {}, 'hidden'],
  ['somebody whose entries are told to nobody', { ...ofList, entryRestrictions: { filter: {} } }, {}, 'some'],
  ['the writer, who sees it', { ...ofList, entryRestrictions: { filter: {} }, userId: 9 }, {}, undefined],
])('what is said beside %s', async (_case, access, list, expected) => {
  setTexts({ 'COMPOSER.CAN_NOT_SEE': 'hidden', ENTRY_RESTRICTIONS: 'some' })
  const services = { elements: () => ({ load: async () => [persons] }), getCurrentUserId: () => 9 }
  const scope = { service: () => services } as unknown as Scope
  const place = {
    list$: ObservableValue(aList(list)),
    listEntry$: ObservableValue(anEntry('Logo', { assigned_persons: [7] })),
  }
  const { userId = 1 } = access as Access
  const remarks = await findRemarks(scope, place, [{ id: userId as number, access } as never])
  expect(remarks.get(userId as number)).toBe(expected)
})
