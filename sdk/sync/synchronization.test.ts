import { expect, onTestFinished, test, vi } from 'vitest'
import { requestHeaders } from '#contract/socket'
import { toValue } from '#shared/entries/rules'
import { type ErrorRecord, TavrikErrorCodes } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { openList } from '../../server/lists/testing'
import { openOrganization } from '../../server/organizations/testing'
import type { PartFactories } from '../interfaces'
import { openDisk } from '../storage/testing'
import { makeTavrikFetch } from '../transport/tavrik-fetch'
import { openStore } from './testing'

/** Nothing here is told by a clock: on a busy machine everything may take its time. */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 60_000 })

/** A list that somebody's device keeps. Its entries are called by their titles. */
async function openKept(
  person: 'mara' | 'jonas' = 'mara',
  restrictions: (opened: Awaited<ReturnType<typeof openList>>) => object = () => ({}),
) {
  const opened = await openList()
  const { ask, list, listId, field, stages, share, url, signInSample } = opened
  const valuesOf = (title: string, stage = stages[0]) => ({
    ...toValue(`${field('title').uuid}_text`, title),
    ...toValue(`${field('stage').uuid}_categories`, [stage]),
  })
  const create = async (title: string, stage?: number) =>
    (await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...valuesOf(title, stage) }, list)).uuid
  const uuids = { open: await create('Open'), done: await create('Done', stages[2]) }
  const jonas = person === 'jonas' ? await share('jonas', 'listUser', restrictions(opened)) : undefined

  const disk = openDisk()
  const open = () => openStore({ url, token: jonas?.token ?? signInSample(), disk })
  const store = await open()
  const isKept = () => store.inMemoryDb.isListAvailableOffline({ listId })
  await soon(() => expect(isKept()).toBe(true))
  const titles = async (opened = store) => {
    await opened.inMemoryDb.ensureListStateIsLoaded({ listId })
    const entries = opened.optimisticState.getData().get('LIST_ENTRIES', { listId })?.values() ?? []
    return Array.from(entries, ({ displayString }) => displayString).sort()
  }
  return { ...opened, uuids, jonas, create, valuesOf, store, open, isKept, titles }
}

/** An access that shows only entries of one stage. */
function seesStage({ field, stages }: Pick<Awaited<ReturnType<typeof openList>>, 'field' | 'stages'>, at: number) {
  const filter = {
    AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stages[at]], modus: 'contains' }] },
  }
  return { entryRestrictions: { filter } }
}

/** What the store asks from now on, besides who it is. */
function listenToRequests() {
  const asked: string[] = []
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    const path = address.split('/api/v1/')[1]
    if (path && path !== 'auth/currentuser') asked.push(path)
    return fetch(address, init)
  })
  return asked
}

function makeGate() {
  let letGo = () => {}
  const promise = new Promise<void>(resolve => {
    letGo = resolve
  })
  return { promise, letGo }
}

function meddleWithAnswers(
  meddle: (answer: Response, address: string, init: RequestInit) => Response | Promise<Response>,
): void {
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (address: string, init: RequestInit) =>
    fetch(address, init).then(answer => meddle(answer, address, init)),
  )
  onTestFinished(() => void vi.stubGlobal('fetch', fetch))
}

test('a second start asks when the lists last changed, and for nothing that did not', async () => {
  const { store, open, titles } = await openKept()
  // The list can be here before all that belongs to the person is.
  await store.command('syncAllUserResources', undefined)
  await store.synchronization.whenIdle()
  store.end()
  const asked = listenToRequests()
  const again = await open()
  await soon(() => expect(asked).toContain('multiple-lists/updated-at'))
  await again.synchronization.whenIdle()
  vi.unstubAllGlobals()
  expect(asked).toEqual([
    'users/me/resources-updated-at',
    'multiple-lists/updated-at',
    'multiple-workspaces/updated-at',
  ])
  expect(await titles(again)).toEqual(['Done', 'Open'])
})

test('what others change is seen here, also what they changed while the socket was lost', async () => {
  const { ask, list, uuids, create, titles, faults } = await openKept()
  await titles()
  await create('Third')
  await soon(async () => expect(await titles()).toEqual(['Done', 'Open', 'Third']))
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId: uuids.done })
  await ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', { ...list, entryAllId: uuids.done })
  await soon(async () => expect(await titles()).toEqual(['Open', 'Third']))

  faults.cut(true)
  faults.cut(false)
  await create('Fourth')
  await soon(async () => expect(await titles()).toEqual(['Fourth', 'Open', 'Third']))
})

test.each([
  ['entries', 'eventuallySynchronizeListEntries'],
  ['anything', 'eventuallyTriggerListSynchronization'],
  ['a request', 'triggerListSynchronization'],
] as const)('word of %s is not lost while the server is answering that nothing is new', async (_case, tell) => {
  const { listId, create, titles, store } = await openKept()
  const { synchronization, SocketService } = store
  await store.command('syncAllUserResources', undefined)
  SocketService.close()
  await synchronization.whenIdle()
  let isFirst = true
  meddleWithAnswers(async (answer, address) => {
    if (!isFirst || !address.endsWith('multiple-lists/updated-at')) return answer
    isFirst = false
    await create('Third')
    synchronization[tell]({ listId })
    return answer
  })
  synchronization.triggerListSynchronization({ listId })
  // Word that follows other word at once waits for its turn.
  await soon(async () => expect(await titles()).toEqual(['Done', 'Open', 'Third']))
})

test('what is new in a list that somebody looks at does not wait until all others are up to date', async () => {
  const { listId, create, titles, store } = await openKept()
  const { synchronization } = store
  await titles()
  await synchronization.whenIdle()
  const { promise: othersAreDone, letGo } = makeGate()
  let isBusy = false
  meddleWithAnswers(async (answer, address) => {
    if (!address.endsWith('multiple-lists/updated-at')) return answer
    isBusy = true
    await othersAreDone
    return answer
  })
  synchronization.triggerListSynchronization({ listId: listId + 1 })
  await soon(() => expect(isBusy).toBe(true))
  synchronization.triggerListSynchronization({ listId })
  await create('Third')
  await soon(async () => expect(await titles()).toEqual(['Done', 'Open', 'Third']))
  letGo()
})

test('a notice of a comment that was taken back while the device was off is not shown there any more', async () => {
  const { ask, list, jonas, store, open } = await openKept('jonas')
  const said = { uuid: createUUID(), message: '@Jonas the key lies under the mat' }
  await ask('POST users/me/lists/:listAllId/activities', said, list)
  const messages = ({ inMemoryDb }: typeof store) =>
    Object.values(inMemoryDb.getData().get('NOTIFICATIONS', {}) ?? {}).map(({ activityMessage }) => activityMessage)
  await soon(() => expect(messages(store)).toContain(said.message))
  // Whether he has read it makes no difference.
  await jonas?.ask('PUT users/me/notifications', { where: {}, update: { isRead: true, isNew: false } })
  await store.command('syncAllUserResources', undefined)
  store.end()
  store.SocketService.close()
  await ask('DELETE lists/:listAllId/activities/:activityAllId', { ...list, activityAllId: said.uuid })
  const woken = await open()
  expect(messages(woken)).toContain(said.message)
  await soon(() => expect(messages(woken)).not.toContain(said.message))
})

test('a list that is back by the time that its loss is heard of stays, and stays kept', async () => {
  const { ask, list, listId, titles, isKept, store } = await openKept()
  const { synchronization, SocketService, inMemoryDb } = store
  await store.command('syncAllUserResources', undefined)
  SocketService.close()
  await synchronization.whenIdle()
  await ask('DELETE lists/:listAllId', list)
  let isFirst = true
  meddleWithAnswers(async (answer, address) => {
    if (!isFirst || !address.endsWith('multiple-lists/updated-at')) return answer
    isFirst = false
    await ask('PUT deprecated-lists/:listAllId/restore', list)
    return answer
  })
  synchronization.triggerListSynchronization({ listId })
  await synchronization.whenIdle()
  expect(inMemoryDb.getData().get('LIST', { id: listId })).toMatchObject({ name: 'Tasks' })
  expect(isKept()).toBe(true)
  expect(await titles()).toEqual(['Done', 'Open'])
})

test.each([
  ['fields', '/elements'],
  ['saved filters', '/filters'],
])('what is changed here while %s are on their way is not taken back by them', async (_case, path) => {
  const { listId, store, field } = await openKept()
  const { optimisticState, synchronization, SocketService } = store
  await synchronization.whenIdle()
  SocketService.close()
  const change = (name: string) => {
    const [action, uuid] =
      path === '/elements' ? ['UPDATE_LIST_ELEMENT', field('stage').uuid] : ['CREATE_LIST_FILTER', createUUID()]
    const changed = { action, identifiers: { listId, uuid }, payload: { name }, uuid: createUUID() }
    return optimisticState.dispatch({ ...changed, waitForServerResponse: true } as never)
  }
  const getNames = () => {
    const data = optimisticState.getData()
    const records = data.get(path === '/elements' ? 'LIST_ELEMENTS' : 'LIST_FILTERS', { listId }) ?? {}
    return Object.values(records).map(({ name }) => name)
  }
  await change('First')
  let isFirst = true
  meddleWithAnswers(async (answer, address) => {
    if (!isFirst || !address.endsWith(path)) return answer
    isFirst = false
    await change('Second')
    return answer
  })
  synchronization.triggerListSynchronization({ listId })
  await synchronization.whenIdle()
  expect(isFirst).toBe(false)
  expect(getNames()).toContain('Second')
})

test('a copy that could not be brought up to date says why, by the code of the error', async () => {
  const { listId, store, create, faults } = await openKept()
  const errorCode = () =>
    (store.inMemoryDb.getData().get('LIST_SYNCHRONIZATION', { listId })?.error as ErrorRecord)?.code
  vi.spyOn(console, 'error').mockImplementation(() => {})
  store.SocketService.close()
  await store.synchronization.whenIdle()
  await create('Third')
  faults.refuseNext('POST lists/:listAllId/entries/sync', 'API_LIMIT_EXCEEDED')
  store.synchronization.triggerListSynchronization({ listId })
  await soon(() => expect(errorCode()).toBe(TavrikErrorCodes.API_LIMIT_EXCEEDED.code))
})

test('a list that is asked for while nobody is signed in does not stop those of whoever comes next', async () => {
  const { listId, store, isKept, signInSample } = await openKept()
  await store.command('internalLogout', undefined)
  await store.synchronization.whenIdle()
  store.synchronization.triggerListSynchronization({ listId })
  await store.command('loginViaToken', { token: signInSample() })
  await soon(() => expect(isKept()).toBe(true))
})

type KeptCopy = Awaited<ReturnType<typeof openKept>>
const fresh = createUUID()
const overtaken: Record<string, (kept: KeptCopy) => { change: object; meanwhile(): Promise<unknown> }> = {
  'a new entry that is deleted by then': ({ ask, list, listId }) => ({
    change: { action: 'CREATE_LIST_ENTRY', identifiers: { listId, uuid: fresh }, payload: {} },
    async meanwhile() {
      await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId: fresh })
      await ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', { ...list, entryAllId: fresh })
    },
  }),
  'archiving all, where there is another one by then': ({ listId, create }) => ({
    change: {
      action: 'DEPRECATE_LIST_ENTRIES',
      identifiers: { listId },
      payload: { listEntryUuids: [], shouldDeleteAll: true },
    },
    meanwhile: () => create('Third'),
  }),
}

test.each(Object.entries(overtaken))(
  'after a lost answer the copy gets nothing that the server did not do: %s',
  async (_case, make) => {
    const kept = await openKept()
    const { ask, list, listId, store } = kept
    const { change, meanwhile } = make(kept)
    let isFirst = true
    meddleWithAnswers(async (answer, _, init) => {
      if (!isFirst || !new Headers(init.headers).has(requestHeaders.actionUuid)) return answer
      isFirst = false
      await meanwhile()
      store.synchronization.triggerListSynchronization({ listId })
      await store.synchronization.whenIdle()
      throw new TypeError('Lost')
    })
    await store.optimisticState.dispatch({ ...change, uuid: createUUID(), waitForServerResponse: true } as never)
    const held = [...(store.optimisticState.getData().get('LIST_ENTRIES', { listId })?.values() ?? [])]
    expect(new Set(held)).toEqual(
      new Set(await ask('POST lists/:listAllId/entries/filter', { allowDeprecated: true }, list)),
    )
  },
)

test('what a transaction has made of an entry more than once gives way to what others did before', async () => {
  const { ask, list, listId, uuids, create, store } = await openKept()
  const { synchronization, SocketService, optimisticState } = store
  const last = await create('Last')
  const held = () => [...(optimisticState.getData().get('LIST_ENTRIES', { listId })?.values() ?? [])]
  await store.inMemoryDb.ensureListStateIsLoaded({ listId })
  await soon(() => expect(held()).toHaveLength(3))
  SocketService.close()
  await synchronization.whenIdle()
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId: last })

  // Each of them moves those behind it up in the tree.
  const transaction = optimisticState.beginTransaction()
  for (const uuid of [uuids.open, uuids.done]) {
    const action = { action: 'DEPRECATE_LIST_ENTRY', identifiers: { listId, uuid }, payload: {} } as const
    await optimisticState.dispatch({ ...action, ...transaction, uuid: createUUID() } as never)
  }
  await optimisticState.commitTransaction(transaction)
  await soon(() => expect(optimisticState.isQueueEmpty()).toBe(true))
  synchronization.triggerListSynchronization({ listId })
  await synchronization.whenIdle()
  expect(new Set(held())).toEqual(
    new Set(await ask('POST lists/:listAllId/entries/filter', { allowDeprecated: true }, list)),
  )
})

test.each([
  ['some entries', 0, ['Open']],
  ['none of the entries', 1, []],
])('what a page has read before its reader was left with %s is no part of the copy', async (_, stage, left) => {
  const opened = await openList()
  const { ask, list, listId, field, stages, share, url } = opened
  const jonas = await share('jonas', 'listUser')
  const { fetch } = globalThis
  const { promise: isRestricted, letGo } = makeGate()
  vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
    if (String(asked[0]).endsWith('multiple-lists/updated-at')) await isRestricted
    return fetch(...asked)
  })
  onTestFinished(() => void vi.stubGlobal('fetch', fetch))
  const store = await openStore({ url, token: jonas.token })
  for (const [title, stage] of Object.entries({ Open: stages[0], Done: stages[2] })) {
    const uuid = createUUID()
    const values = {
      ...toValue(`${field('title').uuid}_text`, title),
      ...toValue(`${field('stage').uuid}_categories`, [stage]),
    }
    await ask('POST lists/:listAllId/entries', { uuid, ...values }, list)
    await ask(
      'POST users/me/lists/:listAllId/entries/:entryAllId/activities',
      { uuid: createUUID(), message: title },
      { ...list, entryAllId: uuid },
    )
  }
  const held = () => {
    const data = store.inMemoryDb.getData()
    const comments = Object.values(data.get('ACTIVITIES', { listId }) ?? {}).flatMap(({ message }) => message || [])
    const titles = Array.from(data.get('LIST_ENTRIES', { listId })?.values() ?? [], entry => entry.displayString)
    return { comments: comments.sort(), titles: titles.sort() }
  }
  await store.load('LIST_ENTRIES', 'load', { listId }, {})
  await store.load('LIST', 'loadActivities', { id: listId }, {})
  await soon(() => expect(held()).toEqual({ comments: ['Done', 'Open'], titles: ['Done', 'Open'] }))
  await ask('PUT lists/:listAllId/accesses/:accessAllId', seesStage(opened, stage), {
    ...list,
    accessAllId: jonas.accessUuid,
  })
  letGo()
  await soon(() => expect(store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  await store.synchronization.whenIdle()
  expect(held()).toEqual({ comments: left, titles: left })
})

test('what is answered when its list has left the sight of whoever asked is not kept', async () => {
  const { ask, list, listId, field, share, url } = await openList()
  const values = toValue(`${field('title').uuid}_text`, 'Logo')
  const { uuid } = await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...values }, list)
  const jonas = await share('jonas', 'listUser')
  // It is not copied yet, and pages ask the server.
  const { promise: isLost, letGo } = makeGate()
  const copying = 'multiple-lists/updated-at'
  const questions = ['entries/filter', 'activities?', 'entriesViaUUIDs', 'recently-changed', 'entries/search', uuid]
  const held = new Set<string>()
  meddleWithAnswers(async (answer, address) => {
    const name = [copying, ...questions].find(part => address.includes(part))
    if (!name) return answer
    held.add(name)
    await isLost
    return answer
  })
  const store = await openStore({ url, token: jonas.token })
  const read = () => store.inMemoryDb.getData()
  await soon(() => expect(read().get('LIST_SYNCHRONIZATION', { listId })).toBeDefined())
  const fromDate = new Date(0).toISOString()
  const asked = Promise.all([
    store.load('LIST_ENTRIES', 'load', { listId }, {}),
    store.load('LIST', 'loadActivities', { id: listId }, {}),
    store.load('LIST_ENTRIES', 'loadViaUUID', { listId }, { uuids: [uuid] }),
    store.load('LIST_ENTRY', 'load', { listId, uuid }, {}),
    store.load('GLOBAL_ENTRIES', 'search', {}, { query: 'Logo' }),
    store.command('updateRecentlyChangedResourcesOfList', { listId, fromDate }),
  ])
  await soon(() => expect([...held].sort()).toEqual([copying, ...questions].sort()))
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
  await soon(() => expect(read().get('LIST_SYNCHRONIZATION', { listId })).toBeUndefined())
  letGo()
  const [entries, { activities }] = await asked
  expect([entries.map(entry => entry.uuid), activities.length > 0]).toEqual([[uuid], true])
  await store.synchronization.whenIdle()
  expect([...(read().get('LIST_ENTRIES', { listId })?.values() ?? [])]).toEqual([])
  expect(read().get('ACTIVITIES', { listId }) ?? {}).toEqual({})
})

test('under other restrictions the copy starts over, and unsent changes stay', async () => {
  const { ask, list, listId, uuids, jonas, store, titles, valuesOf, faults } = await openKept('jonas', opened =>
    seesStage(opened, 0),
  )
  expect(await titles()).toEqual(['Open'])

  faults.delay('PUT lists/:listAllId/entries/:entryAllId', 300)
  const renaming = {
    action: 'UPDATE_LIST_ENTRY',
    identifiers: { listId, uuid: uuids.open },
    payload: valuesOf('Renamed'),
    uuid: createUUID(),
  }
  await store.optimisticState.dispatch(renaming as never)
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { entryRestrictions: null },
    { ...list, accessAllId: jonas?.accessUuid as string },
  )
  await soon(async () => expect(await titles()).toEqual(['Done', 'Renamed']))
  await soon(() => expect(store.optimisticState.isQueueEmpty()).toBe(true))

  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas?.accessUuid as string })
  await soon(() => expect(store.inMemoryDb.getData().get('LIST', { id: listId })).toBeUndefined())
  await soon(async () => expect(await titles()).toEqual([]))
})

test('what somebody changes right after they were given a look at everything can be undone', async () => {
  const { ask, list, listId, uuids, jonas, store, titles, valuesOf } = await openKept('jonas', opened =>
    seesStage(opened, 0),
  )
  await titles()
  const { promise: isChanged, letGo } = makeGate()
  meddleWithAnswers(async (answer, address) => {
    if (address.endsWith('entries/sync')) await isChanged
    return answer
  })
  const accessAllId = jonas?.accessUuid as string
  await ask('PUT lists/:listAllId/accesses/:accessAllId', { entryRestrictions: null }, { ...list, accessAllId })
  const getSight = () => store.inMemoryDb.getData().get('LIST_SYNCHRONIZATION', { listId })?.syncId
  await soon(() => expect(getSight()).toBe('all'))

  const identifiers = { listId, uuid: uuids.open }
  const renaming = { action: 'UPDATE_LIST_ENTRY', identifiers, payload: valuesOf('Renamed'), uuid: createUUID() }
  await store.optimisticState.dispatch(renaming as never)
  await soon(() => expect(store.optimisticState.isQueueEmpty()).toBe(true))
  await store.optimisticState.revertAction({ uuid: renaming.uuid })
  letGo()
  await soon(async () => expect(await titles()).toEqual(['Done', 'Open']))
})

test('what was on its way when a copy began anew is not taken for the whole of the new one', async () => {
  const { listId, create, titles, url, signInSample } = await openKept()
  // Servers tell the time in whole seconds: two copies can begin at the same one.
  const second = new Date()
  const tavrikFetch: PartFactories['tavrikFetch'] = parts =>
    Object.assign(makeTavrikFetch(parts), { serverTime: () => second })
  const store = await openStore({ url, token: signInSample(), parts: { tavrikFetch } })
  const { synchronization, inMemoryDb } = store
  await soon(() => expect(inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  expect(await titles(store)).toEqual(['Done', 'Open'])
  await store.command('syncAllUserResources', undefined)
  await synchronization.whenIdle()
  store.SocketService.close()
  await create('Third')
  let isFirst = true
  meddleWithAnswers(async (answer, address) => {
    if (!isFirst || !address.endsWith('entries/sync')) return answer
    isFirst = false
    await synchronization.resyncEntriesOfList({ listId })
    return answer
  })
  synchronization.eventuallySynchronizeListEntries({ listId })
  await soon(() => expect(isFirst).toBe(false))
  await synchronization.whenIdle()
  expect(await titles(store)).toEqual(['Done', 'Open', 'Third'])
})

test('what could not be seen for a moment is asked for again', async () => {
  const opened = await openKept('jonas')
  const { ask, list, uuids, jonas, store, titles, valuesOf } = opened
  await titles()
  await store.command('syncAllUserResources', undefined)
  await store.synchronization.whenIdle()
  const restrict = (restrictions: object) =>
    ask('PUT lists/:listAllId/accesses/:accessAllId', restrictions, {
      ...list,
      accessAllId: jonas?.accessUuid as string,
    })
  const { fetch } = globalThis
  let isOver = false
  let moment: Promise<Response> | undefined
  async function passOutOfSight(...asked: Parameters<typeof fetch>): Promise<Response> {
    await restrict(seesStage(opened, 0))
    const answer = await fetch(...asked)
    await restrict({ entryRestrictions: null })
    isOver = true
    return answer
  }
  vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
    const address = String(asked[0])
    if (/\d\/entries\/sync/.test(address) && !moment) {
      moment = passOutOfSight(...asked)
      return moment
    }
    // Nobody on this device notices.
    if (address.includes('updated-at') && !isOver) await moment
    return fetch(...asked)
  })
  onTestFinished(() => void vi.stubGlobal('fetch', fetch))
  await ask('PUT lists/:listAllId/entries/:entryAllId', valuesOf('Done well', opened.stages[2]), {
    ...list,
    entryAllId: uuids.done,
  })
  await soon(() => expect(isOver).toBe(true))
  await soon(async () => expect(await titles()).toEqual(['Done well', 'Open']))
})

test('whoever sees only some entries is told when a new one of theirs is taken from them, and of nothing else that goes', async () => {
  const opened = await openOrganization()
  const { ask, list, listId, field, stages, jonas, design, organization, url } = opened
  // Two who share an access leave a row each when an entry goes.
  const { id: userId } = await ask('GET auth/currentuser')
  await ask('PUT organizations/:organizationId/groups/:id/users/:userId', { ...organization, id: design.id, userId })
  const access = { uuid: createUUID(), groupUUID: design.uuid, roleId: 'listUser', ...seesStage(opened, 0) }
  await ask('POST lists/:listAllId/accesses', access, list)
  const store = await openStore({ url, token: jonas.token })
  await soon(() => expect(store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  const countHeld = async () => {
    await store.inMemoryDb.ensureListStateIsLoaded({ listId })
    return store.inMemoryDb.getData().get('LIST_ENTRIES', { listId })?.size ?? 0
  }

  const inStage = (at: number) => toValue(`${field('stage').uuid}_categories`, [stages[at] as number])
  type Going = (entry: typeof list & { entryAllId: string }) => Promise<unknown>
  const moveAs =
    (asker: typeof ask): Going =>
    entry =>
      asker('PUT lists/:listAllId/entries/:entryAllId', inStage(2), entry)
  async function deleteForGood(entry: Parameters<Going>[0]): Promise<void> {
    await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, entry)
    await ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', entry)
  }
  const cases: [title: string, author: typeof ask, go: Going][] = [
    ['Handed over', jonas.ask, moveAs(jonas.ask)],
    ['Of somebody else', ask, moveAs(ask)],
    ['Deleted', jonas.ask, deleteForGood],
    ['Taken', jonas.ask, moveAs(ask)],
  ]
  const goings: (() => Promise<unknown>)[] = []
  for (const [title, author, go] of cases) {
    const uuid = createUUID()
    await author(
      'POST lists/:listAllId/entries',
      { uuid, ...toValue(`${field('title').uuid}_text`, title), ...inStage(0) },
      list,
    )
    goings.push(() => go({ ...list, entryAllId: uuid }))
  }
  await soon(async () => expect(await countHeld()).toBe(cases.length))
  for (const go of goings) await go()
  await soon(async () => expect(await countHeld()).toBe(0))
  const told = () =>
    store.events.flatMap(event =>
      event.name === 'legacyEvent' && event.args[0] === 'tavrik-new-entry-taken' ? [event.args[1]] : [],
    )
  await soon(() => expect(told()).toEqual([{ title: 'Taken' }]))
})

test('a long list is kept only for whoever asks for it', async () => {
  const opened = await openKept()
  const { ask, list, listId, store, isKept, titles, runtime, url, signInSample, share } = opened
  const getRecord = () => store.inMemoryDb.getData().get('LIST_SYNCHRONIZATION', { listId })
  await store.synchronization.deleteListSynchronization({ listId })
  await ask(
    'POST lists/:listAllId/entries-bulk',
    Array.from({ length: 9999 }, () => ({ uuid: createUUID() })),
    list,
  )
  await store.synchronization.ensureSynchronizations({ listIds: [listId], workspaceIds: [] })
  await soon(() => expect(getRecord()).toEqual({ listId, deactivated_at: expect.any(String) }))
  await store.synchronization.ensureSynchronizations({ listIds: [listId], workspaceIds: [] })
  expect(getRecord()?.deactivated_at).toBeDefined()

  await store.synchronization.createListSynchronization({ listId })
  await soon(() => expect(isKept()).toBe(true))
  expect(await titles()).toHaveLength(10_001)

  const { token } = await share('jonas', 'listUser', seesStage(opened, 2))
  const restricted = await openStore({ url, token })
  await soon(() => expect(restricted.inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  expect(await titles(restricted)).toEqual(['Done'])

  // What was archived before a copy begins is not in it.
  runtime.database.exec("UPDATE entries SET deprecated_at = '2020-01-01T00:00:00.000Z' WHERE id % 2")
  const another = await openStore({ url, token: signInSample() })
  await soon(() => expect(another.inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
})

test('what was on its way for one person reaches nobody who signs in after him', async () => {
  const { listId, store, faults, share } = await openKept()
  const jonas = await share('jonas')
  faults.delay('POST lists/:listAllId/entries/sync', 200)
  faults.delay('GET users/me/workspacesWithLists', 200)
  await store.synchronization.resyncEntriesOfList({ listId })
  const loading = store.command('syncAllUserResources', undefined)
  await store.command('loginViaToken', { token: jonas.token })
  await loading
  await store.synchronization.whenIdle()
  const data = store.inMemoryDb.getData()
  expect(data.get('LIST', { id: listId })).toBeUndefined()
  expect(data.get('LIST_ENTRIES', { listId })).toBeUndefined()
  expect(await store.disk.open().getAll('listEntries')).toEqual([])
})

test.each(['kept', 'kept on request', 'no longer wanted here'])(
  'a list that was %s leaves nothing on the device when nobody may read it there any more',
  async state => {
    const { ask, list, listId, uuids, jonas, store, runtime } = await openKept('jonas')
    const act = runtime.actAs({ user: store.inMemoryDb.getData().get('CURRENT_USER', {}) })
    await act('CREATE_LIST_FILTER', { listId, uuid: createUUID() }, { name: 'Mine' })
    await act(
      'CREATE_LIST_ENTRY_COMMENT',
      { listId, listEntryUuid: uuids.open, uuid: createUUID() },
      { message: 'Hello' },
    )
    const disk = store.disk.open()
    const findLeft = async () => {
      const stores = ['listEntries', 'listElements', 'listViews', 'listFilters', 'listActivities']
      const held = await Promise.all([
        ...stores.map(name => disk.getAll(name, listId)),
        disk.getValue(`list:${listId}:accesses`),
      ])
      return [...stores, 'accesses'].filter((_, index) => (held[index] as unknown[] | undefined)?.length)
    }
    if (state === 'kept on request') await store.synchronization.createListSynchronization({ listId })
    else store.synchronization.triggerListSynchronization({ listId })
    await soon(async () => expect(await findLeft()).toHaveLength(6))
    if (state === 'no longer wanted here') await store.synchronization.deactivateListSynchronization({ listId })

    // Of the one nobody is told that an access has ended.
    if (state === 'kept on request') await ask('DELETE lists/:listAllId', list)
    else
      await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas?.accessUuid as string })
    await soon(async () => expect(await findLeft()).toEqual([]))
  },
)

test('what a load brings for somebody who has gone meanwhile is not kept', async () => {
  const { list, store, share } = await openKept()
  const jonas = await share('jonas')
  let go = () => {}
  const hasGone = new Promise<void>(resolve => {
    go = resolve
  })
  meddleWithAnswers((answer, address) => (address.endsWith('/elements') ? hasGone.then(() => answer) : answer))
  const loading = store.tavrikFetch('GET lists/:listAllId/elements', list)
  await store.command('loginViaToken', { token: jonas.token })
  go()
  await expect(loading).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
})

test('what the server made of a change that is dropped unanswered is fetched, also where no socket tells of it', async () => {
  const { listId, store, field } = await openKept()
  const { optimisticState, SocketService, synchronization } = store
  await synchronization.whenIdle()
  SocketService.close()
  meddleWithAnswers((answer, _, init) => (init.method === 'PUT' ? Promise.reject(new TypeError('Lost')) : answer))
  const changes = [
    ['UPDATE_LIST_ELEMENT', 'LIST_ELEMENT', { listId, uuid: field('stage').uuid }, { name: 'Step' }],
    ['UPDATE_LIST', 'LIST', { id: listId }, { name: 'Chores' }],
    ['UPDATE_CURRENT_USER', 'CURRENT_USER', {}, { fullname: 'Mara Holm' }],
  ] as const
  for (const [action, resource, identifiers, payload] of changes) {
    const options = { uuid: createUUID(), waitForServerResponse: true, manualErrorHandling: true }
    await expect(optimisticState.dispatch({ action, identifiers, payload, ...options } as never)).rejects.toMatchObject(
      { key: 'NOT_AVAILABLE_OFFLINE' },
    )
    await soon(() => expect(optimisticState.getData().get(resource, identifiers as never)).toMatchObject(payload))
  }
})

test('what was said in a workspace is kept for members of the one around it, unless it is closed to them', async () => {
  const { ask, workspaceId, share, url } = await openList()
  const make = async (name: string, visibility: 0 | 1) =>
    (await ask('POST workspaces', { name, parentWorkspaceId: workspaceId, visibility })).id
  const open = await make('Open', 1)
  const closed = await make('Closed', 0)
  const jonas = await share('jonas')
  const member = { userUUID: jonas.uuid, roleId: 'workspaceUser' }
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), ...member },
    { workspaceAllId: workspaceId },
  )
  const listInClosed = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Notes' }, { workspaceAllId: closed })
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser' },
    { listAllId: listInClosed.id },
  )
  const { inMemoryDb, synchronization } = await openStore({ url, token: jonas.token, disk: openDisk() })
  const isKept = (id: number) => inMemoryDb.isWorkspaceAvailableOffline({ workspaceId: id })
  await soon(() => expect([workspaceId, open].map(isKept)).toEqual([true, true]))
  await synchronization.whenIdle()
  expect(isKept(closed)).toBe(false)
})
