import { expect, test, vi } from 'vitest'
import { allElementsFilterId } from '#shared/constants/data-model/filters'
import { aField, aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('the dialog for a new entry begins with what the filter asks for, and with no word of a search', async () => {
  const elements = [aField('Persons', 'people'), aField('Textfield', 'notes')]
  const { application } = await openTestPage({ elements })
  const { getCurrentUserId } = application.get('AuthenticationService')
  const ask = vi.spyOn(application.get('appConfig'), 'getInContext').mockReturnValue({} as never)
  const search = { elementId: allElementsFilterId, modus: 'contains', text: 'frames' } as const
  const isMine = { elementId: elements[0]?.id as number, modus: 'containsCurrentUser' } as const
  const filterTree = { AND: { TERMS: [search, isMine] } }
  await application.get('EntryService').getCreateEntryDialogForList({ list: aList(), filterTree })
  const given = ask.mock.calls.at(-1)?.[1] as { entryPrototype: object }
  expect(given.entryPrototype).toEqual({ people_persons: [getCurrentUserId()] })
})
