import { expect, onTestFinished, test } from 'vitest'
import type { List } from '#contract/lists'
import { openList } from '#server/lists/testing'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import type { Data } from '../interfaces'
import { openStore } from '../sync/testing'
import { holdNextAnswer } from '../transport/testing'

async function open() {
  const server = await openList()
  const store = await openStore({ url: server.url, token: server.signInSample() })
  onTestFinished(store.end)
  await expect.poll(() => store.inMemoryDb.isListAvailableOffline({ listId: server.listId })).toBe(true)
  await store.synchronization.whenIdle()
  return { ...server, store }
}

type OpenedStorage = Awaited<ReturnType<typeof open>>
const names = (records: Iterable<{ name?: string | null }> = []) => Array.from(records, ({ name }) => name)

test.each<[path: string, make: (opened: OpenedStorage) => Promise<unknown>, find: (data: Data) => unknown[]]>([
  [
    'users/me/workspacesWithLists',
    ({ ask, workspaceId }) =>
      ask('POST workspaces/:workspaceAllId/lists', { name: 'New' }, { workspaceAllId: workspaceId }),
    data => names(data.get('WORKSPACES_WITH_LISTS', {})?.flatMap(({ lists }) => lists ?? [])),
  ],
  [
    'users/me/tags-and-assignments',
    ({ ask }) => ask('POST users/me/tags', { name: 'New', colorHex: '#336699' }),
    data => names(data.get('USER_TAGS', {})),
  ],
  [
    'users/me/views',
    ({ ask }) => ask('POST users/me/views', { uuid: createUUID(), name: 'New', type: viewTypes.USER_CALENDAR }),
    data => names(Object.values(data.get('USER_VIEWS', {}) ?? {})),
  ],
])('an answer of %s does not take back what has overtaken it', async (path, make, find) => {
  const opened = await open()
  const { inMemoryDb, command } = opened.store
  await command('syncAllUserResources', undefined)
  await inMemoryDb.update(step => step.set('USER_RESOURCES_SYNC_TIMESTAMPS', {}, null))
  const answer = holdNextAnswer(path)
  const synchronized = command('syncAllUserResources', undefined)
  await answer.isGiven
  expect(await make(opened)).not.toHaveProperty('error')
  await expect.poll(() => find(inMemoryDb.getData())).toContain('New')
  answer.release()
  await synchronized
  expect(find(inMemoryDb.getData())).toContain('New')
})

test('nor does an answer about the person', async () => {
  const { store, ask } = await open()
  const getName = () => store.inMemoryDb.getData().get('CURRENT_USER', {})?.fullname
  const answer = holdNextAnswer('auth/currentuser')
  const synchronized = store.command('syncCurrentUser', undefined)
  await answer.isGiven
  await ask('PUT users/me', { fullname: 'Mara Holm' })
  await expect.poll(getName).toBe('Mara Holm')
  answer.release()
  await synchronized
  expect(getName()).toBe('Mara Holm')
})

test('a pushed list does not replace a newer one, and pages hear of one that lies in no workspace here', async () => {
  const { store, listId } = await open()
  const { inMemoryDb, merge, events } = store
  const list = inMemoryDb.getData().get('LIST', { id: listId }) as List
  await merge.onListsArrived({ lists: [{ ...list, name: 'Former', updated_at: '2001-01-01T00:00:00.000Z' }] })
  expect(inMemoryDb.getData().get('LIST', { id: listId })).toBe(list)

  await inMemoryDb.clear()
  await merge.onListsArrived({ lists: [list] })
  expect(events.at(-1)).toMatchObject({ resource: 'LIST', identifiers: { id: listId }, changes: { added: list } })
  // Else it would be known that there are none.
  expect(inMemoryDb.getData().get('WORKSPACES_WITH_LISTS', {})).toBeUndefined()
})
