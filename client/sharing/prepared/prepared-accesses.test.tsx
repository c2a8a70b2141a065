import { expect, test } from 'vitest'
import { withPreparedAccess } from './prepared-accesses'

test('an address is invited once, however it is written', () => {
  const invites = ['Ines@example.org', 'bo@example.org', 'ines@example.org'].map((email, index) => ({
    invite: { name: `Name ${index}`, email },
  }))
  expect(invites.reduce(withPreparedAccess, []).map(({ invite }) => invite?.name)).toEqual(['Name 2', 'Name 1'])
})
