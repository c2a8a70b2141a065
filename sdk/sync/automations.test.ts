import { expect, onTestFinished, test, vi } from 'vitest'
import { openList } from '#server/lists/testing'
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { createUUID } from '#shared/utils/random'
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
