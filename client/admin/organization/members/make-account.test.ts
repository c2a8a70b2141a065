import { expect, test } from 'vitest'
import { TavrikError } from '#shared/errors/errors'
import { accountMaker } from './make-account'

test('an invitation whose answer got lost goes on with the account that it has made', async () => {
  const users = [{ id: 1, uuid: 'amira', emails: [{ email: 'amira@example.org' }] }]
  const createOrganizationUser = async ({ email }: { email: string }) => {
    if (users.some(({ emails }) => emails[0]?.email === email)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
    users.push({ id: 2, uuid: 'otto', emails: [{ email }] })
    throw new TavrikError('NOT_AVAILABLE_OFFLINE')
  }
  const organization = () => ({ loadResources: async () => ({ users }) })
  const makeAccount = accountMaker({ createOrganizationUser, organization } as never, 5)

  const otto = { name: 'Otto', email: 'otto@example.org' }
  await expect(makeAccount(otto)).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
  expect(await makeAccount(otto)).toMatchObject({ uuid: 'otto' })
  // She was there before: nobody has meant to invite her again.
  await expect(makeAccount({ name: 'Amira', email: 'amira@example.org' })).rejects.toMatchObject({
    key: 'RESOURCE_ALREADY_EXISTS',
  })
})
