/** One task on which everything hangs, on each road that it can take. */
import { expect, test } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import alarm from '../reminders/alarm.service'
import { openTask } from './testing'

const both = (count: number) => ({ Mara: count, Jonas: count })
const addressIn = (text: unknown) => /files\/([\w-]+)/.exec(String(text))?.[1]

test('a task that moves to another list takes everything along, for everybody who sees it there', async () => {
  const { ask, act, task, target, listId, jonas, readHanging, open, entriesOf, runtime } = await openTask()
  const { database } = runtime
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
  const { message } = database
    .prepare("SELECT content ->> 'message' AS message FROM activities WHERE listEntryId = ? AND message IS NOT NULL")
    .get(moved.id as number) as { message: string }
  const [fileId] = moved[`${of('files') as string}_files`] ?? []
  const named = [fileId, addressIn(moved[`${of('notes') as string}_text`]), addressIn(message)]
  expect(await Promise.all(named.map(allId => open(jonas.token, allId)))).toEqual([200, 200, 200])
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
  alarm(runtime).wake()
  const called = database.prepare("SELECT 1 FROM notifications WHERE notificationType = 'reminder' AND receiverId = ?")
  const waiting = database.prepare('SELECT 1 FROM reminders WHERE entryId = ? AND checked_at IS NULL')
  await expect.poll(() => waiting.all(task.id as number)).toEqual([])
  expect(called.all(jonas.userId)).toEqual([])
})

test('the next date of a task has the pictures of its notes, also when the one that is done is deleted for good', async () => {
  const { act, place, field, stages, open, jonas, file, picture } = await openTask()
  const read = () => Promise.all([file, picture].map(({ id }) => open(jonas.token, id)))
  await act('UPDATE_LIST_ENTRY', place, toValue(`${field('stage').uuid}_categories`, [stages[2]]))
  expect(await read()).toEqual([200, 200])
  await act('DEPRECATE_LIST_ENTRY', place, {})
  await act('DELETE_LIST_ENTRY', place, {})
  expect(await read()).toEqual([404, 200])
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
