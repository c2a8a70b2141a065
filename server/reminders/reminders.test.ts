import { expect, test } from 'vitest'
import type { PayloadOf } from '#contract/define'
import type { OverdueReminders, Reminder } from '#contract/reminders'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openTalk } from '../activities/testing'
import { alarm } from './alarm.service'

/** Mara lives in Berlin. */
async function openDates() {
  const talk = await openTalk()
  const { act, ask, field, listId } = talk
  await ask('PUT users/me/timezone', { timezone: 'Europe/Berlin' })
  const { id: elementId = 0, uuid } = field('dueDate')
  const due = (date: string | null) => ({
    ...toValue(`${uuid}_date`, date),
    ...toValue(`${uuid}_hasTime`, Boolean(date?.includes('T'))),
  })
  return {
    ...talk,
    elementId,
    due,
    remind: ({ id }: { id?: number }, when: Partial<PayloadOf<'CREATE_REMINDER'>>) =>
      act('CREATE_REMINDER', { uuid: createUUID() }, { listId, entryId: id as number, ...when }),
    alarms: async () =>
      ((await ask('GET users/me/reminders')) as Reminder[]).map(({ title, alarmDate }) => `${title} ${alarmDate}`),
  }
}

test.each([
  ['before a day, where its owner lives', '2099-01-10', '1 day', '2099-01-08T23:00:00.000Z'],
  ['after a time', '2099-01-10T12:00:00.000Z', '-3 hour', '2099-01-10T15:00:00.000Z'],
  ['across a change of the clocks', '2099-04-01T10:00:00.000Z', '1 week', '2099-03-25T11:00:00.000Z'],
  ['without a date', null, '1 day', null],
])('the alarm %s', async (_, date, offset, alarmDate) => {
  const { addEntry, due, remind, elementId } = await openDates()
  expect(await remind(await addEntry('Milk', due(date)), { elementId, offset })).toMatchObject({
    alarmDate,
    title: 'Milk',
  })
})

test('a reminder follows its date and its owner, and rests while its entry is archived', async () => {
  const { act, ask, addEntry, due, remind, elementId, alarms, listId } = await openDates()
  const entry = await addEntry('Milk', due('2099-01-10'))
  const one = { listId, uuid: entry.uuid }
  const { uuid } = await remind(entry, { elementId, offset: '0 day' })
  expect(await act('UPDATE_REMINDER', { uuid }, { timeToPostpone: 'forever' })).toMatchObject({
    alarmDate: null,
    isPostponement: true,
  })
  await act('UPDATE_LIST_ENTRY', one, due('2099-02-10'))
  expect(await alarms()).toEqual(['Milk 2099-02-09T23:00:00.000Z'])
  await ask('PUT users/me/timezone', { timezone: 'Asia/Tokyo' })
  await act('DEPRECATE_LIST_ENTRY', one, {})
  expect(await alarms()).toEqual([])
  await act('RESTORE_LIST_ENTRY', one, {})
  expect(await alarms()).toEqual(['Milk 2099-02-09T15:00:00.000Z'])
})

test('a date that was hidden since moves its reminder, and tells the owner of it nothing', async () => {
  const { act, ask, addEntry, due, share, listen, elementId, list, listId } = await openDates()
  const entry = await addEntry('Milk', due('2099-01-10'))
  const jonas = await share('jonas', 'listUser')
  const uuid = createUUID()
  await jonas.ask('POST reminders/:uuid', { listId, entryId: entry.id as number, elementId, offset: '1 day' }, { uuid })
  const hide = (elementIds: number[]) =>
    ask(
      'PUT lists/:listAllId/accesses/:accessAllId',
      { elementRestrictions: { mode: 'denyList', elementIds } },
      { ...list, accessAllId: jonas.accessUuid },
    )
  await hide([elementId])
  const { heard } = await listen(jonas.token)
  await act('UPDATE_LIST_ENTRY', { listId, uuid: entry.uuid }, due('2098-02-10'))
  const changed = await jonas.ask('PUT reminders/:uuid', { reminder: { offset: '2 day' } }, { uuid })
  expect(changed).toMatchObject({ offset: '2 day', date: null, alarmDate: null })
  // That it was made may be heard of as well, or was said before.
  const isUpdate = (message: object) =>
    'modelName' in message && message.modelName === 'reminders' && 'action' in message && message.action === 'update'
  await expect.poll(() => heard.filter(isUpdate)).toHaveLength(2)
  expect(JSON.stringify(heard)).not.toContain('2098-')

  await hide([])
  expect((await jonas.ask('GET reminder/:uuid', { uuid })).date).toContain('2098-')
})

test('it falls due once, again after it was put off, and is overdue until it is done', async () => {
  const { act, ask, listen, addEntry, remind } = await openDates()
  const { heard } = await listen()
  const countDue = () => heard.filter(message => 'action' in message && message.action === 'activate').length
  const overdue = async () => (await ask('GET users/me/reminders', { overdue: true, limit: 1 })) as OverdueReminders
  const entry = await addEntry('Milk')
  const later = await remind(entry, { alarmDate: '2099-01-10T12:00:00.000Z' })
  const { uuid } = await remind(entry, { alarmDate: '2020-01-10T12:00:00.000Z' })
  await expect.poll(countDue).toBe(1)
  await act('UPDATE_REMINDER', { uuid }, { timeToPostpone: '20 ms' })
  await expect.poll(countDue).toBe(2)
  expect(await overdue()).toMatchObject({ reminders: [{ uuid }], remainingReminderCount: 0 })

  await ask('PUT users/me/reminders', { markAsDone: true })
  expect([(await overdue()).reminders, (await ask('GET reminder/:uuid', { uuid: later.uuid })).checked_at]).toEqual([
    [],
    null,
  ])
  const told = {
    notificationType: 'reminder',
    reminderTitle: 'Milk',
    reminderDate: '2020-01-10T12:00:00.000Z',
    reminderChecked_at: expect.any(String),
    isRead: true,
  }
  expect((await ask('GET users/me/notifications')).notifications).toMatchObject([told])
})

test('what fell due in the archive is told once it is back, unless it is long over', async () => {
  const { act, ask, addEntry, due, remind, elementId, listId, list, runtime } = await openDates()
  const { database } = runtime
  const told = async () =>
    (await ask('GET users/me/notifications')).notifications.map(({ reminderTitle }) => reminderTitle).sort()
  const milk = await addEntry('Milk')
  for (const entry of [milk, await addEntry('Bread')]) await remind(entry, { alarmDate: '2099-01-10T12:00:00.000Z' })
  const over = await remind(await addEntry('Party', due('2020-01-10')), { elementId, offset: '-100 year' })
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: milk.uuid }, {})
  await ask('DELETE lists/:listAllId', list)

  database.prepare('UPDATE reminders SET alarmDate = ?').run(new Date().toISOString())
  database.prepare("UPDATE reminders SET alarmDate = '2020-01-09' WHERE uuid = ?").run(over.uuid)
  alarm(runtime).wake()
  const waiting = () => database.prepare('SELECT 1 FROM reminders WHERE activated_at IS NULL').all()
  await expect.poll(waiting).toEqual([])
  expect(await told()).toEqual([])
  await ask('PUT deprecated-lists/:listAllId/restore', list)
  await expect.poll(told).toEqual(['Bread'])
  await act('RESTORE_LIST_ENTRY', { listId, uuid: milk.uuid }, {})
  await expect.poll(told).toEqual(['Bread', 'Milk'])
})

test('whoever completes a task is called no more to its date, only to what they set besides', async () => {
  const { act, ask, addEntry, due, remind, elementId, listId, staged } = await openDates()
  const entry = await addEntry('Milk', due('2020-01-10'))
  await remind(entry, { elementId, offset: '0 day' })
  const { uuid } = await remind(entry, { alarmDate: '2020-01-10T12:00:00.000Z' })
  const overdue = async () => ((await ask('GET users/me/reminders', { overdue: true })) as OverdueReminders).reminders
  await expect.poll(overdue).toHaveLength(2)
  await act('UPDATE_LIST_ENTRY', { listId, uuid: entry.uuid }, staged(2))
  expect(await overdue()).toMatchObject([{ uuid }])
})

test('a default reminder goes to the entries that have a date to come, and to those that get one', async () => {
  const { act, ask, addEntry, due, remind, elementId, alarms, listId, share } = await openDates()
  const past = await addEntry('Past', due('2020-01-10'))
  await addEntry('Coming', due('2099-01-10'))
  await remind(await addEntry('Own', due('2099-02-10')), { elementId, offset: '0 day' })
  const undated = await addEntry('Undated')
  const reminderTemplate = { uuid: createUUID(), listId, elementId, offset: '1 day' }
  await ask('POST users/me/reminders/templates', { reminderTemplate, createReminderForExisting: true })
  const jonas = await share('jonas', 'listAdmin')
  expect((await jonas.ask('DELETE reminders/templates/:uuid', { uuid: reminderTemplate.uuid })).error?.statusCode).toBe(
    404,
  )
  await ask('PUT reminders/templates/:uuid', { reminderTemplate: { offset: '2 day' } }, { uuid: reminderTemplate.uuid })
  await act('UPDATE_LIST_ENTRY', { listId, uuid: undated.uuid }, due('2099-03-10'))
  expect(await alarms()).toEqual([
    'Coming 2099-01-08T23:00:00.000Z',
    'Own 2099-02-09T23:00:00.000Z',
    'Undated 2099-03-07T23:00:00.000Z',
  ])
  expect(await jonas.ask('GET users/me/reminders')).toEqual([])
  // Prolonged, such as a loan that is not back.
  await act('UPDATE_LIST_ENTRY', { listId, uuid: past.uuid }, due('2099-04-10'))
  expect(await alarms()).toContain('Past 2099-04-07T22:00:00.000Z')

  await ask('DELETE users/me/reminders', { elementId })
  expect(await alarms()).toEqual([])
})

test('a default reminder also goes to a task that comes into the sight of whoever sees only his own, once', async () => {
  const { act, ask, list, addEntry, due, elementId, listId, field, share, listen } = await openDates()
  const { userId } = await share('jonas')
  const assigned = { elementId: field('assignments').id, filterPersons: [userId], modus: 'contains' }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter: { AND: { TERMS: [assigned] } } } })
  const milk = await addEntry('Milk', due('2099-01-10'))
  const old = await addEntry('Old', due('2099-01-10'))
  const assign = ({ uuid }: { uuid: string }, persons: number[]) =>
    act('UPDATE_LIST_ENTRY', { listId, uuid }, toValue(`${field('assignments').uuid}_persons`, persons))
  await assign(old, [userId])
  const reminderTemplate = { uuid: createUUID(), listId, elementId, offset: '1 day' }
  await jonas.ask('POST users/me/reminders/templates', { reminderTemplate })
  const titles = async () => ((await jonas.ask('GET users/me/reminders')) as Reminder[]).map(({ title }) => title)

  const { heard } = await listen(jonas.token)
  // His page would go on calling him to what is no longer his. What was said before his reminder came may be late.
  const countReloads = () => {
    const own = heard.filter(message => 'modelName' in message && message.modelName === 'reminders')
    const first = own.findIndex(message => 'data' in message && message.data)
    return first < 0 ? 0 : own.slice(first).filter(message => !('data' in message && message.data)).length
  }
  await assign(milk, [userId])
  await expect.poll(countReloads).toBe(1)
  // He has seen it before the default, which was not to go to what was there.
  await act('UPDATE_LIST_ENTRY', { listId, uuid: old.uuid }, toValue(`${field('notes').uuid}_text`, 'Again'))
  expect(await titles()).toEqual(['Milk'])
  await assign(milk, [])
  expect(await titles()).toEqual([])
  await expect.poll(countReloads).toBe(2)
  await assign(milk, [userId])
  expect(await titles()).toEqual(['Milk'])
  await expect.poll(countReloads).toBe(3)
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
  await expect.poll(countReloads).toBe(4)
})

test('a reminder in a public list rests for a page that is open as soon as the list is closed', async () => {
  const { ask, list, addEntry, listId, share, listen } = await openDates()
  const jonas = await share('jonas')
  await ask('PUT lists/:listAllId/publish', {}, list)
  const { id } = await addEntry('Milk')
  const reminder = { listId, entryId: id as number, alarmDate: '2099-01-10T00:00:00.000Z' }
  expect(await jonas.ask('POST reminders/:uuid', reminder, { uuid: createUUID() })).not.toHaveProperty('error')
  const { heard } = await listen(jonas.token)
  await ask('PUT lists/:listAllId/unpublish', list)
  await expect.poll(() => heard).toContainEqual({ messagetype: 'push', modelName: 'reminders', data: null })
  expect(await jonas.ask('GET users/me/reminders')).toEqual([])
})
