/** One task on which everything hangs, on each road that it can take. */
import { expect, test } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { openContent } from '../lists/testing-content'
import alarm from '../reminders/alarm.service'

async function openTask() {
  const opened = await openContent()
  const { ask, act, addEntry, upload, share, field, listId, workspaceId, runtime, fetchAs } = opened
  const { database } = runtime
  const jonas = await share('jonas', 'listUser')
  const mara = (await ask('GET auth/currentuser')).id
  const target = await act('CREATE_LIST', {}, { workspaceId, name: 'Autumn', resourceType: 'taskList' })
  const give = (listAllId: number) =>
    ask(
      'POST lists/:listAllId/accesses',
      { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser' },
      { listAllId },
    )
  await give(target.id)
  const [file, picture] = [
    await upload(`lists/${listId}/files`, new File(['Plan'], 'plan.txt')),
    await upload(`lists/${listId}/files`, new File(['Picture'], 'sketch.png')),
  ]
  const notes = `<img src="/api/v1/files/${picture.shortId}">`
  const due = { dueDate_date: '2131-03-03' }
  const task = await addEntry('Plants', {
    ...due,
    notes_text: notes,
    files_files: [file.id],
    assignments_persons: [jonas.userId],
  })
  const place = { listId, uuid: task.uuid }
  const asJonas = runtime.actAs({ user: readAccount(database, jonas.userId) })
  for (const actor of [act, asJonas]) {
    const reminder = { listId, entryId: task.id as number, elementId: field('dueDate').id, offset: '1 day' }
    await actor('CREATE_REMINDER', { uuid: createUUID() }, reminder)
    const star = await actor('CREATE_USER_TAG', {}, { name: 'Star', colorHex: '#f7c546' })
    await actor('ASSIGN_USER_TAG', {}, { listId, listEntryId: task.id as number, tagId: star.id as number })
  }
  for (const asker of [ask, jonas.ask])
    await asker(
      'POST users/me/subscriptions/lists/:listAllId/entries/:entryAllId',
      {},
      { listAllId: listId, entryAllId: task.uuid },
    )
  await act(
    'CREATE_LIST_ENTRY_COMMENT',
    { listId, listEntryUuid: task.uuid, uuid: createUUID() },
    { message: `Look, @jonas: ${notes}` },
  )
  const rule = { frequency: 'weekly', interval: 1, type: 'task', timezone: 'Europe/Berlin' }
  await act('CREATE_RECURRENCE_RULE', { listId }, { elementId: field('dueDate').id, entryId: task.id as number, rule })

  /** What each of both has on an entry. */
  function readHanging({ id, listId: of }: ListEntry) {
    const count = (table: string, column: string, where = 'TRUE') =>
      Object.fromEntries(
        (
          [
            ['Mara', mara],
            ['Jonas', jonas.userId],
          ] as const
        ).map(([name, userId]) => [
          name,
          database
            .prepare(`SELECT count(*) AS count FROM ${table} WHERE ${column} = ? AND userId = ? AND ${where}`)
            .get(id as number, userId)?.count,
        ]),
      )
    return {
      reminders: count('reminders', 'entryId', `deprecated_at IS NULL AND listId = ${of} AND alarmDate IS NOT NULL`),
      followers: count('subscriptions', 'listEntryId', `listId = ${of}`),
      stars: count('userTagAssignments', 'listEntryId', "tagIds != '[]'"),
      mentions: database
        .prepare(
          "SELECT count(*) AS count FROM notifications WHERE listEntryId = ? AND notificationType = 'mention' AND receiverId = ?",
        )
        .get(id as number, jonas.userId)?.count,
    }
  }
  const open = async (token: string, allId: unknown) => (await fetchAs(token, `files/${allId}`)).status
  return { ...opened, jonas, task, place, target, readHanging, open, file, picture }
}
const both = (count: number) => ({ Mara: count, Jonas: count })
const addressIn = (text: unknown) => /files\/([\w-]+)/.exec(String(text))?.[1]

test('a task that moves to another list takes everything along, for everybody who sees it there', async () => {
  const { ask, act, task, target, listId, jonas, readHanging, open, entriesOf } = await openTask()
  expect(readHanging(task)).toEqual({ reminders: both(1), followers: both(1), stars: both(1), mentions: 1 })
  const elements = await ask('GET lists/:listAllId/elements', { listAllId: target.id })
  const of = (role: string) => elements.find(each => each.resourceRole === role)?.uuid
  await act(
    'MOVE_LIST_ENTRIES_TO_LIST',
    { listId },
    { targetListId: target.id, listEntryUuids: [task.uuid], deprecateSourceEntries: true },
  )
  const moved = entriesOf(target.id).Plants as ListEntry
  expect(readHanging(moved)).toEqual({ reminders: both(1), followers: both(1), stars: both(1), mentions: 1 })
  expect(readHanging(task)).toMatchObject({ reminders: both(0), followers: both(0), stars: both(0), mentions: 0 })
  // The mention leads to the comment where it is now.
  const { notifications } = await jonas.ask('GET users/me/notifications')
  const mention = notifications.find(({ notificationType }) => notificationType === 'mention')
  expect([mention?.listId, mention?.listEntryUUID]).toEqual([target.id, moved.uuid])

  // It goes on repeating there, and its files outlive the list that they came from.
  await act('DEPRECATE_LIST', { id: listId }, {})
  await act('DELETE_LIST', { id: listId }, {})
  const [held, notes] = [
    moved[`${of('files')}_files` as keyof ListEntry],
    moved[`${of('notes')}_text` as keyof ListEntry],
  ]
  for (const token of [jonas.token])
    expect(await Promise.all([open(token, (held as unknown as number[])[0]), open(token, addressIn(notes))])).toEqual([
      200, 200,
    ])
  const done = elements.find(each => each.resourceRole === 'stage')?.elementData?.predefinedCategories?.[2]
    ?.id as number
  await act(
    'UPDATE_LIST_ENTRY',
    { listId: target.id, uuid: moved.uuid },
    toValue(`${of('stage') as string}_categories`, [done]) as EntryValues,
  )
  const dates = (await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: target.id })).map(
    entry => entry[`${of('dueDate') as string}_date`],
  )
  expect(dates.sort()).toEqual(['2131-03-03', '2131-03-10'])
})

test('the next date of a task has its reminders and followers, and nobody is called to the one that is done', async () => {
  const { act, task, place, field, stages, listId, readHanging, entriesOf, runtime, jonas } = await openTask()
  const { database } = runtime
  await act('UPDATE_LIST_ENTRY', place, toValue(`${field('stage').uuid}_categories`, [stages[2]]))
  const all = database.prepare('SELECT id FROM entries WHERE listId = ? ORDER BY id').all(listId) as { id: number }[]
  const next = { ...entriesOf(listId).Plants, id: all.at(-1)?.id } as ListEntry
  expect(all).toHaveLength(2)
  expect(readHanging(next)).toEqual({ reminders: both(1), followers: both(1), stars: both(0), mentions: 0 })
  const alarms = database.prepare('SELECT DISTINCT substr(alarmDate, 1, 10) AS day FROM reminders WHERE entryId = ?')
  expect(alarms.all(next.id as number)).toEqual([{ day: '2131-03-09' }])

  database.prepare("UPDATE reminders SET alarmDate = '2001-01-01' WHERE entryId = ?").run(task.id as number)
  alarm(runtime).set()
  const called = database.prepare("SELECT 1 FROM notifications WHERE notificationType = 'reminder' AND receiverId = ?")
  const waiting = database.prepare('SELECT 1 FROM reminders WHERE entryId = ? AND checked_at IS NULL')
  await expect.poll(() => waiting.all(task.id as number)).toEqual([])
  expect(called.all(jonas.userId)).toEqual([])
})

test('a task that is deleted for good takes its files with it, but for those that something else names', async () => {
  const { act, addEntry, task, place, listId, open, signInSample, file, picture, upload } = await openTask()
  const inComment = await upload(`lists/${listId}/files`, new File(['Said'], 'said.txt'))
  await act(
    'CREATE_LIST_ENTRY_COMMENT',
    { listId, listEntryUuid: task.uuid, uuid: createUUID() },
    { message: 'See', enrichments: [{ type: enrichmentTypes.FILE, fileId: inComment.id }] as never },
  )
  const loose = await upload(`lists/${listId}/files`, new File(['Loose'], 'loose.txt'))
  const other = await addEntry('Other', { notes_text: `![Sketch](/api/v1/files/${picture.id})` })
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: other.uuid }, {})
  await act('DEPRECATE_LIST_ENTRY', place, {})
  const read = () => Promise.all([file, inComment, picture, loose].map(({ id }) => open(signInSample(), id)))
  expect(await read()).toEqual([200, 200, 200, 200])
  await act('DELETE_LIST_ENTRY', place, {})
  expect(await read()).toEqual([404, 404, 200, 200])
})
