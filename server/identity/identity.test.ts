import { expect, test } from 'vitest'
import type { EmailAddress } from '#contract/accounts'
import { createUUID } from '#shared/utils/random'
import { openServer } from '../accounts/testing'
import { receiveMails } from '../mail/testing'

test('what was shared with an address that nobody had goes to whoever confirms it, and not before', async () => {
  const post = await receiveMails()
  const { signIn, signInSample } = await openServer()
  const mara = signIn()
  const jonas = signIn(signInSample('jonas'))
  const { id, organizationId } = await mara('POST workspaces', { name: 'Harbour' })
  const place = { organizationId: organizationId as number }
  const email = 'jonas@work.example.org'
  const { user } = await mara('POST organizations/:organizationId/members/invites', { name: 'Jonas', email }, place)
  const workspace = { workspaceAllId: id as number }
  const access = { uuid: createUUID(), userUUID: user.uuid, roleId: 'workspaceUser' }
  await mara('POST workspaces/:workspaceAllId/accesses', access, workspace)
  await post.next()

  const seen = async () => (await jonas('GET users/me/workspacesWithLists')).find(({ name }) => name === 'Harbour')
  const { emails = [] } = await jonas('POST users/me/emails', { email, password: '' })
  expect(await seen()).toBeUndefined()
  const hash = (await post.next()).link.searchParams.get('hash') as string
  const { id: emailAllId } = emails.find(each => each.email === email) as EmailAddress
  const { id: userId } = (await jonas('PUT emails/:emailAllId/verify', { timestamp: 0, hash }, { emailAllId })).user
  expect(await seen()).toBeDefined()
  const { accesses } = await mara('GET workspaces/:workspaceAllId/accesses', workspace)
  expect(accesses.filter(each => [userId, user.id].includes(each.userId ?? 0))).toMatchObject([
    { userId, roleId: 'workspaceUser' },
  ])
  const members = (await mara('GET organizations/:organizationId/users', place)).users.map(({ id }) => id)
  expect([members.includes(userId), members.includes(user.id)]).toEqual([true, false])
})
