import { range } from 'es-toolkit'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { StoreEvent, ToStore } from '#contract/store'
import { connect } from '#sdk/connect'
import { anEntry } from '#shared/entries/testing'
import { makeEndpoint } from '../../sdk/host/endpoint'
import type { MessageLine } from '../../sdk/host/lines'
import { openStore } from '.'
import { openChannel } from './channel'
import makeListAccessors from './lists.accessors'

vi.mock('#sdk/connect')

const settled = () => new Promise(resolve => setTimeout(resolve))

/**
 * A page with stores that follow each other. Each notes what it is asked, and answers all but what is `held` or
 * `refused`.
 */
async function open() {
  const stores = {
    number: 0,
    heard: [] as string[],
    uuids: [] as unknown[],
    held: [] as string[],
    refused: [] as string[],
  }
  let page: Parameters<typeof connect>[0]
  const closed = new Set<string>()
  /** Which store has begun each transaction. */
  const begun = new Map<string, string>()

  function hear(message: ToStore): void {
    const {
      params = {},
      function: name,
      messageId,
    } = structuredClone(message) as { params?: Record<string, never>; function?: string; messageId: number }
    const asked = name ?? (params.payload as unknown as { name: string }).name
    const isBegun = asked === 'beginTransaction'
    if (isBegun) begun.set(params.transactionId ?? '', `in ${stores.number}`)
    const transaction = (!isBegun && begun.get(params.transactionId ?? params.dependentOnTransactionId ?? '')) || ''
    stores.heard.push([asked, transaction, params.language].filter(Boolean).join(' '))
    stores.uuids.push((message as { uuid?: string }).uuid)
    if (stores.held.includes(asked)) return
    const isRefused = stores.refused.includes(asked) || closed.has(transaction)
    if (asked === 'rollbackTransaction') closed.add(transaction)
    const answer = isRefused ? { error: { message: `${asked} is refused` } } : { result: {} }
    queueMicrotask(() => page.onMessage({ sentByTavrikSDK: true, type: 'commandResponse', messageId, ...answer }))
  }
  vi.mocked(connect).mockImplementation(options => {
    page = options
    void options.onStore()
    return { post: message => hear(message as ToStore) }
  })
  const { store, addAccessors } = await openStore(undefined, { isInLegacyBrowser: true })
  addAccessors([makeListAccessors])
  stores.heard = []

  return {
    store,
    stores,
    rename: (name: string, options?: Parameters<typeof store.dispatch>[1], more: object = {}) =>
      store.dispatch(store.list({ id: 1 }).update({ name, ...more }), options),
    tell: (event: StoreEvent) => page.onMessage({ sentByTavrikSDK: true, type: 'event', event }),
    async takeOver(given: Partial<typeof stores> = {}) {
      await settled()
      Object.assign(stores, { number: stores.number + 1, heard: [], held: [], ...given })
      page.onStore()
      await settled()
    },
  }
}

test('changes leave in their order, and before their commit, however long their files take', async () => {
  const { store, stores, rename } = await open()
  await store.runInTransaction(({ transactionId }) => {
    void rename('with a file', { dependentOnTransactionId: transactionId }, { file: new File(['text'], 'note.txt') })
    void rename('without', { transactionId })
  })
  expect(stores.heard).toEqual(['beginTransaction', 'with a file in 0', 'without in 0', 'commitTransaction in 0'])

  const failing = store.runInTransaction(() => {
    throw new Error('half way')
  })
  await expect(failing).rejects.toThrow('half way')
  expect(stores.heard.at(-1)).toBe('rollbackTransaction in 0')
})

test('a file that is long in coming holds back no other change, and no other file overtakes it', async () => {
  const { stores, rename } = await open()
  const file = new File([], 'in-a-cloud.pdf')
  let come = (_: ArrayBuffer) => {}
  file.arrayBuffer = () => new Promise(resolve => (come = resolve))
  const uploads = [rename('slow', {}, { file }), rename('next', {}, { file: new File([], 'here.pdf') })]
  await rename('typed')
  expect(stores.heard).toEqual(['typed'])
  come(new ArrayBuffer())
  await Promise.all(uploads)
  expect(stores.heard).toEqual(['typed', 'slow', 'next'])
})

test('a command is known again by the server when the next store is asked for it', async () => {
  const { store, stores, takeOver } = await open()
  Object.assign(stores, { held: ['checkConnection'], uuids: [] })
  const answer = store.checkConnection()
  await takeOver()
  await answer
  await store.checkConnection()
  const [first, repeated, next] = stores.uuids
  expect([first, repeated === first, next === first]).toEqual([expect.any(String), true, false])
})

test('a transaction goes on in the store that takes over, with all that was done in it or waits for it', async () => {
  const { store, stores, rename, takeOver } = await open()
  stores.held = ['unanswered']
  let goOn = () => {}
  const done = store.runInTransaction(async ({ transactionId }) => {
    await rename('own', { transactionId })
    await rename('waiting for it', { dependentOnTransactionId: transactionId })
    void rename('unanswered', { dependentOnTransactionId: transactionId })
    await new Promise<void>(resolve => {
      goOn = resolve
    })
  })
  // This one does not last either.
  await takeOver({ held: ['own'] })
  goOn()
  await takeOver()
  await done
  expect(stores.heard).toEqual([
    'beginTransaction',
    'own in 2',
    'waiting for it in 2',
    'unanswered in 2',
    'commitTransaction in 2',
  ])
})

test('a transaction that the next store does not take fails as a whole, and nothing else with it', async () => {
  const { store, stores, rename, takeOver } = await open()
  stores.held = ['before']
  const before = rename('before')
  const failing = store.runInTransaction(async ({ transactionId }) => {
    await rename('first', { transactionId })
    await rename('second', { transactionId })
    await takeOver({ refused: ['second'] })
  })
  await expect(failing).rejects.toThrow('is refused')
  await Promise.all([before, rename('later')])
  expect(stores.heard.indexOf('rollbackTransaction in 1')).toBeLessThan(stores.heard.indexOf('commitTransaction in 1'))
})

test('a request that can not leave the page keeps no other from the next store', async () => {
  const { stores, rename, takeOver } = await open()
  await expect(rename('broken', {}, { run: () => {} })).rejects.toThrow('could not be cloned')
  stores.held = ['sound']
  const sound = rename('sound')
  await takeOver()
  expect(stores.heard).toEqual(['sound'])
  await sound
})

test('the next store is told the language and asked anew, and the token stays meanwhile', async () => {
  const { store, stores, tell, takeOver } = await open()
  const told: string[] = []
  store.onApplicationEvent(([name]) => told.push(name))
  store.accessToken().subscribe(() => {})
  tell({ name: 'resourceChanged', resource: 'ACCESS_TOKEN', identifiers: {}, changes: { changed: 'token' } })
  await Promise.all([store.setLanguage('de'), store.list({ id: 1 }).load()])
  await takeOver()
  await store.list({ id: 1 }).load()
  expect([stores.heard, store.accessToken().get(), told]).toEqual([
    ['setLanguage de', 'load'],
    'token',
    ['tavrik-workspaces-with-lists-changed'],
  ])
})

test('a queue that is put in place again keeps its actions', async () => {
  const { store, tell } = await open()
  const [one, other] = [{ uuid: 'one' }, { uuid: 'other' }] as never[]
  tell({ name: 'queueChanged', queue: [one, other] as never })
  tell({ name: 'queueChanged', removed: ['one', 'other'], set: [one] as never })
  expect(store.getQueue()).toEqual([one])
})

const alike = range(20).map(number =>
  anEntry(`e${number}`, { title_text: `Task ${number}`, state_categories: [], deprecated_at: null }),
)
test.each<[string, ListEntry[], string]>([
  ['alike', alike, 'rows'],
  ['of which each has other fields', alike.map((entry, number) => ({ ...entry, [`f${number}`]: [number] })), 'result'],
  ['that are few', alike.slice(0, 1), 'result'],
  ['that are none', [], 'rows'],
])('entries %s reach the page as the store has them', async (_case, entries, way) => {
  vi.stubGlobal('navigator', {})
  onTestFinished(() => void vi.unstubAllGlobals())
  const endpoint = makeEndpoint({ answer: async () => entries, getState: async () => [] }, () => {})
  const ways: string[] = []
  const lineTo = (hear: (message: unknown) => void): MessageLine => ({
    addEventListener: () => {},
    postMessage(message) {
      ways.push(...['rows', 'result'].filter(name => Object.hasOwn(message as object, name)))
      hear(structuredClone(message))
    },
  })
  vi.mocked(connect).mockImplementation(({ onMessage }) => {
    const line = lineTo(onMessage)
    return { post: message => endpoint.hear(line, message) }
  })
  const { ask } = openChannel({
    place: 'page',
    settings: {} as never,
    onEvent: () => {},
    onNewStore: async () => {},
    complete: request => request,
  })
  const request = {
    type: 'loadRequest',
    resource: 'LIST_ENTRIES',
    function: 'load',
    identifiers: { listId: 1 },
  } as const
  expect(await ask(request)).toEqual(entries)

  const ofOlderBuild = vi.fn()
  endpoint.hear(lineTo(ofOlderBuild), { ...request, sentByTavrikSDK: true, messageId: 1 })
  await settled()
  expect(ofOlderBuild.mock.lastCall).toMatchObject([{ result: entries }])
  expect(ways).toEqual([way, 'result'])
})
