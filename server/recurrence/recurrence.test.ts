import { expect, onTestFinished, test, vi } from 'vitest'
import type { EntryValues } from '#contract/entries'
import type { Reminder } from '#contract/reminders'
import type { User } from '#contract/users'
import { activityTypes } from '#shared/constants/data-model/activities'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import { storeDueOccurrences } from './due-occurrences'

async function repeat(due: string | null, given: object, colleague?: 'jonas', stageAtFirst?: number) {
  const opened = await openList()
  const { ask, listId, list, field, runtime, share } = opened
  const maker = colleague ? await share(colleague, 'listAdmin') : undefined
  const act = runtime.actAs({ user: (await (maker?.ask ?? ask)('GET auth/currentuser')) as User })
  const [date, stage] = [`${field('dueDate').uuid}_date`, `${field('stage').uuid}_categories`] as const
  const entry = await act(
    'CREATE_LIST_ENTRY',
    { listId, uuid: createUUID() },
    {
      ...toValue(`${field('title').uuid}_text`, 'Plants'),
      ...toValue(date, due),
      ...(due?.includes('T') && toValue(`${field('dueDate').uuid}_hasTime`, true)),
      ...(stageAtFirst !== undefined && toValue(stage, opened.stages.slice(stageAtFirst, stageAtFirst + 1))),
    },
  )
  const payload = {
    elementId: field('dueDate').id,
    entryId: entry.id as number,
    rule: { interval: 1, timezone: 'Europe/Berlin', ...given },
  }
  const { rule } = await act('CREATE_RECURRENCE_RULE', { listId }, payload)
  const entries = () => ask('POST lists/:listAllId/entries/filter', {}, list)
  return {
    ...opened,
    act,
    maker,
    rule: { listId, id: rule.id },
    date,
    stage,
    changeLast: async (values: EntryValues) =>
      act('UPDATE_LIST_ENTRY', { listId, uuid: (await entries()).at(-1)?.uuid as string }, values),
    change: (values: EntryValues) => act('UPDATE_LIST_ENTRY', { listId, uuid: entry.uuid }, values),
    show: async () =>
      (await entries()).map(each => [
        each.displayString,
        each[date],
        each.occurrence?.sequence,
        each.occurrence?.state ?? null,
      ]),
    entries,
  }
}

test('a task that is done brings the next one, once, counted from its own date, as often as the rule says', async () => {
  const { change, changeLast, show, entries, date, stage, stages } = await repeat('2031-03-03', {
    type: 'task',
    frequency: 'weekly',
    count: 3,
  })
  const open = toValue(stage, [stages[0]])
  const done = toValue(stage, [stages[2]])
  for (const values of [done, open, done]) await change(values)
  expect((await entries()).map(entry => entry[stage])).toEqual([[stages[2]], [stages[0]]])
  await changeLast(toValue(date, '2031-03-26'))
  await changeLast(done)
  await changeLast(done)
  expect(await show()).toEqual([
    ['Plants', '2031-03-03', 1, 'taskDone'],
    ['Plants', '2031-03-26', 2, 'taskDone'],
    ['Plants', '2031-04-02', 3, 'taskDone'],
  ])
})

test('a task in an hour that a clock change skips is late on that day alone', async () => {
  const { changeLast, show, stage, stages } = await repeat('2031-03-29T01:30:00.000Z', {
    type: 'task',
    frequency: 'daily',
  })
  for (let days = 0; days < 2; days++) await changeLast(toValue(stage, [stages[2]]))
  const dates = (await show()).map(([, date]) => date)
  expect(dates).toEqual(['2031-03-29T01:30:00.000Z', '2031-03-30T01:30:00.000Z', '2031-03-31T00:30:00.000Z'])
})

test('who opens a task again takes back the next one, unless somebody has worked on that', async () => {
  const { change, changeLast, show, stage, stages, field } = await repeat('2031-03-03', {
    type: 'task',
    frequency: 'weekly',
  })
  const open = toValue(stage, [stages[0]])
  const done = toValue(stage, [stages[2]])
  // A device may hear of the change before its answer, under the same time: so that tells what followed, too.
  const answeredState = async (values: EntryValues) => (await change(values)).entry?.occurrence?.state
  expect(await answeredState(done)).toBe('taskDone')
  expect(await show()).toHaveLength(2)
  expect(await answeredState(open)).toBe(null)
  expect(await show()).toEqual([['Plants', '2031-03-03', 1, null]])
  await change(done)
  await changeLast(toValue(`${field('title').uuid}_text`, 'Plants, with feed'))
  await change(open)
  expect(await show()).toEqual([
    ['Plants', '2031-03-03', 1, 'taskDone'],
    ['Plants, with feed', '2031-03-10', 2, null],
  ])
})

test('so it is when others were archived since, and its subtasks come and go with it', async () => {
  const { act, change, entries, show, listId, field, stage, stages } = await repeat('2031-03-03', {
    type: 'task',
    frequency: 'weekly',
  })
  const title = `${field('title').uuid}_text` as const
  const [open, done] = [toValue(stage, [stages[0]]), toValue(stage, [stages[2]])]
  const add = (values: EntryValues) => act('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, values)
  const other = await add(toValue(title, 'Other'))
  await change(done)
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: other.uuid }, {})
  await change(open)
  expect(await show()).toHaveLength(1)

  // Its subtasks come again with it, open, and go with it.
  const [task] = await entries()
  await act('CREATE_SUBENTRY', { listId, uuid: task?.uuid as string }, {
    subentry: { uuid: createUUID(), ...toValue(title, 'Load the van') },
    listElementUuid: field('subtasks').uuid,
  } as never)
  const tree = `${field('subtasks').uuid}_parents` as const
  const namesBelow = async () =>
    (await entries()).flatMap(each => (each[tree]?.length ? [[each.displayString, each[stage]?.[0]]] : []))
  await change(done)
  expect(await namesBelow()).toEqual([
    ['Load the van', stages[2]],
    ['Load the van', stages[0]],
  ])
  await change(open)
  expect(await namesBelow()).toHaveLength(1)
})

test('the answer to a repeating subtask that is done tells its parent as everybody else hears of it', async () => {
  const { act, change, entries, listId, field, stage, stages } = await repeat('2031-03-03', {
    type: 'task',
    frequency: 'weekly',
  })
  const [{ uuid } = {}] = await entries()
  const below = toValue(`${field('subtasks').uuid}_references`, [uuid as string])
  const parent = await act('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, below)
  const answer = await change(toValue(stage, [stages[2]]))
  expect(
    (await entries()).filter(each => each[`${field('subtasks').uuid}_parents`]?.includes(parent.uuid)),
  ).toHaveLength(2)
  const told = answer.entries?.find(each => each.uuid === parent.uuid)
  expect(told).toEqual((await entries()).find(each => each.uuid === parent.uuid))
})

test('a task that was archived goes on repeating when that is taken back', async () => {
  const { change, show, act, rule, entries, stage, stages } = await repeat('2031-03-03', {
    type: 'task',
    frequency: 'weekly',
  })
  const [{ uuid, occurrence } = {}] = await entries()
  const { listId } = rule
  const restore = { listEntryUuids: [uuid], references: { [uuid as string]: { occurrence } } }
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: uuid as string }, {})
  await act('RESTORE_LIST_ENTRIES', { listId }, restore)
  // Or later, from the archive, which knows nothing of series.
  for (const ofMany of [false, true]) {
    await act('DEPRECATE_LIST_ENTRY', { listId, uuid: uuid as string }, {})
    if (ofMany) await act('RESTORE_LIST_ENTRIES', { listId }, { listEntryUuids: [uuid] })
    else await act('RESTORE_LIST_ENTRY', { listId, uuid: uuid as string }, {})
    expect((await entries())[0]?.occurrence).toEqual(occurrence)
  }
  await change(toValue(stage, [stages[2]]))
  expect(await show()).toHaveLength(2)
  // Another one has its place by then.
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: uuid as string }, {})
  const forged = { ...occurrence, sequence: 2 }
  await act(
    'RESTORE_LIST_ENTRIES',
    { listId },
    { ...restore, references: { [uuid as string]: { occurrence: forged } } },
  )
  expect((await show()).map(([, , sequence]) => sequence ?? null)).toEqual([null, 2])
})

test('by the calendar, occurrences become entries when their day has come: not twice, and not those taken out', async () => {
  // A Monday; the series has Tuesdays and Thursdays.
  const { act, rule, runtime, show } = await repeat('2131-03-05', {
    frequency: 'weekly',
    byDay: [{ weekday: 'TU' }, { weekday: 'TH' }],
    count: 5,
  })
  await act('CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE', rule, { sequence: 1 })
  await act('CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE', rule, { sequence: 3 })
  const days = async () => (await show()).map(([, day, sequence]) => `${sequence}: ${day}`).sort()
  await storeDueOccurrences(runtime, '2131-03-12T12:00:00.000Z')
  expect(await days()).toEqual(['0: 2131-03-06', '3: 2131-03-15'])
  await storeDueOccurrences(runtime, '2132-01-01T00:00:00.000Z')
  expect(await days()).toEqual(['0: 2131-03-06', '2: 2131-03-13', '3: 2131-03-15', '4: 2131-03-20'])
})

test('a later date that was changed and then archived does not come again on its day', async () => {
  const { act, rule, runtime, show, entries } = await repeat('2131-03-05', { frequency: 'weekly' })
  for (const sequence of [2, 3]) await act('CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE', rule, { sequence })
  const [cancelled, back] = (await entries()).slice(-2).map(({ uuid }) => ({ listId: rule.listId, uuid }))
  if (!cancelled || !back) throw new Error('Two dates are entries')
  for (const each of [cancelled, back]) await act('DEPRECATE_LIST_ENTRY', each, {})
  await act('RESTORE_LIST_ENTRY', back, {})
  await storeDueOccurrences(runtime, '2131-04-03T12:00:00.000Z')
  const days = (await show()).map(([, day]) => day).sort()
  expect(days).toEqual(['2131-03-05', '2131-03-12', '2131-03-26', '2131-04-02'])
})

test('a date that is done and then archived is not planned anew, one that is given up may be', async () => {
  const { act, ask, rule, stage, stages, entries } = await repeat('2131-03-05', { frequency: 'weekly' })
  for (const sequence of [1, 2]) await act('CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE', rule, { sequence })
  const [done, open] = (await entries()).slice(-2).map(({ uuid }) => ({ listId: rule.listId, uuid }))
  if (!done || !open) throw new Error('Two dates are entries')
  await act('UPDATE_LIST_ENTRY', done, toValue(stage, stages.slice(-1)))
  for (const each of [done, open]) await act('DEPRECATE_LIST_ENTRY', each, {})
  const [shown] = await ask('GET lists/:listId/recurrence/rules', { listId: rule.listId })
  expect(shown?.exceptionDates).toEqual(['2131-03-11T23:00:00.000Z'])
})

test('later dates keep what their series says once its field is of another type, or copied', async () => {
  const { act, ask, field, list, rule, change, entries } = await repeat('2131-03-05', { frequency: 'weekly' })
  const notes = field('notes')
  const before = await entries()
  expect(before).toHaveLength(1)
  await change(toValue(`${notes.uuid}_text`, 'Keys from Pete'))
  await act('DEPRECATE_RECURRENCE_RULE', rule, {})
  const again = { elementId: field('dueDate').id, entryId: before[0]?.id as number }
  const made = await act(
    'CREATE_RECURRENCE_RULE',
    { listId: rule.listId },
    { ...again, rule: { interval: 1, timezone: 'Europe/Berlin', frequency: 'weekly' } },
  )
  const named = { ...list, elementAllId: notes.uuid }
  const elementcategory = elementcategoriesByName.Categories.id
  const { createdElement: labels } = await ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    { newElementPrototype: { elementcategory } },
    named,
  )
  const copied = await ask(
    'POST lists/:listAllId/elements/:elementAllId/copy',
    { copyEntryValues: true, newElementParams: { name: 'Copy' } },
    named,
  )
  const copy = copied.find(({ name }) => name === 'Copy')?.uuid
  const series = { listId: rule.listId, id: made.rule.id }
  await act('CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE', series, { sequence: 2 })
  const later = (await entries()).at(-1)
  expect(later).toMatchObject({
    [`${labels.uuid}_categories_sort`]: [{ name: 'Keys from Pete' }],
    [`${copy}_text`]: 'Keys from Pete',
  })
})

test('what is due at half past six is there from midnight on, where the series belongs', async () => {
  const { runtime, show } = await repeat('2131-03-05T05:30:00.000Z', { frequency: 'weekly' })
  const countAt = async (now: string) => {
    await storeDueOccurrences(runtime, now)
    return (await show()).length
  }
  expect([await countAt('2131-03-11T22:59:00.000Z'), await countAt('2131-03-11T23:01:00.000Z')]).toEqual([1, 2])
})

test.each([
  ['nine hours into the day', '2031-03-05', '-9 hour', '2031-03-11T23:00:00.000Z', '2031-03-12T08:00:00.000Z'],
  ['on the day', '2031-03-05', '0 day', '2031-03-11T23:00:00.000Z', '2031-03-11T23:00:00.000Z'],
  ['a day before', '2031-03-05', '1 day', '2031-03-10T23:00:00.000Z', '2031-03-10T23:00:00.000Z'],
  [
    'a day before a meeting',
    '2031-03-05T12:00:00.000Z',
    '1 day',
    '2031-03-11T12:00:00.000Z',
    '2031-03-11T12:00:00.000Z',
  ],
])('whoever is reminded %s hears of the next date as of the first, and it comes no earlier', async (...given) => {
  const [, due, offset, comesAt, ringsAt] = given
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2031-03-01')
  const { runtime, act, ask, field, entries, rule, show } = await repeat(due, { frequency: 'weekly' })
  await ask('PUT users/me/timezone', { timezone: 'Europe/Berlin' })
  const entryId = (await entries())[0]?.id as number
  const elementId = field('dueDate').id
  await act('CREATE_REMINDER', { uuid: createUUID() }, { listId: rule.listId, entryId, elementId, offset })
  const countAt = async (moment: number) => {
    vi.setSystemTime(moment)
    await storeDueOccurrences(runtime, new Date().toISOString())
    return (await show()).length
  }
  const time = Date.parse(comesAt)
  expect([await countAt(time - 60_000), await countAt(time + 59_000)]).toEqual([1, 2])
  const reminders = (await ask('GET users/me/reminders')) as Reminder[]
  expect(reminders.at(-1)).toMatchObject({ alarmDate: ringsAt, checked_at: null })
})

test('the next one is there when its day begins for the first of those who see it', async () => {
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2031-03-01')
  const { runtime, ask, show, share } = await repeat('2031-03-05', { frequency: 'weekly' })
  await ask('PUT users/me/timezone', { timezone: 'Europe/Berlin' })
  const countAt = async (now: string) => {
    await storeDueOccurrences(runtime, now)
    return (await show()).length
  }
  expect(await countAt('2031-03-11T11:01:00.000Z')).toBe(1)
  const jonas = await share('jonas', 'listUser')
  await jonas.ask('PUT users/me/timezone', { timezone: 'Pacific/Auckland' })
  expect([await countAt('2031-03-11T10:59:00.000Z'), await countAt('2031-03-11T11:01:00.000Z')]).toEqual([1, 2])
})

test('a series goes on after the person who made it has left the list', async () => {
  const { runtime, show, ask, list, maker } = await repeat('2131-03-05', { frequency: 'weekly' }, 'jonas')
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: maker?.accessUuid as string })
  await storeDueOccurrences(runtime, '2131-03-12T12:00:00.000Z')
  expect(await show()).toHaveLength(2)
})

test('the next ones are for those who are still in the list, and for whoever has taken the place of another', async () => {
  const { ask, list, listId, field, stages, runtime, share } = await openList()
  const act = runtime.actAs({ user: (await ask('GET auth/currentuser')) as User })
  const [jonas, amira, tomasz] = [
    await share('jonas', 'listUser'),
    await share('amira', 'listUser'),
    await share('tomasz'),
  ]
  const persons = `${field('assignments').uuid}_persons` as const
  async function startSeries(type: 'auto' | 'task') {
    const values = {
      ...toValue(`${field('dueDate').uuid}_date`, '2131-03-05'),
      ...toValue(persons, [jonas.userId, amira.userId]),
    }
    const { id, uuid } = await act('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, values)
    const rule = { type, frequency: 'weekly', interval: 1, timezone: 'Europe/Berlin' }
    await act('CREATE_RECURRENCE_RULE', { listId }, { elementId: field('dueDate').id, entryId: id as number, rule })
    return uuid
  }
  const leave = (accessAllId: string) => ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId })
  await startSeries('auto')
  const task = await startSeries('task')

  await leave(amira.accessUuid)
  const replacing = { replacementUserId: tomasz.userId }
  const place = { ...list, userId: String(jonas.userId) }
  const { accesses } = await ask('PUT lists/:listAllId/users/:userId/replace', replacing, place)
  await act('UPDATE_LIST_ENTRY', { listId, uuid: task }, toValue(`${field('stage').uuid}_categories`, [stages[2]]))
  await storeDueOccurrences(runtime, '2131-03-12T12:00:00.000Z')
  await leave(accesses.find(({ userId }) => userId === tomasz.userId)?.uuid as string)
  await storeDueOccurrences(runtime, '2131-03-19T12:00:00.000Z')
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, list)
  expect(entries.map(each => [each.occurrence?.sequence, each[persons]])).toEqual([
    [0, [tomasz.userId, amira.userId]],
    [1, [tomasz.userId, amira.userId]],
    [2, [tomasz.userId]],
    [1, [tomasz.userId]],
    [2, []],
  ])
})

test('a task that is done already when it is to repeat brings the next one at once', async () => {
  const { show } = await repeat('2031-03-03', { type: 'task', frequency: 'weekly' }, undefined, 2)
  expect((await show()).map(([, date]) => date)).toEqual(['2031-03-03', '2031-03-10'])
})

test.each([
  ['without a date is first due on the day that its rule names', null, '2031-03-08'],
  ['that is due earlier stays so', '2031-03-06', '2031-03-06'],
])('a task %s', async (_case, due, expected) => {
  const rule = {
    type: 'task',
    frequency: 'weekly',
    byDay: [{ weekday: 'SA' }],
    dateTimeStart: '2031-03-05T23:00:00.000Z',
  }
  expect((await (await repeat(due, rule)).show()).map(([, date]) => date)).toEqual([expected])
})

test('what is past when a series is made is not caught up on', async () => {
  const { runtime, show } = await repeat('2001-01-01', { frequency: 'yearly', count: 3 })
  await storeDueOccurrences(runtime, new Date().toISOString())
  expect(await show()).toHaveLength(1)
})

test.each([
  ['has no time', ''],
  ['has passed', 'T00:00:00.000Z'],
])('the date of today still comes where it %s', async (_case, time) => {
  const aWeekAgo = new Date(Date.now() - 7 * 86_400_000).toISOString().slice(0, 10)
  const { runtime, show } = await repeat(aWeekAgo + time, { frequency: 'weekly', timezone: 'UTC' })
  await storeDueOccurrences(runtime, new Date().toISOString())
  expect(await show()).toHaveLength(2)
})

test('a rule tells nothing that its entries would not', async () => {
  const { share, field, listId } = await repeat('2131-03-05', { frequency: 'daily' })
  const elementRestrictions = { mode: 'allowList', elementIds: [field('dueDate').id] }
  const { ask } = await share('jonas', 'listUser', { elementRestrictions })
  const [rule] = await ask('GET lists/:listId/recurrence/rules', { listId })
  const fields = Object.keys(rule?.template ?? {}).flatMap(key => (key.includes('-') ? key.slice(0, 36) : []))
  expect(new Set(fields)).toEqual(new Set([field('title').uuid, field('dueDate').uuid]))
})

test('a date of a series that was handed over is nothing any more to whoever does not see it, also on their device', async () => {
  const { share, field, listId, change } = await repeat('2131-03-05', { frequency: 'weekly', type: 'auto' })
  const title = field('title')
  const isTheirs = { AND: { TERMS: [{ elementId: title.id, modus: 'contains', text: 'Plants' }] } }
  const { ask } = await share('jonas', 'listUser', { entryRestrictions: { filter: isTheirs } })
  const read = async () => {
    const { listEntries, virtualOccurrences = [] } = await ask('POST users/me/entries/calendar', {
      sources: [{ listId, dateElementId: field('dueDate').id }],
      dateFrom: '2131-03-01T00:00:00.000Z',
      dateTo: '2131-03-20T00:00:00.000Z',
    })
    const { [listId]: times } = await ask('POST multiple-lists/updated-at', { listIds: [listId] })
    return { stored: listEntries.length, planned: virtualOccurrences.length, since: times?.recurrenceRules }
  }
  const before = await read()
  expect(before).toMatchObject({ stored: 1, planned: 2 })
  await change(toValue(`${title.uuid}_text`, 'Stairs'))
  const handedOver = await read()
  expect(handedOver).toMatchObject({ stored: 0, planned: 2 })
  expect(handedOver.since).not.toBe(before.since)
  await change(toValue(`${title.uuid}_text`, 'Plants'))
  expect(await read()).toMatchObject({ stored: 1, planned: 2 })
})

test.each([
  { frequency: 'hourly' },
  { frequency: 'daily', interval: 0 },
  { frequency: 'weekly', byDay: [null] },
  { frequency: 'daily', timezone: 'Nowhere' },
])('%j is no rule', rule => expect(repeat('2131-03-05', rule)).rejects.toMatchObject({ key: 'API_VALIDATION_FAILED' }))

test('whoever is assigned hears of the next one when somebody else is done, and its history begins', async () => {
  const { change, ask, list, share, field, stage, stages, entries } = await repeat('2031-03-03', {
    type: 'task',
    frequency: 'weekly',
  })
  const jonas = await share('jonas', 'listUser')
  await change(toValue(`${field('assignments').uuid}_persons`, [jonas.userId]))
  await jonas.ask('PUT users/me/notifications', { where: {}, update: { isDeprecated: true } })
  const readInbox = async () =>
    (await jonas.ask('GET users/me/notifications')).notifications.map(each => [
      each.notificationType,
      each.listEntryUUID,
    ])
  await change(toValue(stage, [stages[2]]))
  const [first, next] = (await entries()).map(({ uuid }) => uuid) as [string, string]
  expect((await readInbox()).sort()).toEqual([
    ['personAdded', next],
    ['subscription', first],
  ])
  const history = await ask('GET lists/:listAllId/entries/:entryAllId/activities', { ...list, entryAllId: next })
  expect(history.activities).toMatchObject([{ type: activityTypes.TYPE.CREATED_AT, userDisplayname: 'Mara Lindqvist' }])

  // Whoever takes the tick back leaves nothing of it with others.
  await change(toValue(stage, [stages[0]]))
  expect(await entries()).toHaveLength(1)
  expect((await readInbox()).filter(([, uuid]) => uuid !== first)).toEqual([])
})
