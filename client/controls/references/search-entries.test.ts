/*
 * Checks the order in which an entry search returns what the store found, with a store that
 * answers the same three entries whatever is asked.
 */
import { expect, test } from 'vitest'
import { applicationScope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { aField, anEntry } from '#shared/entries/testing'
import { pageServices } from '../../core/testing'
import { makeEntrySearch } from './search-entries'

test('what holds every word comes before numbers that hold one of them', async () => {
  const named = (number: string, name: string) =>
    anEntry(number, { displayString: number, name_text: name } as Partial<ListEntry>)
  // In the order of the search over all lists, by which titles go first.
  const listEntries = [named('M-1027', 'Hinge'), named('M-1004', 'Oak board 27 mm'), named('M-1005', 'Oak board 40 mm')]
  const services = pageServices()
    .provide('TavrikStore', {
      // List 1 is among the person's own lists; with no guest and no filter, this leads the search
      // through globalEntries rather than through the text fields.
      getWorkspacesWithListsForMe: async () => [{ lists: [{ id: 1 }] }],
      globalEntries: () => ({ search: async () => ({ listEntries }) }),
    } as never)
    .provide('AuthenticationService', { isGuest: () => false } as never)
    .provide('appConfig', { get: () => false } as never)
  const scope = applicationScope(services)
  const elements = Promise.resolve([aField('Textfield', 'number', { isPrimary: true }), aField('Textfield', 'name')])
  const search = makeEntrySearch(scope, { listId: 1, elements, filter: null, excludedUUIDs: [], limit: 2 })
  // "Oak board 27 mm" holds all three words and moves up. M-1027 holds only "27", M-1005 only
  // "oak" and "board"; both keep their order behind it, and the limit of 2 cuts off M-1005.
  expect((await search('oak board 27')).map(({ uuid }) => uuid)).toEqual(['M-1004', 'M-1027'])
  scope.end()
})
