/**
 * Ways around the rights that take more than one request. Each is tried by Jonas, and answers with what he gets by it.
 */

import { once } from 'node:events'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { socketPath } from '#contract/socket'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { send } from './asking'
import { findSecrets, openWorld, type Secret, type SecretsRole, type SecretsWorld, seenBy } from './world'

/** In a workspace of his own, where he may do everything. */
async function addOwnList({ jonas: { ask } }: SecretsWorld) {
  const workspaceAllId = (await ask('POST workspaces', { name: 'Mine' })).id
  const { id, uuid } = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Mine' }, { workspaceAllId })
  const list = { listAllId: id as number }
  async function addField(type: 'Files' | 'References', elementData?: object) {
    const uuid = createUUID()
    await ask(
      'POST lists/:listAllId/elements',
      [{ uuid, name: type, elementcategory: elementcategoriesByName[type].id, elementData }],
      list,
    )
    return uuid
  }
  return { workspaceAllId, list, uuid, addField }
}
const organizationOf = async ({ jonas }: SecretsWorld) => ({
  organizationId: (await jonas.ask('GET auth/currentuser')).organizationId as number,
})

/** Whoever administers an organization can let himself into all that it has. */
const takeAlong = (bring: (world: SecretsWorld) => Promise<unknown>) => async (world: SecretsWorld) => {
  const { jonas, workspaceId, foreignListId: listAllId } = world
  await world.act('UPDATE_WORKSPACE_ACCESS', { workspaceId }, { uuid: jonas.accessUuid, roleId: 'workspaceAdmin' })
  await bring(world)
  await jonas.ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: jonas.uuid }, { listAllId })
  return jonas.ask('POST lists/:listAllId/entries/filter', {}, { listAllId })
}

test.each<[string, SecretsRole, (world: SecretsWorld) => Promise<unknown>]>([
  [
    'copying a list in which he has written the number of a foreign file',
    'stranger',
    async world => {
      const { ask } = world.jonas
      const { list, workspaceAllId, addField } = await addOwnList(world)
      await ask('POST lists/:listAllId/entries', toValue(`${await addField('Files')}_files`, [world.ownFile.id]), list)
      const { id } = await ask('POST clone/list/:listAllId/workspace/:workspaceAllId', {}, { ...list, workspaceAllId })
      return ask('POST users/me/files', { listIds: [id] })
    },
  ],
  [
    'writing the number of a hidden file into his own entry',
    'ownEntries',
    async ({ jonas: { ask }, list, listId, field, seen, other }) => {
      const values = toValue(`${field('files').uuid}_files`, [other.file.id])
      const answer = await ask('PUT lists/:listAllId/entries/:entryAllId', values, {
        ...list,
        entryAllId: seen.entry.uuid,
      })
      return [
        answer,
        await ask('POST users/me/files', { listIds: [listId] }),
        await ask('GET files/:fileAllId/model', { fileAllId: other.file.id }),
      ]
    },
  ],
  [
    'leaving the access that restricts him, for the one of the workspace',
    'ownEntries',
    async ({ jonas, list, workspaceId, act }) => {
      await act(
        'CREATE_WORKSPACE_ACCESS',
        { workspaceId },
        { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'readOnlyWorkspaceUser' },
      )
      await jonas.ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
      return jonas.ask('POST lists/:listAllId/entries/filter', {}, list)
    },
  ],
  [
    'changing what he has sent in, after others have worked on it',
    'writeOnly',
    async ({ jonas: { ask }, list, listId, act, field, other }) => {
      const { uuid } = await ask('POST lists/:listAllId/entries', toValue(`${field('title').uuid}_text`, 'Mine'), list)
      await act(
        'UPDATE_LIST_ENTRY',
        { listId, uuid },
        toValue(`${field('notes').uuid}_text`, other.entry.displayString),
      )
      return ask('PUT lists/:listAllId/entries/:entryAllId', {}, { ...list, entryAllId: uuid })
    },
  ],
  [
    'adding somebody who is invited elsewhere to his own organization',
    'stranger',
    async world => {
      const organization = await organizationOf(world)
      await world.jonas.ask(
        'POST organizations/:organizationId/members',
        { userUUID: world.invited.uuid },
        organization,
      )
      return world.jonas.ask('GET organizations/:organizationId/resources', organization)
    },
  ],
  [
    'handing the workspace to his own organization',
    'member',
    takeAlong(async world =>
      world.jonas.ask('PUT workspaces/:workspaceAllId/organization', await organizationOf(world), {
        workspaceAllId: world.workspaceId,
      }),
    ),
  ],
  [
    'moving the workspace into one of his own',
    'member',
    takeAlong(async world => {
      const parentWorkspaceId = (await addOwnList(world)).workspaceAllId
      return world.jonas.ask(
        'PUT workspaces/:workspaceAllId/move',
        { parentWorkspaceId },
        { workspaceAllId: world.workspaceId },
      )
    }),
  ],
])('he learns nothing by %s', async (_trick, role, attempt) => {
  const world = await openWorld(role)
  const got = findSecrets(JSON.stringify(await attempt(world)))
  expect(got.filter(secret => !(seenBy[role] as readonly Secret[]).includes(secret))).toEqual([])
})

test('whoever is restricted opens the files of what he sees, also to put one back', async () => {
  const { jonas, list, field, seen, upload, listId, act } = await openWorld('ownEntries')
  const inText = await upload(`lists/${listId}/files`, new File(['a'], 'in-text.txt'))
  const entry = { listId, uuid: seen.entry.uuid }
  await act(
    'UPDATE_LIST_ENTRY',
    entry,
    toValue(`${field('notes').uuid}_text`, `<img src="/api/v1/files/${inText.shortId}">`),
  )
  const findNames = (files: { id: number }[]) =>
    Promise.all(
      files.map(async ({ id }) => (await jonas.ask('GET files/:fileAllId/model', { fileAllId: id })).fileName),
    )
  expect(await findNames([seen.file, seen.attached, inText])).toEqual([
    seen.file.fileName,
    seen.attached.fileName,
    'in-text.txt',
  ])

  const key = `${field('files').uuid}_files` as const
  const hold = (ids: number[]) =>
    jonas.ask('PUT lists/:listAllId/entries/:entryAllId', toValue(key, ids), { ...list, entryAllId: entry.uuid })
  await hold([])
  expect((await hold([seen.file.id])).entry[`${key}Data`]).toMatchObject([{ id: seen.file.id }])
})

test('the uuid of a write that succeeded opens no other one', async () => {
  const world = await openWorld('stranger')
  const again = world.signIn(world.jonas.token, { actionUuid: createUUID() })
  await again('PUT users/me', { fullname: 'Jonas' })
  const answer = await again('DELETE workspaces/:workspaceAllId/users/:userAllId', {
    workspaceAllId: world.workspaceId,
    userAllId: world.mara.id,
  })
  expect(answer).toEqual({ error: expect.objectContaining({ statusCode: 404 }) })
})

test('a mirror writes into no list that he only reads', async () => {
  const world = await openWorld('publicGuest')
  const { ask } = world.jonas
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', world.list)
  const { list, uuid, addField } = await addOwnList(world)
  const mirrorElementUUID = world.field('dependencies').uuid
  const elementAllId = await addField('References', { childListUUID: uuid, mirrorElementUUID })
  await ask(
    'PUT lists/:listAllId/elements/:elementAllId',
    { elementData: { childListUUID, mirrorElementUUID } },
    { ...list, elementAllId },
  )
  const read = () =>
    world.ask('GET lists/:listAllId/entries/:entryAllId', { ...world.list, entryAllId: world.other.entry.uuid })
  const before = await read()
  await ask('POST lists/:listAllId/entries', toValue(`${elementAllId}_references`, [before.uuid]), list)
  expect(await read()).toEqual(before)
})

test('a hidden entry does not become his subentry, to be archived along', async () => {
  const { jonas, list, field, seen, addEntry, ask } = await openWorld('ownEntries')
  const { uuid } = await addEntry('Not his')
  const own = { ...list, entryAllId: seen.entry.uuid }
  await jonas.ask(
    'PUT lists/:listAllId/entries/:entryAllId',
    toValue(`${field('subtasks').uuid}_references`, [uuid]),
    own,
  )
  await jonas.ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, own)
  expect(await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: uuid })).toMatchObject({
    deprecated_at: null,
  })
})

const depth = 200
const nested = Array.from({ length: depth }).reduce<object>(inner => ({ inner }), {})

test('a value that is nested deeply does not keep the others from reading', async () => {
  const world = await openWorld('member')
  await world.jonas.ask('POST lists/:listAllId/entries', { originData: nested }, world.list)
  expect(
    await send(world, { name: 'POST lists/:listAllId/entries/sync', address: world.list, body: {} }),
  ).toMatchObject({ status: 200 })
})

test.each<[string, string, (socket: WebSocket) => void]>([
  ['a frame that breaks the protocol', '', socket => socket.send(Uint8Array.of(0xff), { binary: false })],
  [
    'a message that is too deep to be sent back',
    '?appType=base',
    // { messagetype: 'x', a: [[[…]]] }
    socket =>
      socket.send(
        Buffer.concat([
          Buffer.from('\x82\xabmessagetype\xa1x\xa1a', 'latin1'),
          Buffer.alloc(depth, 0x91),
          Buffer.of(0),
        ]),
      ),
  ],
])('%s ends its socket, not the server', async (_case, query, say) => {
  const { url, ask } = await openWorld('guest')
  const socket = new WebSocket(`${url.replace('http', 'ws')}${socketPath}${query}`)
  await once(socket, 'open')
  say(socket)
  await expect.poll(() => socket.readyState).toBe(WebSocket.CLOSED)
  expect(await ask('GET auth/ip')).toHaveProperty('ip')
})
