import { expect, test } from 'vitest'
import { errorKeyOf } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { openSession } from '../accounts/sessions'
import { anja } from '../accounts/testing'
import { receiveMails } from '../mail/testing'
import { openDirectory, patch } from './testing'

const ines = {
  userName: 'ines@example.org',
  externalId: 'x-1',
  name: { givenName: 'Ines', familyName: 'Costa' },
  emails: [{ value: 'ines@example.org', type: 'work', primary: true }],
}

test('somebody whom a directory makes reaches a list through a group, until the directory shuts them out', async () => {
  const post = await receiveMails()
  const { scim, ask, signIn, listen, list } = await openDirectory()
  const { body: user } = await scim('POST', 'Users', ines)
  const { body: group } = await scim('POST', 'Groups', { displayName: 'Sales', members: [{ value: user.id }] })
  await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), groupUUID: group.id, roleId: 'listUser' }, list)

  const { password } = anja
  const hash = (await post.next()).link.pathname.split('/').at(-1) ?? ''
  await signIn('')('POST auth/organization-invite', { hash, password })
  const enter = () => signIn('')('POST auth/login', { emailOrUsername: ines.userName, password })
  const { token } = await enter()
  const socket = await listen(token)
  expect(await signIn(token)('GET lists/:listAllId', list)).toMatchObject({ id: list.listAllId })

  // As some directories write it.
  const shut = await scim('PATCH', `Users/${user.id}`, patch({ op: 'Replace', path: 'active', value: 'False' }))
  expect(shut.body.active).toBe(false)
  await expect.poll(() => socket.heard).toContainEqual({ messagetype: 'sync', modelName: 'me' })
  expect([await signIn(token)('GET lists/:listAllId', list), await enter()]).toMatchObject([
    { error: { statusCode: 401 } },
    { error: { code: 'FORBIDDEN_BY_ORGANIZATION' } },
  ])
  await scim('PATCH', `Users/${user.id}`, patch({ op: 'replace', value: { active: true } }))
  expect(await enter()).toHaveProperty('token')
})

test('directories find, page and change people and groups in the ways that they know', async () => {
  const { scim } = await openDirectory()
  const { body: first } = await scim('POST', 'Users', ines)
  const { body: second } = await scim('POST', 'Users', {
    userName: 'Noor',
    displayName: 'Noor Aziz',
    emails: [{ value: 'noor@example.org' }],
  })
  expect([first.displayName, second.emails[0].value]).toEqual(['Ines Costa', 'noor@example.org'])
  expect(await scim('POST', 'Users', { ...ines, userName: 'INES@example.org' })).toMatchObject({
    status: 409,
    body: { scimType: 'uniqueness' },
  })

  const find = async (filter: string) => {
    const { status, body } = await scim('GET', `Users?filter=${encodeURIComponent(filter)}`)
    return status === 200 ? body.Resources.map(({ userName }: { userName: string }) => userName) : body.scimType
  }
  for (const [filter, found] of [
    ['userName eq "INES@example.org"', [ines.userName]],
    ['urn:ietf:params:scim:schemas:core:2.0:User:externalId eq "x-1"', [ines.userName]],
    ['emails[type eq "work" and value co "noor"]', ['Noor']],
    ['(name.familyName sw "c" or userName eq "noor") and not (active eq false)', [ines.userName, 'Noor']],
    ['externalId pr', [ines.userName]],
    ['userName eq', 'invalidFilter'],
    ['(('.repeat(200), 'invalidFilter'],
  ] as const)
    expect(await find(filter), filter).toEqual(found)

  // Mara is the first.
  const { body: page } = await scim('GET', 'Users?startIndex=2&count=1&attributes=userName')
  expect(page).toMatchObject({
    totalResults: 3,
    startIndex: 2,
    itemsPerPage: 1,
    Resources: [{ userName: ines.userName }],
  })
  expect((await scim('GET', 'Users?count=0')).body).toMatchObject({ totalResults: 3, Resources: [] })

  const { body: group } = await scim('POST', 'Groups', { displayName: 'Sales' })
  const membersAfter = async (...operations: object[]) => {
    const { status, body } = await scim('PATCH', `Groups/${group.id}`, patch(...operations))
    return status === 200 ? body.members.map(({ display }: { display: string }) => display) : body.scimType
  }
  const one = { value: first.id }
  const other = { value: second.id }
  expect(await membersAfter({ op: 'Add', path: 'members', value: [one, other] })).toEqual(['Ines Costa', 'Noor Aziz'])
  expect(await membersAfter({ op: 'remove', path: `members[value eq "${first.id}"]` })).toEqual(['Noor Aziz'])
  expect(await membersAfter({ op: 'Remove', path: 'members', value: [other] })).toEqual([])
  expect(await membersAfter({ op: 'add', value: { members: [one] } })).toEqual(['Ines Costa'])
  expect(await membersAfter({ op: 'add', path: 'members', value: [{ value: group.id }] })).toBe('invalidValue')

  const renamed = await scim(
    'PATCH',
    `Users/${first.id}`,
    patch(
      { op: 'replace', path: 'name.familyName', value: 'Reis' },
      { op: 'replace', path: 'displayName', value: 'Ines Reis' },
      { op: 'replace', path: 'emails[type eq "work"].value', value: 'reis@example.org' },
    ),
  )
  expect(renamed.body).toMatchObject({
    displayName: 'Ines Reis',
    name: { familyName: 'Reis' },
    emails: [{ value: 'reis@example.org' }],
  })
  const names = Object.fromEntries(Array.from({ length: 20_000 }, (_, number) => [`name${number}`, '']))
  expect((await scim('PATCH', `Users/${first.id}`, patch({ op: 'add', value: names }))).body.scimType).toBe(
    'invalidSyntax',
  )
  expect((await scim('DELETE', `Users/${first.id}`)).status).toBe(204)
  expect((await scim('GET', `Users/${first.id}`)).status).toBe(404)
})

test('a directory reaches the accounts of its own organization only, and as long as it is let in', async () => {
  const { scim, scimAs, secret, ask, organization, jonas, mara, share } = await openDirectory()
  const other = (await (await share('kenji')).ask('GET auth/currentuser')).organizationId as number
  expect((await scimAs(secret, other)('GET', 'Users')).status).toBe(401)
  expect((await scimAs('a.b', organization.organizationId)('GET', 'Users')).status).toBe(401)

  // Jonas is a member, but his account is his own. Mara owns the organization.
  expect((await scim('GET', `Users/${jonas.uuid}`)).status).toBe(404)
  expect((await scim('DELETE', `Users/${mara.uuid}`)).status).toBe(403)
  expect((await scim('POST', 'Users', { userName: 'jonas@example.org' })).status).toBe(409)
  const groups = (await scim('GET', 'Groups')).body.Resources
  const print = groups.find(({ displayName }: { displayName: string }) => displayName === 'Print')
  await scim('PUT', `Groups/${print.id}`, { displayName: 'Printing', members: [] })
  const { groups: kept } = await ask('GET organizations/:organizationId/resources', organization)
  expect(kept.find(({ name }) => name === 'Printing')?.userIds).toEqual([jonas.userId])

  await ask('PUT organizations/:organizationId/scim', { scimIsEnabled: false }, organization)
  expect((await scim('GET', 'Users')).status).toBe(401)
})

test('what outsiders share with an address waits until its owner has confirmed it', async () => {
  const { scim, runtime, signIn, share, ask, list } = await openDirectory()
  const { body } = await scim('POST', 'Users', ines)
  const { id: userId } = (await ask('GET users/:userAllId/public', { userAllId: body.id })) as { id: number }
  const kenji = await share('kenji')
  const workspaceAllId = (await kenji.ask('POST workspaces', { name: 'Of others' })).id
  const give = { uuid: createUUID(), userUUID: body.id, roleId: 'workspaceUser' }
  await kenji.ask('POST workspaces/:workspaceAllId/accesses', give, { workspaceAllId })
  await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: body.id, roleId: 'listUser' }, list)

  // Signed in by the organization alone.
  const asInes = signIn(openSession(runtime.database, { userId, device: '' }))
  const seen = async () => (await asInes('GET users/me/workspacesWithLists')).map(({ name }) => name)
  expect(await seen()).toEqual(['Team'])
  runtime.database.exec(`DELETE FROM accountClaims WHERE userId = ${userId}`)
  expect(await seen()).toEqual(['Team', 'Of others'])
})

test('another address brings neither the letters nor the shares of the former one', async () => {
  const post = await receiveMails()
  const { scim, signIn, share } = await openDirectory()
  const own = 'mallory@example.org'
  const foreign = 'victor@example.org'
  const readdress = (id: string, value: string) =>
    scim('PATCH', `Users/${id}`, patch({ op: 'replace', path: 'emails', value: [{ value }] }))
  const keyOf = async () => (await post.next()).link.pathname.split('/').at(-1) ?? ''
  const { password } = anja

  // The letter that came to one's own address shows nothing about somebody else's.
  const { body: first } = await scim('POST', 'Users', { userName: own })
  const letter = await keyOf()
  await readdress(first.id, foreign)
  const enter = (hash: string) => signIn('')('POST auth/organization-invite', { hash, password })
  expect(errorKeyOf((await enter(letter)).error?.code ?? '')).toBe('HASH_INVALID')
  expect((await post.next()).to).toBe(foreign)

  const kenji = await share('kenji')
  const workspace = { workspaceAllId: (await kenji.ask('POST workspaces', { name: 'For Victor' })).id }
  const give = { uuid: createUUID(), userUUID: first.id, roleId: 'workspaceUser' }
  await kenji.ask('POST workspaces/:workspaceAllId/accesses', give, workspace)
  await readdress(first.id, own)
  await enter(await keyOf())
  const { token } = await signIn('')('POST auth/login', { emailOrUsername: own, password })
  expect((await signIn(token)('GET users/me/workspacesWithLists')).map(({ name }) => name)).not.toContain('For Victor')
  // It waits for Victor.
  const { accesses } = await kenji.ask('GET workspaces/:workspaceAllId/accesses', workspace)
  expect(accesses.map(({ roleId }) => roleId)).toEqual(['workspaceOwner', 'workspaceUser'])
})
