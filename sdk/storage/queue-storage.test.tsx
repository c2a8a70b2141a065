import { deleteDB, openDB } from 'idb'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { QueuedAction } from '#contract/store'
import { makeQueue } from '../actions/queue'
import type { StoredAction } from '../interfaces'
import { makeOfflineDatabase, ReplacedStoreError } from './offline-database'
import { makeQueueStorage } from './queue-storage'

const remove = async () => {
  for (const name of ['tavrik-queue', 'tavrik-offline-storage']) await deleteDB(name)
}
beforeEach(remove)
afterEach(remove)

const anAction = (uuid: string, given: Partial<QueuedAction> = {}) =>
  ({ uuid, action: 'UPDATE_CURRENT_USER', payload: { fullname: uuid }, ...given }) as unknown as QueuedAction
const stored = (number: number, given?: Partial<QueuedAction>): StoredAction => ({
  number,
  owner: 'mara',
  action: anAction(`${number}`, given),
})

test('what was written is there after a restart, in its order, with its files, and whatever else is emptied', async () => {
  const database = makeOfflineDatabase()
  await database.isSupported()
  await database.takeOver()
  const storage = makeQueueStorage()
  await storage.load()
  const file = new File(['some text'], 'note.txt', { type: 'text/plain' })
  await Promise.all([
    storage.write({
      actions: [stored(2, { payload: { file } as never }), stored(10)],
      changes: [{ number: 2, owner: 'mara', uuid: '2', undos: [] }],
    }),
    storage.write({ actions: [stored(3)] }),
    storage.write({ actions: [10] }),
  ])
  await database.reset()

  const { actions, changes } = await makeQueueStorage().load()
  expect([actions.map(({ number }) => number), changes.map(({ uuid }) => uuid)]).toEqual([[2, 3], ['2']])
  const { file: kept } = (actions[0] as StoredAction).action.payload as unknown as { file: File }
  expect([kept.name, kept.type, await kept.text()]).toEqual(['note.txt', 'text/plain', 'some text'])
})

test('a file whose upload was taken back on a device that keeps no files as they are can be uploaded after all', async () => {
  const packed = {
    arrayBuffer: new TextEncoder().encode('text').buffer,
    fileValues: { name: 'a.txt', type: 'text/plain' },
    _SafariIndexedDbFileFix: true,
  }
  const storage = makeQueueStorage()
  await storage.load()
  const dropped = [anAction('1', { payload: { file: packed } as never })]
  await storage.write({ changes: [{ number: 1, owner: 'mara', uuid: '1', undos: [], dropped }] })
  const [change] = (await makeQueueStorage().load()).changes
  expect(change?.dropped?.[0]?.payload).toEqual({ file: expect.any(File) })
})

test('a store that was replaced writes nothing, and a change that can not be kept takes nothing else along', async () => {
  const first = makeQueueStorage()
  const second = makeQueueStorage()
  await first.load()
  await first.write({ actions: [stored(1)] })
  await expect(first.write({ actions: [stored(2), stored(3, { payload: (() => {}) as never })] })).rejects.toThrow(
    'could not be cloned',
  )
  await second.load()
  await expect(first.write({ actions: [stored(4), 1] })).rejects.toThrow(ReplacedStoreError)
  await second.write({ actions: [stored(5)] })
  expect((await makeQueueStorage().load()).actions.map(({ number }) => number)).toEqual([1, 5])
})

test.each([
  ['InvalidStateError', 'transaction', IDBDatabase.prototype],
  ['UnknownError', 'put', IDBObjectStore.prototype],
])('a change is kept although the browser has closed the database meanwhile (%s)', async (name, method, prototype) => {
  const storage = makeQueueStorage()
  await storage.load()
  vi.spyOn(prototype as IDBObjectStore, method as 'put').mockImplementationOnce(() => {
    throw new DOMException('Connection to Indexed Database server lost.', name)
  })
  await storage.write({ actions: [stored(1)] })
  expect((await makeQueueStorage().load()).actions).toHaveLength(1)
})

test('a store that starts on a full disk finds what waits, and says what it can not keep', async () => {
  const first = makeQueueStorage()
  const second = makeQueueStorage()
  await first.load()
  await first.write({ actions: [stored(1)] })
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  const { actions } = await second.load()
  const [written] = await Promise.allSettled([second.write({ actions: [stored(2)] })])
  full.mockRestore()
  expect([actions.length, written.status]).toEqual([1, 'rejected'])
  await second.write({ actions: [stored(3)] })
  await expect(first.write({ actions: [stored(4)] })).rejects.toThrow(ReplacedStoreError)
})

test('changes that an earlier version left are taken over once, by the first person who comes', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  await makeOfflineDatabase().isSupported()
  const former = await openDB('tavrik-offline-storage')
  const file = {
    arrayBuffer: new TextEncoder().encode('text').buffer,
    fileValues: { name: 'a.txt', type: 'text/plain' },
    _SafariIndexedDbFileFix: true,
  }
  const left = { ...anAction('old'), payload: { file }, timestamp: new Date('2031-03-03T12:00:00Z'), attemptCount: 1 }
  await former.put('keyValue', [left], 'tavrik-offline-storage-queue')
  former.close()

  const queue = makeQueue(makeQueueStorage())
  await queue.load()
  queue.setOwner('')
  expect(queue.getAll()).toEqual([])
  queue.setOwner('mara')
  expect(queue.getAll()).toMatchObject([
    { uuid: 'old', timestamp: '2031-03-03T12:00:00.000Z', wasSent: true, payload: { file: expect.any(File) } },
  ])

  await vi.waitFor(async () => {
    const again = makeQueue(makeQueueStorage())
    await again.load()
    again.setOwner('jonas')
    expect(again.getAll()).toEqual([])
    again.setOwner('mara')
    expect(again.getAll()).toHaveLength(1)
  }, 60_000)
})
