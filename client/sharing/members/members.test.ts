import { expect, test } from 'vitest'
import type { Access } from '#contract/accesses'
import type { User } from '#contract/users'
import { keepPlaces, toMembers } from './members'

test('people stay where they are while their roles change, and stand in order once somebody comes', () => {
  const users = ['Ann', 'Ben', 'Cleo'].map((fullname, index) => ({ id: index + 1, fullname }) as User)
  const read = (...roles: string[]) =>
    toMembers(
      roles.map((roleId, index) => ({ uuid: `${roleId} ${index}`, userId: index + 1, roleId }) as Access),
      users,
      [],
      () => '',
    )
  const names = (members: ReturnType<typeof read>) => members.map(({ name, access }) => `${name}: ${access.roleId}`)
  const before = read('listAdmin', 'listUser')
  const changed = keepPlaces(read('readOnlyListUser', 'listUser'), before)
  expect(names(changed)).toEqual(['Ann: readOnlyListUser', 'Ben: listUser'])
  expect(names(keepPlaces(read('readOnlyListUser', 'listUser', 'listAdmin'), changed))).toEqual([
    'Cleo: listAdmin',
    'Ben: listUser',
    'Ann: readOnlyListUser',
  ])
})
