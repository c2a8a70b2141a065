/** What an undo finds changed: by a colleague it stays, by what followed from one's own change it goes back with it. */
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { openList } from '../lists/testing'

test.each(['UPDATE_LIST_ENTRY', 'REORDER_LIST_ENTRY'] as const)('undo of a stage by %s', async action => {
  const { ask, list, listId, field, stages, share, runtime } = await openList()
  const [todo, doing, done] = stages
  const colleague = await share('jonas', 'listAdmin')
  const me = readAccount(runtime.database, (await ask('GET auth/currentuser')).id)
  const { id, uuid: fieldUuid } = field('stage')
  const stage = `${fieldUuid}_categories` as const
  const set = (stageId: number) => toValue(stage, [stageId])
  const undo = async (uuid: string) => {
    const seen = set(doing)
    const { entry } = await runtime.writeAs({ user: me })(({ act }) => ({
      result:
        action === 'UPDATE_LIST_ENTRY'
          ? act(action, { listId, uuid }, { ...set(todo), seen, isUndo: true })
          : act(action, { listId, uuid }, { beforeAnchorUuid: null, elementIdX: id as number, valuesX: [todo], seen }),
    }))
    return (entry as ListEntry)[stage]
  }
  const add = async () => {
    const uuid = createUUID()
    await ask('POST lists/:listAllId/entries', { uuid, ...set(todo) }, list)
    await ask('PUT lists/:listAllId/entries/:entryAllId', set(doing), { ...list, entryAllId: uuid })
    return uuid
  }

  expect(await undo(await add())).toEqual([todo])

  const moved = await add()
  await colleague.ask('PUT lists/:listAllId/entries/:entryAllId', set(done), { ...list, entryAllId: moved })
  expect(await undo(moved)).toEqual([done])

  // The history of each tells nothing of hundreds that change at once.
  const crowd = Array.from({ length: 201 }, () => ({ uuid: createUUID(), ...set(todo) }))
  await ask('POST lists/:listAllId/entries-bulk', crowd, list)
  const inBulk = { ...list, elementAllId: id, bulkAction: 'set' }
  const all = { listEntryUuids: crowd.map(({ uuid }) => uuid) }
  const path = 'PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction'
  await ask(path, { ...all, value: [doing] }, inBulk)
  await colleague.ask(path, { ...all, value: [done] }, inBulk)
  expect(await undo(all.listEntryUuids[0] as string)).toEqual([done])

  const automated = await add()
  const origin = { provider: 'automation', data: { automationUUID: createUUID() } }
  await runtime.writeAs({ user: readAccount(runtime.database, colleague.userId), origin })(({ act }) => ({
    result: act('UPDATE_LIST_ENTRY', { listId, uuid: automated }, set(done)),
  }))
  expect(await undo(automated)).toEqual([todo])
})
