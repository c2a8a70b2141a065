import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import type { AskAs } from '../testing'

const comments = 2

test('who writes in a chat sees who has read it, and nobody else does', async () => {
  const { ask, share, list } = await openList()
  const jonas = await share('jonas', 'listUser')
  const amira = await share('amira', 'listUser')
  const { uuid } = await ask('POST users/me/lists/:listAllId/activities', { message: 'Coffee?' }, list)
  const find = async (who: AskAs) =>
    (await who('GET lists/:listAllId/activities', { ...list, created_in: [1], filter: comments })).activities.find(
      message => message.uuid === uuid,
    )
  const receivers = async (who: AskAs) => (await find(who))?.receivers
  const byId = (one: { userId: number }, other: { userId: number }) => one.userId - other.userId
  expect(await receivers(ask)).toEqual([jonas, amira].map(({ userId }) => ({ userId, read_at: null })).sort(byId))
  await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
  expect(await receivers(ask)).toEqual(
    [
      { userId: jonas.userId, read_at: expect.any(String) },
      { userId: amira.userId, read_at: null },
    ].sort(byId),
  )
  expect(await receivers(amira.ask)).toBeUndefined()

  // Devices fetch what has changed since by its time.
  const read = await find(ask)
  await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: false } })
  const unread = await find(ask)
  expect(unread?.receivers?.every(({ read_at }) => read_at === null)).toBe(true)
  expect(Date.parse(unread?.updated_at ?? '')).toBeGreaterThan(Date.parse(read?.updated_at ?? ''))
})

test('an invitation by mail opens the chat with whoever has the address, and no second one', async () => {
  const { ask } = await openList()
  const invited = { name: 'Nina', email: 'nina@example.org' }
  const chat = await ask('POST users/me/chats/invite', invited)
  expect(chat).toMatchObject({ resourceType: 'privateChat', privateChatUsers: [{}, { fullname: 'Nina' }] })
  expect(await ask('POST users/me/chats/invite', { ...invited, name: 'Somebody' })).toMatchObject({ id: chat.id })
})

test('neither of two people lets a third one read their chat, or deletes what the other wrote there', async () => {
  const { ask, share } = await openList()
  const jonas = await share('jonas', 'listUser')
  const amira = await share('amira', 'listUser')
  const { id } = await ask('POST users/me/chats', { targetUserId: jonas.userId })
  const chat = { workspaceAllId: id }
  const { uuid: userUUID } = await amira.ask('GET auth/currentuser')
  const refusals = [
    await jonas.ask('POST workspaces/:workspaceAllId/accesses', { uuid: createUUID(), userUUID }, chat),
    await jonas.ask('POST workspaces/:workspaceAllId/invites', { name: 'Nina', email: 'nina@example.org' }, chat),
    await ask('PUT workspaces/:workspaceAllId/owner', { userId: amira.userId }, chat),
  ]
  expect(refusals).toMatchObject(refusals.map(() => ({ error: { code: 'E3' } })))

  const { uuid } = await ask('POST users/me/workspaces/:workspaceAllId/activities', { message: 'You promised' }, chat)
  const message = { ...chat, activityAllId: uuid }
  expect(await jonas.ask('DELETE workspaces/:workspaceAllId/activities/:activityAllId', message)).toMatchObject({
    error: { code: 'A5' },
  })
  expect(await ask('DELETE workspaces/:workspaceAllId/activities/:activityAllId', message)).toMatchObject({ uuid })
})
