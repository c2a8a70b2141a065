import 'temporal-polyfill/global'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { createUUID } from '#shared/utils/random'
import { openTalk } from '../activities/testing'
import { receiveMails } from '../mail/testing'
import type { Runtime } from '../runtime'
import { startServer } from '../testing'
import { writeNotificationLetter } from './letter'
import { planMails, timeToRead, type WaitingMail } from './mails'
import { notificationMails } from './mails.service'

const minute = 60_000
const at = (minutes: number) => new Date(Date.parse('2031-03-03T10:00:00Z') + minutes * minute).toISOString()
const mail = (notificationId: number, minutes: number, more: Partial<WaitingMail> = {}): WaitingMail => ({
  notificationId,
  userId: 1,
  isUrgent: 0,
  created_at: at(minutes),
  ...more,
})

describe('a mail about notifications goes out', () => {
  test.each<[string, WaitingMail[], number, number[][], number | undefined]>([
    ['not while there is still time to read', [mail(1, 0)], 1, [], 2],
    ['after two minutes', [mail(1, 0)], 2, [[1]], undefined],
    ['once for what comes in quick succession', [mail(1, 0), mail(2, 1.5)], 2, [], 3.5],
    ['in the end although more comes all the time', [mail(1, 0), mail(2, 5), mail(3, 9.5)], 10, [[1, 2]], 11.5],
    ['at once for a reminder, which hurries nothing unread', [mail(1, 0), mail(2, 1, { isUrgent: 1 })], 1, [[2]], 2],
    ['to each person alone', [mail(1, 0), mail(2, 0, { userId: 2 })], 2, [[1], [2]], undefined],
    ['no more after a day', [mail(1, 0)], 25 * 60, [], undefined],
  ])('%s', (_, waiting, minutes, due, next) => {
    const plan = planMails(waiting, Date.parse(at(minutes)))
    expect(plan.due.map(({ ids }) => ids)).toEqual(due)
    expect(plan.next).toBe(next === undefined ? undefined : Date.parse(at(next)))
  })
})

test('it speaks the language of its reader, leads to the place, and shows markup as text', () => {
  const user = {
    settings: { language: 'de', dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' },
    timezone: 'Europe/Berlin',
  } as unknown as User
  const notification = {
    notificationType: 'mention',
    activityType: 0,
    senderId: 4,
    senderDisplayname: '<b>Ann</b>',
    listShortId: 'a',
    listEntryShortId: 'b',
    listEntryId: 7,
    listEntryDisplayString: 'Plakat "A"',
    listName: 'Sommerfest',
    activityMessage: 'Schau <img src=x>',
  } as Notification
  const { subject, text, html } = writeNotificationLetter(user, [notification], 'https://tavrik.example.org')
  expect(subject).toBe('<b>Ann</b> hat dich bei Plakat "A" in Sommerfest erwähnt')
  expect(text).toContain('Schau <img src=x>\nhttps://tavrik.example.org/e/a/b')
  expect(html).toContain('<strong>&lt;b&gt;Ann&lt;/b&gt;</strong> hat dich bei')
  expect(html).not.toMatch(/<img|<b>/)
  const reminder = {
    notificationType: 'reminder',
    reminderTitle: 'Druck',
    reminderDate: '2031-03-03T23:30:00Z',
    listName: 'Sommerfest',
  }
  const both = writeNotificationLetter(user, [notification, reminder as Notification], 'https://tavrik.example.org')
  expect(both.subject).toBe('2 neue Benachrichtigungen')
  expect(both.text).toContain('Erinnerung an „Druck“ in Sommerfest (04.03.2031 00:30)')
  // The date of a task without a time begins with its day.
  const ofDay = { ...reminder, elementId: 3, reminderDate: '2031-03-03T23:00:00Z' } as Notification
  const day = writeNotificationLetter(user, [ofDay], 'https://tavrik.example.org')
  expect(day.subject).toBe('Erinnerung an „Druck“ in Sommerfest (04.03.2031)')
})

test('a mention reaches a mail server, also after a restart, and not when it is read or switched off', async () => {
  const post = await receiveMails()
  const data = mkdtempSync(join(tmpdir(), 'tavrik-mails-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const talk = await openTalk({ data })
  const jonas = await talk.share('jonas', 'listUser')
  await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
  const { listId, act } = talk
  const entry = await talk.addEntry('Milk')
  const say = (message: string) =>
    act('CREATE_LIST_ENTRY_COMMENT', { listId, listEntryUuid: entry.uuid, uuid: createUUID() }, { message })
  /** As if all of them had waited long enough. */
  const passTime = ({ database }: Runtime) =>
    database.prepare('UPDATE notificationMails SET created_at = ?').run(new Date(Date.now() - timeToRead).toISOString())

  await say('@jonas read this')
  await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
  await say('@jonas and this')
  passTime(talk.runtime)
  notificationMails(talk.runtime).set()
  const first = await post.next()
  expect(first).toMatchObject({ to: 'jonas@example.org', subject: 'Mara Lindqvist mentioned you on Milk in Tasks' })
  expect(first.text).toContain('@jonas and this')
  expect(first.text).not.toContain('read this')
  expect(first.link.pathname).toMatch(/^\/e\/\w+\/\w+$/)

  // Nobody waits for a reminder.
  const alarmDate = '2020-01-10T12:00:00.000Z'
  await act('CREATE_REMINDER', { uuid: createUUID() }, { listId, entryId: entry.id as number, alarmDate })
  expect(await post.next()).toMatchObject({
    to: 'mara@example.org',
    subject: expect.stringMatching(/^Reminder of “Milk” in /),
  })

  const notificationSettings = { mentions: { email: false } }
  await talk.runtime.actAs(talk.people.findCaller(jonas.token) ?? {})('UPDATE_CURRENT_USER_SETTINGS', {}, {
    notificationSettings,
  } as never)
  await say('@jonas not this')
  const assigned = { [`${talk.field('assignments').uuid}_persons`]: [jonas.userId] }
  await act('UPDATE_LIST_ENTRY', { listId, uuid: entry.uuid }, assigned as never)
  const done = await talk.addEntry('Done by now', assigned as never)
  await act('UPDATE_LIST_ENTRY', { listId, uuid: done.uuid }, talk.staged(2))
  passTime(talk.runtime)
  await talk.stop()
  await startServer({ data })
  expect(await post.next()).toMatchObject({ subject: 'Mara Lindqvist assigned you to Milk in Tasks' })
  expect(post.mails).toEqual([])
})
