import 'temporal-polyfill/global'
import { expect, onTestFinished, test, vi } from 'vitest'
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { triggerTypes } from '#shared/constants/data-model/connections'
import { createUUID } from '#shared/utils/random'
import automations from './automations/runner.service'
import { openGoogle } from './calendars/sync/testing'
import outdatedReferences from './entries/outdated-references.service'
import { openSite } from './links/testing'
import { openList } from './lists/testing'
import { mailer } from './mail/mailer.service'
import { receiveMails } from './mail/testing'
import { notificationMails } from './notifications/mails.service'
import { pushCourier } from './pushes/pushes.service'
import { startPushService } from './pushes/testing'
import { startServer } from './testing'
import { courier } from './webhooks/courier.service'
import { defineWorker, Postponed } from './worker'

const silence = () => {
  const said = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => said.mockRestore())
  return () => said.mock.calls.map(([text]) => String(text).split(':')[0])
}
/** The server's clock, which the test sets forward. */
const holdTime = () => vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })

test('while the disk is full nothing goes out twice, and each worker does its work once there is room', async () => {
  const said = silence()
  const [post, phones] = [await receiveMails(), await startPushService()]
  await openGoogle()
  const heard: string[] = []
  const site = await openSite(({ body }, response) => {
    heard.push(body)
    response.end()
  })
  vi.stubEnv('TAVRIK_MEETING_DOMAIN', 'video.example.org')
  vi.stubEnv('TAVRIK_MEETING_SECRET', 'green7kettle')
  holdTime()
  const { ask, list, listId, runtime, faults, share, people } = await openList()
  const { database } = runtime
  const { id: userId, organizationId = 0 } = await ask('GET auth/currentuser')
  const jonas = await share('jonas', 'listUser')
  await jonas.ask('POST users/me/devices', { deviceToken: 'a', operatingSystem: 'Android', appType: 'base' })
  const entry = await ask('POST lists/:listAllId/entries', { uuid: createUUID() }, list)
  await ask('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: '@jonas look' }, list)
  await phones.next()
  const webhook = await ask('POST webhooks', {
    listId,
    provider: 'chat',
    url: site,
    triggerType: triggerTypes.NEW_NOTIFICATIONS,
  })
  const rule = { organizationId, automationUUID: createUUID() }
  await ask(
    'POST organizations/:organizationId/automations/:automationUUID',
    { name: 'Archive', trigger: whenCreatedIn(listId), actions: [archive()] },
    rule,
  )
  await ask('POST meetings', { listId })
  const alarmDate = new Date(Date.now() + 5 * 60_000).toISOString()
  const reminder = { listId, entryId: entry.id as number, alarmDate }
  await runtime.actAs(people.findCaller(jonas.token) ?? {})('CREATE_REMINDER', { uuid: createUUID() }, reminder)

  faults.fillDisk(true)
  const now = new Date().toISOString()
  const [notification] = database
    .prepare('SELECT id FROM notifications WHERE receiverId = ? ORDER BY id DESC')
    .all(jonas.userId) as { id: number }[]
  const add = (table: string, row: Record<string, string | number>) =>
    database
      .prepare(`INSERT OR REPLACE INTO ${table} (${Object.keys(row)}) VALUES (${Object.keys(row).map(() => '?')})`)
      .run(...Object.values(row))
  const notificationId = notification?.id ?? 0
  database.exec('DELETE FROM notificationMails')
  add('notificationMails', { notificationId, userId: jonas.userId, isUrgent: 0, created_at: '2020-01-10T12:00:00Z' })
  add('waitingPushes', { notificationId, deviceToken: 'a', created_at: now })
  add('webhookMessages', {
    webhookId: webhook.id,
    message: JSON.stringify({ webhookId: webhook.id }),
    added_at: Date.now(),
  })
  add('outdatedReferences', { listId, uuid: entry.uuid, userId, followedTo: 0 })
  add('calendarSyncs', { listId, userId, refreshToken: 'refresh-me', calendarId: 'mara@example.com' })
  add('automationRuns', {
    automationId: (database.prepare('SELECT id FROM automations').get() as { id: number }).id,
    listId,
    entryUuid: entry.uuid,
    triggered_at: now,
    chain: '["own"]',
    done: '{}',
    stepsBy: userId,
  })
  await mailer(runtime).send({ to: 'jonas@example.org', subject: 'Hello', text: 'Hello', html: '<p>Hello</p>' })
  notificationMails(runtime).set()
  for (const worker of [pushCourier, courier, outdatedReferences, automations]) worker(runtime).wake()

  const countWaiting = () => ({
    ...Object.fromEntries(
      [
        'mailOutbox',
        'notificationMails',
        'waitingPushes',
        'webhookMessages',
        'outdatedReferences',
        'automationRuns',
      ].map(table => [table, database.prepare(`SELECT count(*) AS count FROM ${table}`).get()?.count]),
    ),
    calendars: database.prepare('SELECT count(*) AS count FROM calendarSyncs WHERE next_at = 0').get()?.count,
    reminders: database.prepare('SELECT count(*) AS count FROM reminders WHERE activated_at IS NULL').get()?.count,
    meetings: database.prepare('SELECT count(*) AS count FROM meetings WHERE ended_at IS NULL').get()?.count,
  })
  const each = (count: number) => Object.fromEntries(Object.keys(countWaiting()).map(name => [name, count]))
  // The reminder is told of by mail and push as well.
  const sent = () => [
    post.mails.filter(({ subject }) => subject === 'Hello').length,
    phones.pushes.filter(push => !JSON.stringify(push).includes('eminder')).length,
    heard.length,
  ]
  const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

  await expect
    .poll(
      async () => {
        await pass(60_000)
        return new Set(said())
      },
      { timeout: 20_000 },
    )
    .toEqual(
      new Set([
        'The mails that wait',
        'A mail about notifications',
        'A push to a phone',
        'A webhook',
        'Titles in references',
        'Automations',
        'A calendar',
        'A reminder that is due',
        'Meetings that everybody has left',
      ]),
    )
  // What is being written just now is taken back.
  await expect.poll(countWaiting).toEqual(each(1))
  expect(sent()).toEqual([1, 1, 1])
  faults.fillDisk(false)
  await expect
    .poll(
      async () => {
        await pass(60_000)
        return countWaiting()
      },
      { timeout: 20_000 },
    )
    .toEqual(each(0))
  expect(sent()).toEqual([1, 1, 1])
  const archived = await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: entry.uuid })
  expect(archived.deprecated_at).toEqual(expect.any(String))
})

test('what always fails is given up, and what waits holds up nothing behind it', async () => {
  const said = silence()
  holdTime()
  const { runtime } = await startServer()
  const waiting = new Set(['broken', 'busy', 'sound'])
  const tries: string[] = []
  const worker = defineWorker({
    about: 'A worker',
    next: () => [...waiting].map(key => ({ key })),
    async work({ key }, { failures }) {
      tries.push(key)
      if (key === 'broken') throw new Error('It never works')
      if (key === 'busy' && !failures) throw new Postponed(5000)
      return () => waiting.delete(key)
    },
    giveUp: async ({ key }) => void waiting.delete(`${key}`),
  })(runtime)
  await worker.rest()
  expect([tries, [...waiting]]).toEqual([
    ['broken', 'busy', 'sound'],
    ['broken', 'busy'],
  ])
  await vi.advanceTimersByTimeAsync(6000)
  await worker.rest()
  expect([...waiting]).toEqual(['broken'])
  await expect
    .poll(async () => {
      await vi.advanceTimersByTimeAsync(60_000)
      return [...waiting]
    })
    .toEqual([])
  expect(tries.filter(key => key === 'broken')).toHaveLength(5)
  expect(new Set(said())).toEqual(new Set(['A worker']))
})
