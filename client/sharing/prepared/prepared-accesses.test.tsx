import { expect, test, vi } from 'vitest'
import { ObservableValue } from '#client/core'
import { openTestPage } from '../../testing'
import { PreparedAccesses, withPreparedAccess } from './prepared-accesses'

test('an address is invited once, however it is written', () => {
  const invites = ['Ines@example.org', 'bo@example.org', 'ines@example.org'].map((email, index) => ({
    invite: { name: `Name ${index}`, email },
  }))
  expect(invites.reduce(withPreparedAccess, []).map(({ invite }) => invite?.name)).toEqual(['Name 2', 'Name 1'])
})

test.each([
  [
    'those who are in the folder',
    async () => [{ id: 1 }, { id: 7, fullname: 'Luca Greco' }],
    'get in, too: Luca Greco',
  ],
  ['that nobody is, though colleagues may see some of its lists', async () => [{ id: 1 }], 'Nobody else belongs to'],
  ['that there may be some, where they can’t be read', () => Promise.reject(new Error('denied')), 'Everybody in'],
])('whoever makes something in a folder reads %s', async (_case, load, expected) => {
  const { store, show } = await openTestPage()
  vi.spyOn(store, 'workspaceUsers').mockReturnValue({ load } as never)
  const preparedAccesses$ = ObservableValue([])
  const folder$ = ObservableValue({ id: 3, name: 'Projects' } as never)
  const shown = show(<PreparedAccesses resource="LIST" folder$={folder$} preparedAccesses$={preparedAccesses$} />)
  await expect.poll(() => shown.textContent).toContain(expected)
})
