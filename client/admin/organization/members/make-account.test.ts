import { expect, test } from 'vitest'
import { TavrikError } from '#shared/errors/errors'
import { accountMaker } from './make-account'

test('an invitation whose answer got lost goes on with the account that it has made', async () => {
  const accounts = new Map([['amira@example.org', { id: 1, uuid: 'amira' }]])
  let isConnected = false
  const createOrganizationUser = async ({ email, uuid }: { email: string; uuid: string }) => {
    const present = accounts.get(email)
    if (present?.uuid === uuid) return present
    if (isConnected && present) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
    if (!present) accounts.set(email, { id: 2, uuid })
    throw new TavrikError('NOT_AVAILABLE_OFFLINE')
  }
  const makeAccount = accountMaker({ createOrganizationUser } as never, 5)
  const otto = { name: 'Otto', email: 'otto@example.org' }
  const amira = { name: 'Amira', email: 'amira@example.org' }
  for (const person of [otto, amira])
    await expect(makeAccount(person)).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })

  isConnected = true
  expect(await makeAccount(otto)).toMatchObject({ id: 2 })
  // She was there before: nobody has meant to give her another role.
  await expect(makeAccount(amira)).rejects.toMatchObject({ key: 'RESOURCE_ALREADY_EXISTS' })
})
