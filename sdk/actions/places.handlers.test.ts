import { expect, onTestFinished, test } from 'vitest'
import type { ActionName, IdentifiersOf, PayloadOf, ResultOf } from '#contract/define'
import { createUUID } from '#shared/utils/random'
import { openContent } from '../../server/lists/testing-content'
import { openStore } from '../sync/testing'

async function open(world: Awaited<ReturnType<typeof openContent>>, token = world.signInSample()) {
  const store = await openStore({ url: world.url, token })
  onTestFinished(store.end)
  await store.command('syncAllUserResources', undefined)
  const send = <Name extends ActionName>(action: Name, identifiers: IdentifiersOf<Name>, payload: PayloadOf<Name>) =>
    store.optimisticState.dispatch({
      action,
      identifiers,
      payload,
      uuid: createUUID(),
      waitForServerResponse: true,
    } as never) as Promise<ResultOf<Name>>
  return { ...store, send, data: store.optimisticState.getData }
}

test('without a word over the socket, what is made is there with its lists and rights, and what is moved stays', async () => {
  const world = await openContent()
  const { send, data, load, events, SocketService } = await open(world)
  SocketService.close()
  const copy = await send('CLONE_WORKSPACE', { id: world.workspaceId }, { name: 'Copy' })
  const workspaceId = copy.id
  expect(data().get('ACCESS', { resourceType: 'Workspace', resourceId: workspaceId })).toMatchObject({
    roleId: 'workspaceOwner',
  })
  expect(data().get('WORKSPACE', { id: world.workspaceId })?.name).toBe('Team')

  expect(await send('MOVE_LIST_TO_WORKSPACE', {}, { listId: world.listId, workspaceId })).toBeNull()
  expect(await load('WORKSPACE', 'load', { id: copy.shortId as string })).toMatchObject({
    lists: [{ name: 'Tasks' }, { id: world.listId, sortOrder: 2 }],
  })
  await send('DEPRECATE_WORKSPACE', { id: workspaceId }, {})
  expect(events).toContainEqual(
    expect.objectContaining({
      resource: 'LIST',
      identifiers: { id: world.listId },
      changes: { removed: expect.anything() },
    }),
  )
})

test('what somebody gives out of his own sight does not come back with the answer', async () => {
  const world = await openContent()
  const jonas = await world.share('jonas')
  const { id, organizationId } = await world.act(
    'CREATE_WORKSPACE',
    {},
    { name: 'Inner', parentWorkspaceId: world.workspaceId },
  )
  await world.act(
    'CREATE_WORKSPACE_ACCESS',
    { workspaceId: world.workspaceId },
    { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceAdmin' },
  )
  // Only somebody who may hand it over can take it into an organization of their own.
  await world.act(
    'CREATE_ORGANIZATION_ACCESS',
    { organizationId: organizationId as number },
    { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationAdmin' },
  )
  const { send, data } = await open(world, jonas.token)
  await send(
    'TRANSFER_WORKSPACE_TO_ORGANIZATION',
    { id: id },
    { organizationId: data().get('CURRENT_USER', {})?.organizationId as number },
  )
  expect(
    data()
      .get('WORKSPACES_WITH_LISTS', {})
      ?.map(({ name }) => name),
  ).toEqual(['Team'])
})

test('backgrounds and the files of entries that were seen once are there without a connection', async () => {
  const world = await openContent()
  const { listId, faults } = world
  const file = await world.upload(`lists/${listId}/files`, new File(['x'], 'plan.txt'))
  await world.addEntry('Plan', { files_files: [file.id] })
  const { command, load, synchronization } = await open(world)
  await synchronization.createListSynchronization({ listId })
  await synchronization.whenIdle()

  faults.refuseNext('GET backgrounds', 'MAINTENANCE')
  expect(await command('getDefaultBackground', { dark: true })).toBeUndefined()
  expect(await command('getDefaultBackground', { dark: true })).toMatchObject({ resourceRole: 'darkDefault' })
  faults.cut(true)
  expect(await command('getDefaultBackground', {})).toMatchObject({ resourceRole: 'lightDefault' })
  expect(await command('getBackground', { backgroundId: 3 })).toMatchObject({ id: 3 })
  expect(await load('LIST_FILE', 'load', { listId, id: file.id })).toEqual(file)
})
