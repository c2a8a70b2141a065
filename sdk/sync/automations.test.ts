import { expect, onTestFinished, test, vi } from 'vitest'
import { openList } from '#server/lists/testing'
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { createUUID } from '#shared/utils/random'
import { holdNextAnswer } from '../transport/testing'
import { openStore } from './testing'

test('automations and meetings come with a role and go with it, and pages hear of each', async () => {
  vi.stubEnv('TAVRIK_MEETING_DOMAIN', 'video.example.org')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { url, ask, listId, share, runtime } = await openList()
  const user = await ask('GET auth/currentuser')
  const act = runtime.actAs({ user })
  const named = { organizationId: user.organizationId as number, uuid: createUUID() }
  await act('CREATE_AUTOMATION', named, { name: 'Tidy up', trigger: whenCreatedIn(listId), actions: [archive()] })
  await ask('POST meetings', { listId })
  const store = await openStore({ url, token: (await share('jonas')).token })
  onTestFinished(store.end)
  const look = async () =>
    [...(await store.load('AUTOMATIONS', 'load', {})), ...(await store.load('MEETINGS', 'load', {}))].map(
      ({ name }) => name,
    )
  await expect.poll(() => store.SocketService.getSparkId()).toBeDefined()
  expect(await look()).toEqual([])

  const { accessUuid } = await share('jonas', 'listAdmin')
  await expect.poll(look).toEqual(['Tidy up', 'Tasks'])
  await act('UPDATE_AUTOMATION', named, { name: 'Archive' })
  await expect.poll(look).toEqual(['Archive', 'Tasks'])
  expect((await store.load('AUTOMATION', 'loadActivities', named, { limit: 1 })).thereAreMoreResults).toBe(true)
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { listAllId: listId, accessAllId: accessUuid })
  await expect.poll(look).toEqual([])
  const told = store.events.flatMap(event =>
    event.name === 'resourceChanged' && event.resource === 'AUTOMATIONS' ? Object.keys(event.changes) : [],
  )
  expect(told).toEqual(['reloadNeeded', 'added', 'changed', 'removed'])
})

test('what somebody got to see and has lost again goes, though all is as it was before', async () => {
  const { url, ask, listId, workspaceId, share, runtime } = await openList()
  const user = await ask('GET auth/currentuser')
  const { id: own } = await ask('POST workspaces', { name: 'Own' })
  const jonas = await share('jonas')
  const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceAdmin' }
  await ask('POST workspaces/:workspaceAllId/accesses', access, { workspaceAllId: workspaceId })
  const hide = (listAllId: number) =>
    ask('PUT lists/:listAllId/move/:workspaceAllId', {}, { listAllId, workspaceAllId: own })
  await hide(listId)
  const store = await openStore({ url, token: jonas.token })
  const look = async () => [
    ...(await store.load('AUTOMATIONS', 'load', {})).map(({ name }) => name),
    ...(store.inMemoryDb.getData().get('WORKSPACES_WITH_LISTS', {}) ?? []).flatMap(({ lists = [] }) =>
      lists.map(({ name }) => name),
    ),
  ]
  await expect.poll(() => store.SocketService.getSparkId()).toBeDefined()
  await store.command('syncAllUserResources', undefined)
  expect(await look()).toEqual([])

  const ideas = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Ideas' }, { workspaceAllId: workspaceId })
  await runtime.actAs({ user })(
    'CREATE_AUTOMATION',
    { organizationId: user.organizationId as number, uuid: createUUID() },
    { name: 'Tidy up', trigger: whenCreatedIn(ideas.id), actions: [archive()] },
  )
  await expect.poll(look).toEqual(['Tidy up', 'Ideas'])
  await hide(ideas.id)
  await expect.poll(look).toEqual([])
})

test('the organization of a folder that was archived for a moment is there again', async () => {
  const { url, ask, workspaceId, share } = await openList()
  const folder = { workspaceAllId: workspaceId }
  const jonas = await share('jonas', 'listUser')
  const store = await openStore({ url, token: jonas.token })
  await store.SocketService.getSparkId()
  store.SocketService.close()
  // The first one brings the accesses too, and leaves them to be looked at once more.
  for (const _ of [1, 2]) await store.command('syncAllUserResources', undefined)
  const count = () => store.inMemoryDb.getData().get('ORGANIZATIONS_CONTAINER', {})?.organizations.length
  expect(count()).toBe(2)
  await ask('DELETE workspaces/:workspaceAllId', folder)
  await store.command('syncOrganizations', undefined)
  expect(count()).toBe(1)
  await ask('PUT deprecated-workspaces/:workspaceAllId/restore', folder)
  await store.command('syncAllUserResources', undefined)
  expect(count()).toBe(2)
})

test('what came while a folder was archived for a moment is asked for again, also where word of it came meanwhile', async () => {
  const { url, ask, workspaceId, share } = await openList()
  const { organizationId } = await ask('GET auth/currentuser')
  const folder = { workspaceAllId: workspaceId }
  const jonas = await share('jonas', 'listUser')
  const store = await openStore({ url, token: jonas.token })
  await store.SocketService.getSparkId()
  for (const _ of [1, 2]) await store.command('syncAllUserResources', undefined)
  const toldOf = () => new Promise(resolve => store.SocketService.on('socket::sync::workspaces', resolve))

  await ask('PUT organizations/:organizationId', { name: 'Studio' }, { organizationId: organizationId as number })
  const times = holdNextAnswer('users/me/resources-updated-at')
  const run = store.command('syncAllUserResources', undefined)
  await times.isGiven
  const isArchived = toldOf()
  await ask('DELETE workspaces/:workspaceAllId', folder)
  await isArchived
  const organizations = holdNextAnswer('users/me/organizations')
  times.release()
  await organizations.isGiven
  const isRestored = toldOf()
  await ask('PUT deprecated-workspaces/:workspaceAllId/restore', folder)
  await isRestored
  organizations.release()
  await run
  await store.command('syncAllUserResources', undefined)
  expect(store.inMemoryDb.getData().get('ORGANIZATIONS_CONTAINER', {})?.organizations).toHaveLength(2)
})
