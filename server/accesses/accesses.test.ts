import { expect, test, vi } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import { receiveMails } from '../mail/testing'
import { openOrganization } from '../organizations/testing'
import { findRight, findUserIds, listTarget } from '../rights/rights'

type Input = [where: 'list' | 'workspace', whom: 'jonas' | 'design' | 'print' | 'public', roleId: string]

// biome-ignore format: a table
test.each<[string, Input[], string | undefined]>([
  ['a member of the organization has nothing by that', [], undefined],
  ['a group reaches those in its subgroups', [['list', 'design', 'listUser']], 'listUser'],
  ['of two groups the stronger one counts', [['list', 'design', 'listUser'], ['list', 'print', 'readOnlyListUser']], 'listUser'],
  ['his own goes before a stronger group', [['list', 'design', 'listAdmin'], ['list', 'jonas', 'readOnlyListUser']], 'readOnlyListUser'],
  ['a group of the workspace reaches its lists', [['workspace', 'design', 'workspaceUser']], 'workspaceUser'],
  ['the nearer place decides', [['workspace', 'jonas', 'workspaceAdmin'], ['list', 'print', 'readOnlyListUser']], 'readOnlyListUser'],
  ['a member stays one in a public list', [['workspace', 'jonas', 'workspaceAdmin'], ['list', 'public', 'readOnlyListUser']], 'workspaceAdmin'],
])('%s', async (_case, given, roleId) => {
  const { ask, list, listId, workspaceId, jonas, design, print, runtime, people } = await openOrganization()
  const recipients = { jonas: { userUUID: jonas.uuid }, design: { groupUUID: design.uuid }, print: { groupUUID: print.uuid } }
  for (const [where, whom, roleId] of given) {
    if (whom === 'public') await ask('PUT lists/:listAllId/publish', { roleId }, list)
    else if (where === 'list') await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), roleId, ...recipients[whom] }, list)
    else await ask('POST workspaces/:workspaceAllId/accesses', { uuid: createUUID(), roleId, ...recipients[whom] }, { workspaceAllId: workspaceId })
  }
  const { database } = runtime
  expect(findRight({ database, caller: people.findCaller(jonas.token) ?? {} }, listTarget(listId))?.roleId).toBe(roleId)
  expect(findUserIds(database, listTarget(listId)).includes(jonas.userId), 'he is told').toBe(Boolean(roleId))
  expect((await jonas.ask('GET users/me/workspacesWithLists')).length, 'he finds it').toBe(roleId ? 1 : 0)
  const own = await jonas.ask('GET users/me/sync-accesses')
  const nearest = ['List', 'Workspace'].flatMap(type => own.filter(({ resourceType }) => resourceType === type))[0]
  expect(nearest?.roleId, 'his device knows').toBe(roleId)
})

test('whom a group has let in stays when the list goes to another organization, and its next member does not get in', async () => {
  const { ask, workspaceId, listId, runtime, jonas, print, design, organization, share } = await openOrganization()
  const team = { workspaceAllId: workspaceId }
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), roleId: 'workspaceUser', groupUUID: design.uuid },
    team,
  )
  const kenji = await share('kenji')
  const own = { organizationId: (await kenji.ask('GET auth/currentuser')).organizationId as number }
  const { id: userId } = await ask('GET auth/currentuser')
  const member = { uuid: createUUID(), userId, roleId: 'organizationUser' }
  await kenji.ask('POST organizations/:organizationId/accesses', member, own)
  expect((await ask('PUT workspaces/:workspaceAllId/organization', own, team)).error).toBeUndefined()
  await ask('POST organizations/:organizationId/members', { userUUID: kenji.uuid }, organization)
  const joining = { ...organization, id: print.id, userId: kenji.userId }
  await ask('PUT organizations/:organizationId/groups/:id/users/:userId', joining)
  expect(findUserIds(runtime.database, listTarget(listId)).sort()).toEqual([userId, jonas.userId].sort())
})

test('no link makes an administrator, no owner is made or removed, and no foreign group gets in', async () => {
  const { ask, list, jonas, organization, design, print } = await openOrganization()
  const share = (access: object) => ask('POST lists/:listAllId/accesses', { uuid: createUUID(), ...access }, list)
  const own = { organizationId: (await jonas.ask('GET auth/currentuser')).organizationId as number }
  const { group: foreign } = await jonas.ask(
    'POST organizations/:organizationId/groups',
    { uuid: createUUID(), name: 'His' },
    own,
  )
  const [owner] = (await ask('GET lists/:listAllId/accesses', list)).accesses
  const refusals = [
    await ask('PUT lists/:listAllId/publish', { roleId: 'listAdmin' }, list),
    await share({ roleId: 'listAdmin', provider: 'password', providerData: { name: '', password: 'kettle' } }),
    await share({ roleId: 'listOwner', userUUID: jonas.uuid }),
    await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: owner?.uuid ?? '' }),
    await share({ groupUUID: foreign.uuid }),
    await ask('PUT organizations/:organizationId/groups/:id/subgroups/:subgroupId', {
      ...organization,
      id: print.id,
      subgroupId: design.id,
    }),
    await jonas.ask('DELETE organizations/:organizationId/groups/:id', { ...own, id: design.id }),
  ]
  expect(refusals.map(({ error }) => error?.statusCode)).toEqual([400, 400, 400, 403, 404, 400, 404])
})

test('a password opens its list until it expires, and only those who share the list learn its link', async () => {
  const { ask, list, share, signIn } = await openList()
  const uuid = createUUID()
  const end = Date.now() + 3_600_000
  const providerData = { name: 'Press', password: 'green7kettle', expires_at: new Date(end).toISOString() }
  const past = { ...providerData, expires_at: new Date(Date.now() - 1000).toISOString() }
  expect(
    await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), provider: 'password', providerData: past }, list),
  ).toMatchObject({ error: { code: 'C21' } })
  const made = await ask('POST lists/:listAllId/accesses', { uuid, provider: 'password', providerData }, list)
  expect(JSON.stringify(made)).not.toContain('kettle')
  const links = async (asking = ask) =>
    (await asking('GET lists/:listAllId/accesses', list)).accesses.filter(({ provider }) => provider).length
  expect([await links(), await links((await share('jonas', 'listUser')).ask)]).toEqual([1, 0])

  const unlock = () =>
    signIn('')('PUT auth/accesses/:accessAllId/password', { password: providerData.password }, { accessAllId: uuid })
  const guest = signIn((await unlock()).token)
  expect((await guest('GET lists/:listAllId', list)).name).toBe('Tasks')
  const later = vi.spyOn(Date, 'now').mockReturnValue(end)
  const answers = [await guest('GET lists/:listAllId', list), await unlock()]
  later.mockRestore()
  expect(answers.map(({ error }) => error?.code)).toEqual(['C2', 'C2'])
})

test('what somebody is kept from is told only to those who decide on it', async () => {
  const { ask, list, field, listen, share } = await openList()
  const filter = { AND: { TERMS: [{ elementId: field('notes').id, text: 'severance', modus: 'contains' }] } }
  const restrictions = {
    entryRestrictions: { filter },
    elementRestrictions: { mode: 'denyList', elementIds: [field('notes').id] },
  }
  const reader = await share('kenji', 'readOnlyListUser')
  const admin = await share('amira', 'listAdmin')
  const sockets = [await listen(reader.token), await listen(admin.token)]
  const jonas = await share('jonas', 'listUser', restrictions)
  await expect
    .poll(() => sockets.map(({ heard }) => JSON.stringify(heard).includes(jonas.accessUuid)))
    .toEqual([true, true])
  const answers = await Promise.all([reader, admin, jonas].map(each => each.ask('GET lists/:listAllId/accesses', list)))
  const tells = [...sockets.map(({ heard }) => heard), ...answers].map(told =>
    JSON.stringify(told).includes('severance'),
  )
  expect(tells).toEqual([false, true, false, true, false])
  const seen = answers[0]?.accesses.find(({ uuid }) => uuid === jonas.accessUuid)
  expect(seen?.entryRestrictions, 'that there is something').toBeTruthy()
  expect(await ask('GET lists/:listAllId/accesses', list)).toMatchObject({
    accesses: expect.arrayContaining([expect.objectContaining(restrictions)]),
  })
})

test('whoever got another role in the folder asks anew what others are kept from in its lists', async () => {
  const { ask, list, listId, workspaceId, share } = await openList()
  const kenji = await share('kenji')
  const folder = { workspaceAllId: workspaceId }
  const accessAllId = createUUID()
  const access = { uuid: accessAllId, userUUID: kenji.uuid, roleId: 'readOnlyWorkspaceUser' }
  await ask('PUT lists/:listAllId/visibility', { visibility: 1 }, list)
  await ask('POST workspaces/:workspaceAllId/accesses', access, folder)
  const readTime = async () =>
    String((await kenji.ask('POST multiple-lists/updated-at', { listIds: [listId] }))[listId]?.listAccesses)
  const before = await readTime()
  await ask(
    'PUT workspaces/:workspaceAllId/accesses/:accessAllId',
    { roleId: 'workspaceAdmin' },
    { ...folder, accessAllId },
  )
  expect(Date.parse(await readTime())).toBeGreaterThan(Date.parse(before))
})

test('of a public list hears only who has asked for it, and it comes back hiding what it hid', async () => {
  const { ask, list, listId, field, listen, share, signIn } = await openList()
  const { publicAccess } = await ask('PUT lists/:listAllId/publish', {}, list)
  const elementRestrictions = { mode: 'denyList', elementIds: [field('dueDate').id] }
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { elementRestrictions },
    { ...list, accessAllId: publicAccess?.uuid ?? '' },
  )
  await ask('PUT lists/:listAllId/unpublish', list)
  expect((await signIn('')('GET lists/:listAllId', list)).error?.code).toBe('C2')
  await ask('PUT lists/:listAllId/publish', {}, list)
  expect(await signIn('')('GET lists/:listAllId/elements', list)).not.toContainEqual(field('dueDate'))

  const { token } = await share('jonas')
  const stranger = await listen(token)
  const visitor = await listen(token)
  visitor.say({ messagetype: 'joinRooms', rooms: [`tavrik_room_list_${listId}`], accessToken: token })
  await ask('PUT lists/:listAllId', { name: 'Open' }, list)
  await expect
    .poll(() => visitor.heard)
    .toContainEqual(expect.objectContaining({ data: expect.objectContaining({ name: 'Open' }) }))
  expect(stranger.heard).toEqual([])
})

test('people are found by a part of their names only where one works with them', async () => {
  const { ask, share, list, listId } = await openList()
  const [jonas, stranger] = [await share('jonas', 'listUser'), await share('kenji')]
  const find = async (query: string, includeSelf?: boolean) =>
    (await ask('GET users', { query, includeSelf })).users.map(({ username }) => username)
  expect([await find('A'), await find('', false), await find('kenj'), await find('Kenji@example.org')]).toEqual([
    ['jonas', 'mara'],
    ['jonas'],
    [],
    ['kenji'],
  ])
  expect(await ask('GET users/me/matching-accesses/:userAllId', { userAllId: jonas.userId })).toEqual({
    workspaceIds: [],
    listIds: [listId],
  })

  // Spreadsheets name by their addresses also those who were invited a minute ago.
  const email = 'leo@example.org'
  await ask('POST lists/:listAllId/invites', { name: 'Leo', email }, list)
  const findLeo = async (asking: typeof ask) =>
    (await asking('GET users', { query: email })).users.map(({ fullname }) => fullname)
  expect([await findLeo(ask), await findLeo(stranger.ask)]).toEqual([['Leo'], []])
})

test('a guest who has one list of a workspace is not told who else works there', async () => {
  const { ask, share, workspaceId, list, field } = await openList()
  const kenji = await share('kenji')
  const access = { uuid: createUUID(), userUUID: kenji.uuid, roleId: 'workspaceUser' }
  await ask('POST workspaces/:workspaceAllId/accesses', access, { workspaceAllId: workspaceId })
  const amira = await share('amira', 'listUser')
  const shownTo = async (asking: typeof ask) => [
    (await asking('GET users', {})).users.map(({ username }) => username),
    (await asking('GET users/me/views/user-assignments/suggested-users', { limit: 10 })).map(
      ({ username }) => username,
    ),
  ]
  expect(await shownTo(amira.ask)).toEqual([['amira', 'mara'], ['mara']])
  expect(await shownTo(kenji.ask), 'members know the guests of their lists').toEqual([
    ['amira', 'kenji', 'mara'],
    ['amira', 'mara'],
  ])

  // What the guest reads of somebody bears the name that they have now.
  const renamed = async () =>
    (await amira.ask('GET users/me/renamed-people', { since: 0 })).map(({ fullname }) => fullname)
  await kenji.ask('PUT users/me', { fullname: 'Kenji Ito' })
  expect(await renamed()).not.toContain('Kenji Ito')
  const assigned = toValue(`${field('assignments').uuid}_persons`, [kenji.userId])
  await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...assigned }, list)
  expect(await renamed()).toContain('Kenji Ito')
})

test('nobody takes over an invitation by sending it to an address of his own', async () => {
  const { ask, list, share } = await openList()
  const { id: userAllId } = await ask(
    'POST lists/:listAllId/invites',
    { name: 'Ines Park', email: 'ines@example.org' },
    list,
  )
  expect(await ask('GET lists/:listAllId/invites', list)).toMatchObject([{ fullname: 'Ines Park' }])
  const { ask: asAdmin } = await share('jonas', 'listAdmin')
  expect(
    (await asAdmin('POST users/:userAllId/invite', { name: 'Ines', email: 'his@example.org' }, { userAllId })).error
      ?.code,
  ).toBe('E3')
})

test('whoever shows that an address is theirs takes over what was shared with it', async () => {
  const post = await receiveMails()
  const { ask, list, share, signIn } = await openList()
  const { ask: askAsJonas } = await share('jonas')
  const email = 'jonas@work.example.org'
  await ask('POST lists/:listAllId/invites', { name: 'Jonas', email }, list)
  const { id } = (await ask('GET lists/:listAllId/invites', list))[0] as { id: number }
  await post.next()

  const { emails } = await askAsJonas('POST users/me/emails', { email, password: '' })
  const hash = (await post.next()).link.searchParams.get('hash') ?? ''
  expect((await askAsJonas('GET lists/:listAllId', list)).error?.statusCode).toBe(404)
  await signIn('')(
    'PUT emails/:emailAllId/verify',
    { timestamp: '', hash },
    { emailAllId: emails?.at(-1)?.id as number },
  )
  expect(await askAsJonas('GET lists/:listAllId', list)).toMatchObject({ id: list.listAllId })
  expect((await ask('GET lists/:listAllId/invites', list)).map(person => person.id)).not.toContain(id)
})
