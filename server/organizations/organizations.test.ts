import { expect, test } from 'vitest'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { anja } from '../accounts/testing'
import { receiveMails } from '../mail/testing'
import { openOrganization } from './testing'

const byOrganization = new TavrikError('FORBIDDEN_BY_ORGANIZATION').toRecord().code
const keyIn = ({ link }: { link: URL }) => link.pathname.split('/').at(-1) ?? ''

test('an account that an organization makes is managed by it only when its person comes by the link', async () => {
  const post = await receiveMails()
  const { ask, signIn, organization } = await openOrganization()
  const guest = signIn('')
  const create = (email: string) =>
    ask('POST organizations/:organizationId/users', { name: anja.fullname, email }, organization)
  const isManaged = async (email: string) =>
    (await guest('POST auth/login', { emailOrUsername: email, password: anja.password })).user.organizationId ===
    organization.organizationId

  await create('ines@example.org')
  expect(
    await guest('POST auth/organization-invite', { hash: keyIn(await post.next()), password: anja.password }),
  ).toEqual({ email: 'ines@example.org' })
  expect(await isManaged('ines@example.org')).toBe(true)

  const { id: userId } = await create(anja.email)
  await post.next()
  await guest('POST auth/register', anja)
  const { link } = await post.next()
  const { token } = await guest(
    'PUT emails/:emailAllId/verify',
    { timestamp: 0, hash: link.searchParams.get('hash') ?? '' },
    { emailAllId: keyIn({ link }) },
  )
  const own = await signIn(token)('GET auth/currentuser')
  expect(own.organizationId).not.toBe(organization.organizationId)
  expect(await ask('DELETE organizations/:organizationId/users/:userId', { ...organization, userId })).toMatchObject({
    error: { code: 'A5' },
  })
})

test('an account that is asked for again, since the answer got lost, is the same; nobody gets that of a member', async () => {
  const { ask, organization, faults } = await openOrganization()
  const create = (email: string, uuid: string) =>
    ask('POST organizations/:organizationId/users', { name: 'Ines Park', email, uuid }, organization)
  const uuid = createUUID()
  faults.loseNextAnswer('POST organizations/:organizationId/users')
  await expect(create('ines@example.org', uuid)).rejects.toThrow()
  const made = await create('ines@example.org', uuid)
  expect(await create('ines@example.org', createUUID())).toMatchObject({ error: { code: 'C14' } })
  expect(
    (await ask('GET organizations/:organizationId/users', organization)).users.filter(
      ({ fullname }) => fullname === 'Ines Park',
    ),
  ).toMatchObject([{ id: made.id }])
})

test('an account is handed over by its own person; then the rules hold for it, until it is let go', async () => {
  const post = await receiveMails()
  const { ask, organization, jonas, share } = await openOrganization()
  const own = (await jonas.ask('GET auth/currentuser')).organizationId
  const addresses = async () =>
    (await ask('GET organizations/:organizationId/users', organization)).users.find(({ id }) => id === jonas.userId)
      ?.emails.length
  const rename = async () => (await jonas.ask('PUT users/me', { fullname: createUUID() })).error?.code
  await ask('PUT organizations/:organizationId/permissions', { canUsersChangeTheirNames: false }, organization)
  await ask('POST organizations/:organizationId/acquisition', { userUUID: jonas.uuid }, organization)
  const mail = await post.next()
  const hash = keyIn(mail)
  expect(mail.text).toContain((await ask('GET users/me/organizations')).organizations[0]?.name)
  expect(
    await (await share('kenji')).ask('PUT organizations/:organizationId/acquisition', { hash }, organization),
  ).toMatchObject({ error: { code: 'E2' } })
  expect([await addresses(), await rename()]).toEqual([0, undefined])

  await jonas.ask('PUT organizations/:organizationId/acquisition', { hash }, organization)
  expect([await addresses(), await rename()]).toEqual([1, byOrganization])
  await ask(
    'PUT organizations/:organizationId/settings',
    { settings: { installableApps: { todos: false, base: false } } },
    organization,
  )
  const install = async (appType: string) => (await jonas.ask('POST users/me/apps', { appType })).error?.code
  expect([await install('todos'), await install('forms')]).toEqual([byOrganization, undefined])

  await ask('DELETE organizations/:organizationId/members/:userId', { ...organization, userId: jonas.userId })
  expect(await jonas.ask('GET users/me/organizations')).toMatchObject({
    primaryOrganizationId: own,
    organizations: [{ id: own }],
  })
  expect(await rename()).toBeUndefined()
})

test('administrators look after all lists, see their guests, and can keep strangers out', async () => {
  const { ask, list, organization, jonas, share } = await openOrganization()
  const kenji = await share('kenji', 'listUser')
  const amira = await share('amira')
  const admit = async (userUUID: string) =>
    (await jonas.ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID }, list)).error?.code
  expect(await admit(jonas.uuid)).toBe('C2')
  await ask(
    'POST organizations/:organizationId/accesses',
    { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationAdmin' },
    organization,
  )
  await ask(
    'PUT organizations/:organizationId/settings',
    { settings: { preventExternalUserAccesses: true } },
    organization,
  )
  expect([await admit(amira.uuid), await admit(jonas.uuid)]).toEqual([byOrganization, undefined])
  const byPassword = { provider: 'password', providerData: { name: 'Press', password: 'kettle' } }
  const opened = [
    await ask('PUT lists/:listAllId/publish', { roleId: 'readOnlyListUser' }, list),
    await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), ...byPassword }, list),
    await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list),
  ]
  expect(opened.map(({ error }) => error?.code)).toEqual([byOrganization, byOrganization, undefined])

  const guests = async () =>
    (await jonas.ask('GET organizations/:organizationId/resources', organization)).externalUsers.map(
      ({ username }) => username,
    )
  expect(await guests()).toEqual(['kenji'])
  const { users } = await ask('GET organizations/:organizationId/resources', organization)
  expect(users.find(({ username }) => username === 'mara')?.last_seen).toMatch(/^\d{4}-/)
  const [known] = (await kenji.ask('GET users/me/organizations')).organizations
  expect([known?.name, known?.roleId, known?.volumeDetails]).toEqual(['Mara Lindqvist', undefined, undefined])
  await jonas.ask('DELETE organizations/:organizationId/members/:userId/accesses', {
    ...organization,
    userId: kenji.userId,
  })
  expect(await guests()).toEqual([])
})

test('whoever is taken out of an organization keeps nothing in it: what they owned is its owner’s', async () => {
  const { ask, organization, jonas } = await openOrganization()
  const { organizationId } = organization
  const access = { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationUser' }
  await ask('POST organizations/:organizationId/accesses', access, organization)
  const folder = await jonas.ask('POST workspaces', { name: 'Repairs', organizationId })
  const kind = { name: 'Orders', resourceType: 'taskList' } as const
  const { id } = await jonas.ask('POST workspaces/:workspaceAllId/lists', kind, { workspaceAllId: folder.id })
  await ask('DELETE organizations/:organizationId/members/:userId', { ...organization, userId: jonas.userId })
  await ask('DELETE organizations/:organizationId/members/:userId/accesses', { ...organization, userId: jonas.userId })
  expect((await jonas.ask('GET lists/:listAllId', { listAllId: id })).error).toBeTruthy()
  const people = (await ask('GET lists/:listAllId/accesses', { listAllId: id })).users
  expect(people.map(({ username }) => username)).toEqual(['mara'])
})

test('an import takes names as files have them', async () => {
  const { ask, organization } = await openOrganization()
  const names = ['Weber, Anna', 'J.Smith', 'R&D Office', 'Maria del Carmen de la Cruz Lopez', '', '4711']
  const users = names.map((name, index) => ({ name, email: `${index}1@example.org` }))
  const { created } = await ask('POST organizations/:organizationId/users/import', { users }, organization)
  expect(created).toHaveLength(names.length)
  const all = (await ask('GET organizations/:organizationId/users', organization)).users
  expect(all.slice(-names.length).map(({ fullname }) => fullname)).toEqual([
    'Anna Weber',
    'J Smith',
    'R D Office',
    'Maria del Carmen de la',
    'New member',
    'New member',
  ])
})

test('a whole company can be imported in a day, and takes nobody the invitations of single people', async () => {
  const { ask, organization, jonas } = await openOrganization()
  // Whoever runs the server has no limit.
  const access = { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationAdmin' }
  await ask('POST organizations/:organizationId/accesses', access, organization)
  const newcomers = (count: number, name: string) =>
    Array.from({ length: count }, (_, index) => ({ name: 'Kim', email: `${name}${index}@example.org` }))
  const importAll = (users: { name: string; email: string }[]) =>
    jonas.ask('POST organizations/:organizationId/users/import', { users }, organization)
  expect((await importAll(newcomers(201, 'first'))).created).toHaveLength(201)
  const single = { name: 'Kim', email: 'single@example.org' }
  expect(await jonas.ask('POST organizations/:organizationId/users', single, organization)).toMatchObject({
    fullname: 'Kim',
  })
  expect(await importAll(newcomers(800, 'second'))).toMatchObject({ error: { code: 'D2' } })
})

test('an organization goes on knowing the address by which it invited somebody, and no other', async () => {
  const post = await receiveMails()
  const { ask, signIn, organization, jonas, list } = await openOrganization()
  const invited = { name: anja.fullname, email: anja.email }
  const { user } = await ask('POST organizations/:organizationId/members/invites', invited, organization)
  expect((await post.next()).text).toContain('The invitation is for “')
  await signIn('')('POST auth/register', anja)
  const { link } = await post.next()
  const given = { timestamp: 0, hash: link.searchParams.get('hash') ?? '' }
  const { token } = await signIn('')('PUT emails/:emailAllId/verify', given, { emailAllId: keyIn({ link }) })
  await signIn(token)('POST users/me/emails', { email: 'private@example.org', password: anja.password })
  const { users } = await ask('GET organizations/:organizationId/users', organization)
  const addressesOf = (id: number) => users.find(each => each.id === id)?.emails.map(({ email }) => email)
  expect([addressesOf(user.id), addressesOf(jonas.userId)]).toEqual([[anja.email], []])

  // In what people wrote it shows no more, and to nobody else.
  await ask('PUT lists/:listAllId/publish', { roleId: 'commentOnlyListUser' }, list)
  const readers = [ask, signIn(token), jonas.ask, signIn('')]
  for (const say of readers) await say('POST users/me/lists/:listAllId/activities', { message: 'Hello' }, list)
  const feeds = await Promise.all(
    readers.map(read => read('GET lists/:listAllId/activities', { ...list, filter: activityTypes.FILTER.COMMENTS })),
  )
  expect(feeds.map(({ activities }) => activities.reverse().map(({ userEmail }) => userEmail))).toEqual([
    ['mara@example.org', anja.email, undefined, undefined],
    [undefined, anja.email, undefined, undefined],
    [undefined, undefined, 'jonas@example.org', undefined],
    [undefined, undefined, undefined, undefined],
  ])
})
