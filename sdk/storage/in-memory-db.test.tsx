/*
 * Checks that memory and device agree after restarts, failed writes, full disks, sign-outs and a
 * change of store. Stores opened in one test share one IndexedDB database but no memory, so a
 * second `open` plays a restart or another page that takes over. Most cases prepare the device
 * through a first store and then look at what a second one finds. List 7 is the one that can be
 * kept here; list 8 never gets a synchronization, so its entries stay in memory.
 */
import { openDB } from 'idb'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { DataStep, RecordChange } from '../interfaces'
import { makeInMemoryDb } from './in-memory-db'
import { makeOfflineDatabase, type OfflineDatabase, ReplacedStoreError } from './offline-database'

/**
 * The digits are reversed so that small numbers spread over the buckets, which go by the first two
 * digits: 1 gives `10000000` and bucket 16, 2 gives `20000000` and bucket 32. Only numbers 256
 * apart or more can meet: 257 is `101` in hex, gives `10100000`, and joins 1 in bucket 16.
 */
const uuid = (number: number) =>
  `${number.toString(16).padStart(8, '0').split('').reverse().join('')}-0000-4000-8000-000000000000`
const anEntry = (number: number, values: Partial<ListEntry> = {}): ListEntry => ({
  uuid: uuid(number),
  listId: 7,
  sortOrder: number,
  displayString: `Entry ${number}`,
  ...values,
})

/**
 * A deletion waits for open connections to close and then goes on by itself, so `blocked` needs no
 * handler.
 */
const remove = () =>
  new Promise<void>((resolve, reject) => {
    const request = indexedDB.deleteDatabase('tavrik-offline-storage')
    request.onsuccess = () => resolve()
    request.onerror = () => reject(request.error)
  })
beforeEach(remove)
afterEach(remove)

function open(database: OfflineDatabase = makeOfflineDatabase()) {
  // Of a worker error its type is noted, of any other event its name.
  const events: string[] = []
  const db = makeInMemoryDb(
    { emitEvent: event => events.push(event.name === 'workerError' ? event.workerErrorType : event.name) },
    database,
  )
  const changes: RecordChange[] = []
  db.onChange(made => changes.push(...made))
  // Looks in memory alone: undefined says nothing about the device.
  const entry = (number: number) => db.getData().get('LIST_ENTRY', { listId: 7, uuid: uuid(number) })
  const put = (...entries: ListEntry[]) =>
    db.update(step => {
      for (const entry of entries) putEntry(step, entry)
    })
  return { db, events, changes, entry, put, database }
}
const putEntry = (step: DataStep, entry: ListEntry) =>
  step.set('LIST_ENTRY', { listId: entry.listId, uuid: entry.uuid }, entry)
/**
 * Only `put` fails; reading and deleting go on working. Whoever calls this has to restore the mock
 * before a later step may write again.
 */
const fillDisk = () =>
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
/**
 * Without `deactivated_at` the list counts as active, and from then on changes of its entries go
 * to the device too.
 */
const keepOffline = ({ db }: ReturnType<typeof open>) =>
  db.update(step => step.set('LIST_SYNCHRONIZATION', { listId: 7 }, { listId: 7, wasSynchronizedAtLeastOnce: true }))

// Of 1, 2 and 3, the first is deleted, the second renamed, and 4 is added, which leaves three.
// Entry 9 belongs to list 8 and never reaches the device.
test('a list that is kept here is there after a restart, with each later change; another list is not', async () => {
  const first = open()
  await keepOffline(first)
  await first.db.update(step =>
    step.set('LIST_ENTRIES', { listId: 7 }, new Map([1, 2, 3].map(number => [uuid(number), anEntry(number)]))),
  )
  await first.put(anEntry(2, { displayString: 'Renamed' }), anEntry(4))
  await first.db.update(step => step.set('LIST_ENTRY', { listId: 7, uuid: uuid(1) }, null))
  await first.db.update(step => putEntry(step, anEntry(9, { listId: 8 })))

  const again = open()
  await again.db.ensureStatesAreLoaded({ listIds: [7, 8] })
  const entries = again.db.getData().get('LIST_ENTRIES', { listId: 7 })
  expect([...(entries?.values() ?? [])].map(entry => entry.displayString).sort()).toEqual([
    'Entry 3',
    'Entry 4',
    'Renamed',
  ])
  expect(entries?.size).toBe(3)
  expect(again.db.getData().get('LIST_ENTRIES', { listId: 8 })).toBeUndefined()
})

test('a list that nobody needed is changed on the device alone, also while somebody begins to need it', async () => {
  const first = open()
  await keepOffline(first)
  await first.put(anEntry(1), anEntry(2), anEntry(3))

  const again = open()
  const rename = (number: number, displayString: string) =>
    again.db.updateCopy({ listId: 7 }, [uuid(number)], step =>
      putEntry(step, { ...(step.get('LIST_ENTRY', { listId: 7, uuid: uuid(number) }) as ListEntry), displayString }),
    )
  // Nobody has loaded the list in this store, so the change is read, made and saved on the device,
  // and memory learns of it only by the event.
  await rename(1, 'One')
  expect(again.entry(1)).toBeUndefined()
  expect(again.events).toEqual(['resourceChanged'])
  // The order matters: 2 is begun before the list is needed and goes to the device, and the load
  // waits for it. 3 finds the load under way, waits for that, and changes memory and device.
  await Promise.all([rename(2, 'Two'), again.db.ensureListStateIsLoaded({ listId: 7 }), rename(3, 'Three')])
  const names = () => [1, 2, 3].map(number => again.entry(number)?.displayString)
  expect(names()).toEqual(['One', 'Two', 'Three'])
  await again.db.clearRecordsOf({ listId: 7 }, [], step =>
    step.set('LIST_SYNCHRONIZATION', { listId: 7 }, { listId: 7 }),
  )
  expect(names()).toEqual([undefined, undefined, undefined])
  expect(await again.database.getAll('listEntries')).toEqual([])
})

test('of a long write nothing lasts when a part of it can not be kept', async () => {
  const here = open()
  await keepOffline(here)
  await here.put(anEntry(1))
  const many = Array.from({ length: 1000 }, (_, index) => anEntry(index, { displayString: 'new' }))
  // A function can not be cloned into IndexedDB. It has the uuid of entry 999, whose bucket is
  // 126, so the other buckets could be written if the write were not all or nothing.
  const unkeepable = { ...anEntry(999), displayString: () => {} } as unknown as ListEntry
  await expect(
    here.db.update(step => step.set('LIST_ENTRIES', { listId: 7 }, [...many, unkeepable] as never)),
  ).rejects.toThrow('clone')
  expect(here.entry(1)?.displayString).toBe('Entry 1')
  const buckets = await here.database.getAll('listEntries')
  expect(buckets).toEqual([new Map([[uuid(1), anEntry(1)]])])
})

test('whoever holds a state goes on reading it, and a change names each record once, before and after', async () => {
  const { db, put, changes, entry } = open()
  await put(anEntry(1))
  const held = db.getData()
  // Emptied in place, since the listener goes on pushing to this same array.
  changes.length = 0
  await put(anEntry(1, { displayString: 'b' }), anEntry(1, { displayString: 'c' }))
  expect(held.get('LIST_ENTRY', { listId: 7, uuid: uuid(1) })?.displayString).toBe('Entry 1')
  expect(entry(1)?.displayString).toBe('c')
  expect(
    changes.map(({ before, after }) => [(before as ListEntry).displayString, (after as ListEntry).displayString]),
  ).toEqual([['Entry 1', 'c']])
})

// The new state takes the place of the old one only after the whole step has run, so a throw
// leaves the old one standing.
test('a step that throws leaves nothing behind', async () => {
  const { db, entry } = open()
  const failing = db.update(step => {
    putEntry(step, anEntry(1))
    throw new Error('half way')
  })
  await expect(failing).rejects.toThrow('half way')
  expect(entry(1)).toBeUndefined()
})

test('with a full disk only what could not be kept goes back, and people are told', async () => {
  const database = makeOfflineDatabase()
  const here = open(database)
  await keepOffline(here)
  await here.put(anEntry(1), anEntry(2))
  const { write } = database
  database.write = async () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  const failing = here.put(anEntry(1, { displayString: 'lost' }))
  // List 8 is not kept, so this needs no write. It must outlast the failure before it: only the
  // records of the failed write are put back, not the whole state.
  const later = here.db.update(step => step.set('LIST_ENTRY', { listId: 8, uuid: uuid(5) }, anEntry(5, { listId: 8 })))
  await expect(failing).rejects.toThrow('full')
  await later
  database.write = write
  expect(here.events).toEqual(['QUOTA_EXCEEDED'])
  expect(here.entry(1)?.displayString).toBe('Entry 1')
  expect(here.db.getData().get('LIST_ENTRY', { listId: 8, uuid: uuid(5) })).toBeDefined()
})

test('a store that was replaced writes nothing any more', async () => {
  const old = open()
  await keepOffline(old)
  await old.put(anEntry(1))
  const next = open()
  // The new store takes over during its initial load; before that the old one could still write.
  await next.db.initialLoad
  await expect(old.put(anEntry(1, { displayString: 'late' }))).rejects.toBeInstanceOf(ReplacedStoreError)
  await next.db.ensureListStateIsLoaded({ listId: 7 })
  expect(next.entry(1)?.displayString).toBe('Entry 1')
})

test.each([
  ['', false],
  [', also on a full disk', true],
])('another storage version empties the copy, but keeps who is signed in%s', async (_case, isFull) => {
  const first = open()
  await keepOffline(first)
  await first.db.update(step => step.set('ACCESS_TOKEN', {}, 'token'))
  await first.database.write([{ store: 'keyValue', key: 'db-version', value: 34 }])
  // Only now, since the token, the list and the version above must still get to the device.
  const full = isFull ? fillDisk() : undefined
  const again = open()
  await again.db.initialLoad.finally(() => full?.mockRestore())
  expect(again.db.getData().get('ACCESS_TOKEN', {})).toBe('token')
  expect(again.db.isListAvailableOffline({ listId: 7 })).toBe(false)
})

test('with a full disk the copy is read all the same, and the store before writes nothing once there is room', async () => {
  const old = open()
  await keepOffline(old)
  await old.put(anEntry(1))
  const full = fillDisk()
  const next = open()
  await next.db.ensureListStateIsLoaded({ listId: 7 }).finally(() => full.mockRestore())
  expect(next.entry(1)).toBeDefined()
  // The new store writes first once there is room, and only then does the old one try.
  await next.put(anEntry(2))
  await expect(old.put(anEntry(3))).rejects.toBeInstanceOf(ReplacedStoreError)
})

test.each([
  ['signs out', false],
  ['only makes room', true],
])('a full disk is emptied for somebody who %s, also of what was about to be written', async (_case, stayLoggedIn) => {
  const user = { uuid: 'mara' } as never
  const first = open()
  await keepOffline(first)
  await first.db.update(step => {
    step.set('ACCESS_TOKEN', {}, 'token')
    step.set('CURRENT_USER', {}, user)
  })
  const full = fillDisk()
  const { db, database } = open()
  await db.initialLoad
  // Begun before `clear` but not awaited. `clear` raises the generation at once, so this change
  // finds that it belongs to the former data and is not saved.
  const late = db.updateCopy({ listId: 7 }, [], step => putEntry(step, anEntry(1)))
  await db.clear(stayLoggedIn ? { stayLoggedIn, user } : {}).finally(() => full.mockRestore())
  await late
  const left = [
    database.getValue('access-token'),
    database.getValue('current-user'),
    database.getAll('listSynchronizations'),
    database.getAll('listEntries'),
  ]
  // `put` was refused throughout the clearing, so a token and user that are still here were not
  // written back by it. The synchronization of the list goes in both cases.
  expect(await Promise.all(left)).toEqual([...(stayLoggedIn ? ['token', user] : [undefined, undefined]), [], []])
})

test('a page that holds the database of an early version keeps nobody from starting', async () => {
  const early = await openDB('Tavrik Offline Storage')
  // The early database stays open during the check. Deleting it would have to wait for that
  // connection, so the answer must not depend on it.
  expect(await makeOfflineDatabase().isSupported()).toBe(true)
  early.close()
})

test('a change of a list that could not be read costs the device none of its entries', async () => {
  const first = open()
  await keepOffline(first)
  // These two lie in one bucket.
  await first.put(anEntry(1), anEntry(257))
  const again = open()
  vi.spyOn(again.database, 'getBuckets').mockRejectedValueOnce(new Error('unreadable'))
  await expect(again.db.ensureListStateIsLoaded({ listId: 7 })).rejects.toThrow('unreadable')
  // Since the read failed, this change stays in memory. Written out, a bucket with entry 1 alone
  // would replace the one that also holds 257.
  await again.put(anEntry(1, { displayString: 'Renamed' }))
  await again.db.ensureListStateIsLoaded({ listId: 7 })
  expect(again.entry(257)).toBeDefined()
})

test('the last view of a list that is not kept, and the members of an organization, are there after a restart', async () => {
  // List 8 has no synchronization, so only `forcePersist` brings its last view to the device. On
  // loading, that view is all that is read of such a list.
  await open().db.update(
    step => {
      step.set('LAST_USED_VIEW_UUID_PER_LIST', { listId: 8 }, 'view')
      step.set('ACCESSES_PER_ORGANIZATION', { organizationId: 1 }, [{ uuid: 'access' }] as never)
    },
    { forcePersist: true },
  )
  const { db } = open()
  await Promise.all([
    db.ensureListStateIsLoaded({ listId: 8 }),
    db.ensureOrganizationStateIsLoaded({ organizationId: 1 }),
  ])
  expect(db.getData().get('LAST_USED_VIEW_UUID_PER_LIST', { listId: 8 })).toBe('view')
  expect(db.getData().get('ACCESSES_PER_ORGANIZATION', { organizationId: 1 })).toEqual([{ uuid: 'access' }])
})

test('who comes while the device is still being emptied keeps his token, and reads nothing of the one before', async () => {
  const { db, database } = open()
  await db.update(step => {
    step.set('ACCESS_TOKEN', {}, 'former')
    step.set('LAST_USED_VIEW_UUID_PER_WORKSPACE', { workspaceId: 1 }, 'private')
  })
  const { reset } = database
  let tokenAfterReset: unknown
  // The extra read draws the emptying out, so that the load and the new token come while it is
  // still going on. The token is read right after it, before the next one may be written.
  database.reset = async staying => {
    await database.getAll('users')
    await reset(staying)
    tokenAfterReset = await database.getValue('access-token')
  }
  await Promise.all([
    db.clear(),
    db.ensureWorkspaceStateIsLoaded({ workspaceId: 1 }),
    db.update(step => step.set('ACCESS_TOKEN', {}, 'next')),
  ])
  // The former token was gone after the reset, and the next one was written behind it. The
  // workspace waited for the emptying, so it did not find `private`.
  expect([tokenAfterReset, await database.getValue('access-token')]).toEqual([undefined, 'next'])
  expect(db.getData().get('LAST_USED_VIEW_UUID_PER_WORKSPACE', { workspaceId: 1 })).toBeUndefined()
})

test('lists lie in their workspaces, in order, and move with their workspace id', async () => {
  const { db } = open()
  const list = (id: number, workspaceId: number, sortOrder: number) => ({
    id,
    uuid: `l${id}`,
    name: `L${id}`,
    workspaceId,
    resourceType: 'list',
    visibility: 0,
    sortOrder,
  })
  const workspace = (id: number) => ({
    id,
    uuid: `w${id}`,
    name: `W${id}`,
    resourceType: 'viewContainer',
    parentWorkspaceId: null,
    visibility: 0,
    lists: [],
  })
  await db.update(step => {
    step.set('WORKSPACES_WITH_LISTS', {}, [workspace(1), workspace(2)])
    for (const one of [list(1, 1, 5), list(2, 1, 1), list(3, 1, 3)]) step.set('LIST', { id: one.id }, one)
    // The same id with another workspace moves the list. Workspace 1 had 2, 3, 1 by sort orders 1,
    // 3, 5 and keeps 3, 1.
    step.set('LIST', { id: 2 }, list(2, 2, 1))
  })
  const ids = db
    .getData()
    .get('WORKSPACES_WITH_LISTS', {})
    ?.map(({ lists }) => lists?.map(({ id }) => id))
  expect(ids).toEqual([[3, 1], [2]])
})
