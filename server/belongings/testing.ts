/** A task on which everything hangs, for two people: Mara, who owns its list, and Jonas, who works in it. */
import type { ListEntry } from '#contract/entries'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { openContent } from '../lists/testing-content'

export async function openTask(settings?: Parameters<typeof openContent>[0]) {
  const opened = await openContent(settings)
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
  const file = await upload(`lists/${listId}/files`, new File(['Plan'], 'plan.txt'))
  const picture = await upload(`lists/${listId}/files`, new File(['Picture'], 'sketch.png'))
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
