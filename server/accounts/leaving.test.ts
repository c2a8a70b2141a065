import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import { receiveMails } from '../mail/testing'
import { openOrganization } from '../organizations/testing'
import { issueKey } from './keys'
import { readAccount } from './people'
import { exportedElsewhere, exportedTables } from './personal-data'
import { anja, openServer } from './testing'
import { hashOf, recordsByToken } from './tokens'

const keyIn = ({ link }: { link: URL }) => link.pathname.split('/').at(-1) ?? ''

test('people hand over what others work in before they delete their account, and nothing is left without an owner', async () => {
  const { ask, runtime, mara, jonas, organization, listId, list, workspaceId } = await openOrganization()
  await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser' }, list)
  const unsettled = async () =>
    (await ask('GET users/me/unsettled-places')).map(({ resourceType, successors }) => [
      resourceType,
      successors.map(({ username }) => username),
    ])
  const remove = () => ask('DELETE users/me', { password: '' })

  expect(await unsettled()).toEqual([
    ['Organization', ['jonas']],
    ['List', ['jonas']],
  ])
  expect(await remove()).toMatchObject({ error: { code: 'E3' } })
  expect(readAccount(runtime.database, mara.id)?.deprecated_at).toBeNull()

  await runtime.actAs({ user: mara })('TRANSFER_LIST_OWNERSHIP', { id: listId }, { userId: jonas.userId })
  await ask(
    'POST organizations/:organizationId/accesses',
    { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationAdmin' },
    organization,
  )
  expect(await unsettled()).toEqual([])
  expect(await remove()).toBeUndefined()

  const rolesIn = (accesses: readonly { userId?: number | null; roleId: string }[]) =>
    accesses.flatMap(({ userId, roleId }) => (userId ? [[userId, roleId]] : []))
  expect(rolesIn((await jonas.ask('GET lists/:listAllId/accesses', list)).accesses)).toEqual([
    [jonas.userId, 'listOwner'],
  ])
  // Nobody else knew this workspace: it belongs to the organization all the same.
  expect(
    rolesIn((await jonas.ask('GET workspaces/:workspaceAllId/accesses', { workspaceAllId: workspaceId })).accesses),
  ).toEqual([[jonas.userId, 'workspaceOwner']])
  expect((await jonas.ask('GET organizations/:organizationId/details', organization)).roleId).toBe('organizationOwner')
})

test('a folder that was handed over moves to the organization of its new owner when nobody is left in the old one', async () => {
  const { ask, runtime, workspaceId, share } = await openList()
  const kenji = await share('kenji')
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID: kenji.uuid },
    { workspaceAllId: workspaceId },
  )
  const [unsettled] = await ask('GET users/me/unsettled-places')
  expect(unsettled).toMatchObject({ resourceId: workspaceId, contents: [{ resourceType: 'List' }] })
  const act = runtime.actAs({ user: await ask('GET auth/currentuser') })
  for (const { resourceId } of unsettled?.contents ?? [])
    await act('TRANSFER_LIST_OWNERSHIP', { id: resourceId }, { userId: kenji.userId })
  await act('TRANSFER_WORKSPACE_OWNERSHIP', { id: workspaceId }, { userId: kenji.userId })
  await ask('DELETE users/me', { password: '' })

  const { organizations, primaryOrganizationId } = await kenji.ask('GET users/me/organizations')
  expect(organizations.map(({ id }) => id)).toEqual([primaryOrganizationId])
})

test('whoever runs the server alone appoints somebody else first, best a colleague', async () => {
  const { guest, enter } = await openServer()
  await guest('POST auth/register', anja)
  await guest('POST auth/register', { ...anja, fullname: 'Omar Said', email: 'omar@example.org' })
  await guest('POST auth/register', { ...anja, fullname: 'Ines Holm', email: 'ines@example.org' })
  const first = await enter(anja.email)
  const second = await enter('ines@example.org')
  const userId = second.user?.id
  const organization = { organizationId: first.user?.organizationId as number }
  const member = { uuid: createUUID(), userId, roleId: 'organizationAdmin' }
  await first.ask('POST organizations/:organizationId/accesses', member, organization)
  const [server] = await first.ask('GET users/me/unsettled-places')
  expect(server?.successors.map(({ fullname }) => fullname)).toEqual(['Ines Holm', 'Omar Said'])
  const remove = () => first.ask('DELETE users/me', { password: anja.password })
  expect(await remove()).toMatchObject({ error: { code: 'E3' } })
  expect(await second.ask('PUT admin/successor', { userId })).toMatchObject({ error: { code: 'A5' } })
  await first.ask('PUT admin/successor', { userId })
  expect(await remove()).toBeUndefined()
  expect((await second.ask('GET auth/currentuser')).isSuperAdmin).toBe(true)
})

test('what somebody owned whose account others delete passes to the owner of their organization', async () => {
  const post = await receiveMails()
  const { ask, signIn, organization, mara } = await openOrganization()
  const guest = signIn('')
  const { id: userId } = await ask(
    'POST organizations/:organizationId/users',
    { name: anja.fullname, email: anja.email },
    organization,
  )
  await guest('POST auth/organization-invite', { hash: keyIn(await post.next()), password: anja.password })
  const { token } = await guest('POST auth/login', { emailOrUsername: anja.email, password: anja.password })
  await ask(
    'POST organizations/:organizationId/accesses',
    { uuid: createUUID(), userId, roleId: 'organizationUser' },
    organization,
  )
  const { id } = await signIn(token)('POST workspaces', { name: 'Archive' })
  const workspace = { workspaceAllId: id as number }
  expect(await ask('GET workspaces/:workspaceAllId/accesses', workspace)).toMatchObject({ error: { code: 'C2' } })

  await ask('DELETE organizations/:organizationId/users/:userId', { ...organization, userId })
  expect((await ask('GET workspaces/:workspaceAllId/accesses', workspace)).accesses).toMatchObject([
    { userId: mara.id, roleId: 'workspaceOwner' },
  ])
})

test('links that are still out when an account is deleted open nothing', async () => {
  const post = await receiveMails()
  const { ask, runtime, signIn, organization, jonas } = await openOrganization()
  const { database } = runtime
  const { userId } = jonas
  const guest = signIn('')
  const password = anja.password
  const invited = await ask(
    'POST organizations/:organizationId/users',
    { name: 'Anja', email: anja.email },
    organization,
  )
  const invitation = keyIn(await post.next())
  await guest('POST auth/passwordreset/init', { email: 'jonas@example.org' })
  const { link } = await post.next()
  const [userShortId = '', hash = ''] = link.pathname.split('/').slice(-2)
  const printed = issueKey(database, 'session', userId)
  const appSecret = 'secret of the app'
  const fromOutside = recordsByToken('outsideSignIns').add(
    database,
    { userId, source: 'code', redirectUrl: '', browser: `app ${hashOf(appSecret)}` },
    60_000,
  )

  for (const id of [invited.id, userId]) await ask('DELETE users/:userId', { userId: id })
  const answers = [
    await guest('POST auth/register', { fullname: anja.fullname, password, hash: invitation }),
    await guest('POST auth/passwordreset/finish', {
      userShortId,
      hash,
      newPassword: password,
      newPasswordConfirmation: password,
    }),
    await guest('POST auth/login/code', { code: printed }),
    await guest('POST auth/login/code', { code: fromOutside, appSecret }),
  ]
  expect(answers.map(answer => answer?.error?.code)).toEqual(['E2', 'E2', 'E2', 'E2'])
})

test('personal data names every table that knows people, and holds what the person wrote', async () => {
  const { ask, runtime, list, jonas } = await openOrganization()
  const knowing = runtime.database
    .prepare(
      `SELECT DISTINCT tables.name FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns
      LEFT JOIN pragma_foreign_key_list(tables.name) AS keys ON keys."from" = columns.name
      WHERE tables.type = 'table' AND (keys."table" = 'users' OR columns.name IN ('userId', 'receiverId', 'created_by'))`,
    )
    .all()
    .map(({ name }) => name as string)
  expect(knowing.filter(name => ![...exportedTables, ...exportedElsewhere].includes(name))).toEqual([])

  await ask('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: 'Paper is late' }, list)
  const { account, records } = await ask('GET users/me/personal-data')
  expect(account.username).toBe('mara')
  expect(records.activities).toContainEqual(expect.objectContaining({ comment: 'Paper is late' }))
  expect(JSON.stringify((await jonas.ask('GET users/me/personal-data')).records)).not.toContain('Paper is late')
})
