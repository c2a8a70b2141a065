import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import 'temporal-polyfill/global'
import { expect, onTestFinished, test } from 'vitest'
import type { Activity } from '#contract/activities'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { createUUID } from '#shared/utils/random'
import { openTalk } from '../activities/testing'
import { startServer } from '../testing'
import { writePush } from './message'
import { pushCourier } from './pushes.service'
import { startPushService } from './testing'

async function openWithPhones() {
  const service = await startPushService()
  const talk = await openTalk()
  const jonas = await talk.share('jonas', 'listUser')
  const entry = await talk.addEntry('Milk')
  const register = (deviceToken: string, ask = jonas.ask) =>
    ask('POST users/me/devices', { deviceToken, operatingSystem: 'Android', appType: 'base' })
  const say = (message: string) =>
    talk.act(
      'CREATE_LIST_ENTRY_COMMENT',
      { listId: talk.listId, listEntryUuid: entry.uuid, uuid: createUUID() },
      { message },
    )
  const phones = () =>
    talk.runtime.database
      .prepare('SELECT deviceToken FROM phones ORDER BY deviceToken')
      .all()
      .map(({ deviceToken }) => deviceToken)
  return { ...talk, service, jonas, entry, register, say, phones }
}

test('a mention reaches each phone of its reader, with what opens it; a phone without the app is forgotten', async () => {
  const { service, jonas, entry, register, say, phones, signIn, signInSample } = await openWithPhones()
  await register('a')
  await register('b', signIn(signInSample('jonas')))
  await register('mara', signIn())
  service.forget('b')
  await say('@jonas is it “fresh”?')
  const push = await service.next()
  expect(push).toMatchObject({
    token: 'a',
    notification: { title: 'Mara Lindqvist mentioned you on Milk in Tasks', body: '@jonas is it “fresh”?' },
  })
  expect(JSON.parse(push.data.tavrikNotification ?? '')).toMatchObject({
    receiverId: jonas.userId,
    listEntryUUID: entry.uuid,
    activityMessage: '@jonas is it “fresh”?',
  })
  expect(JSON.parse(push.data.tavrikActivity ?? '')).toMatchObject({ message: '@jonas is it “fresh”?' })
  await expect.poll(phones).toEqual(['a', 'mara'])
  expect(service.pushes).toEqual([])
})

test('a push takes no address to the push service, also of somebody whose address its reader knows', async () => {
  const { service, ask, runtime, jonas, list, register, history } = await openWithPhones()
  const { id, organizationId = 0 } = await ask('GET auth/currentuser')
  await ask('POST organizations/:organizationId/members', { userUUID: jonas.uuid }, { organizationId })
  runtime.database
    .prepare("INSERT INTO inviters (userId, inviterId, email) VALUES (?, ?, 'jonas@example.org')")
    .run(jonas.userId, id)
  await register('mara', ask)
  await jonas.ask('POST users/me/lists/:listAllId/activities', { message: '@mara is it fresh?' }, list)
  expect((await history()).at(-1)?.userEmail).toBe('jonas@example.org')
  const { data } = await service.next()
  expect(data.tavrikActivity).toContain('is it fresh?')
  expect(data.tavrikActivity).not.toContain('jonas@example.org')
})

test('no phone hears of what is muted or switched off, nor after the sign-out; what could not be sent goes later', async () => {
  const { service, jonas, list, register, say, runtime, phones } = await openWithPhones()
  await register('a')
  const heard = async () => (await service.next()).notification.body
  const set = (settings: object) => jonas.ask('PUT users/me/settings', settings as never)
  const mentions = (pushNotification: boolean) => set({ notificationSettings: { mentions: { pushNotification } } })

  await mentions(false)
  await say('@jonas not this')
  await mentions(true)
  service.state.isDown = true
  await say('@jonas this')
  await expect.poll(() => service.state.asked).toBe(1)
  service.state.isDown = false
  pushCourier(runtime).retry()
  expect(await heard()).toBe('@jonas this')

  await jonas.ask('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: 'Hej' }, list)
  await jonas.ask('POST auth/logout')
  expect(phones()).toEqual([])
  await say('@jonas are you there?')
  await new Promise(resolve => setTimeout(resolve, 200))
  expect([service.pushes, service.state.asked]).toEqual([[], 2])
})

test('a message stays within what the push service takes, however much was written', () => {
  const user = { settings: {} } as User
  const long = '“ä\n'.repeat(2000)
  const notification = {
    id: 7,
    notificationType: 'mention',
    activityType: 0,
    activityMessage: long,
    senderDisplayname: long,
    listShortId: 'a',
    listEntryShortId: 'b',
    listEntryId: 7,
    listEntryDisplayString: long,
  } as Notification
  const message = writePush(user, notification, { message: long } as Activity, 3)
  expect(Buffer.byteLength(JSON.stringify(message))).toBeLessThan(4096)
  expect(JSON.parse(message.data.tavrikNotification ?? '')).toMatchObject({ id: 7, listEntryShortId: 'b' })
})

test('a server whose key for pushes is missing does not start', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-pushes-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  writeFileSync(join(data, 'settings.json'), JSON.stringify({ push_key: 'gone.json' }))
  await expect(startServer({ data })).rejects.toThrow('"push_key"')
})
