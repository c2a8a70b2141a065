import { expect, onTestFinished, test, vi } from 'vitest'
import type { StoreRequest } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { openDisk } from '../actions/testing'
import type { Collaborators, PartFactories } from '../interfaces'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { ReplacedStoreError } from '../storage/offline-database'
import { makeEndpoint } from './endpoint'
import type { MessageLine } from './lines'
import firstParts from './parts'
import { makeStore } from './store'

function makeLine() {
  const heard: object[] = []
  const line: MessageLine = {
    postMessage: message => void heard.push(structuredClone(message) as object),
    addEventListener: () => {},
  }
  return { line, heard }
}
const settled = () => new Promise(resolve => setTimeout(resolve))

/** An endpoint over a store that answers as told, by what the request names. */
function open(answers: Record<string, () => unknown>) {
  vi.stubGlobal('navigator', {})
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => void vi.unstubAllGlobals())
  const answer = async (request: StoreRequest) => answers[(request as { function: string }).function]?.()
  const onLeave = vi.fn()
  const endpoint = makeEndpoint({ answer, getState: async () => [{ name: 'reconnectSucceeded' }] }, onLeave)
  const ask = (line: MessageLine, name: string, more: object = {}) =>
    endpoint.hear(line, {
      sentByTavrikSDK: true,
      type: 'commandRequest',
      function: name,
      params: { password: 'secret' },
      messageId: 0,
      ...more,
    })
  return { endpoint, ask, onLeave, log }
}

test('each answer goes to the page that asked, as soon as it is there; what is no request has none', async () => {
  let finish = (_: string) => {}
  const slow = new Promise<string>(resolve => {
    finish = resolve
  })
  const { ask } = open({ slow: () => slow, quick: () => 'quick' })
  const one = makeLine()
  const other = makeLine()
  ask(one.line, 'slow', { messageId: 1 })
  ask(one.line, 'quick', { messageId: 2 })
  ask(other.line, 'quick')
  for (const wrong of [{ sentByTavrikSDK: 'true' }, { messageId: null }, { type: 'constructor' }])
    ask(one.line, 'quick', wrong)
  await settled()
  finish('slow')
  await settled()
  expect(one.heard).toMatchObject([
    { messageId: 2, result: 'quick' },
    { messageId: 1, result: 'slow' },
  ])
  expect(other.heard).toEqual([{ sentByTavrikSDK: true, type: 'commandResponse', messageId: 0, result: 'quick' }])
})

test.each([
  ['refused', new TavrikError('API_LIMIT_EXCEEDED'), { code: 'D2' }],
  [
    'broken',
    new DOMException('The database connection is closing.', 'InvalidStateError'),
    { code: 'S1', name: 'InvalidStateError' },
  ],
])('a %s request is answered with its error, and logged without what it held', async (_case, error, record) => {
  const { ask, log } = open({ fail: () => Promise.reject(error), uncloneable: () => () => {} })
  const { line, heard } = makeLine()
  ask(line, 'fail')
  await settled()
  ask(line, 'uncloneable')
  await settled()
  expect(heard).toMatchObject([{ error: record }, { error: { name: 'DataCloneError' } }])
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret')
})

test('pages hear events from when they come until they go, and ask the next store for what this one could not finish', async () => {
  const { endpoint, ask, onLeave } = open({ replaced: () => Promise.reject(new ReplacedStoreError()) })
  const one = makeLine()
  const other = makeLine()
  endpoint.hear(one.line, { type: 'hello', page: 'one' })
  endpoint.hear(other.line, { type: 'hello', page: 'other' })
  await settled()
  endpoint.hear(other.line, { type: 'disconnect' })
  expect(onLeave.mock.calls).toEqual([['other']])
  endpoint.emitEvent({ name: 'reconnectFailed' })
  ask(one.line, 'replaced')
  await settled()
  endpoint.end()
  const events = (heard: object[]) =>
    heard.map(message => ('event' in message ? (message.event as { name: string }).name : message))
  expect(events(one.heard)).toEqual(['reconnectSucceeded', 'reconnectFailed', { type: 'gone' }])
  expect(events(other.heard)).toEqual(['reconnectSucceeded'])
})

test.each(['constructor', '__proto__', 'toString'])('a store offers what is described, and not %s', async name => {
  vi.stubGlobal('navigator', { onLine: false })
  vi.stubGlobal('WebSocket', class {})
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const store = makeStore(
    { serverUrl: 'http://127.0.0.1:1', appType: 'base', clientVersion: '1', pretendToBeOffline: true },
    () => {},
  )
  onTestFinished(() => {
    store.end()
    vi.unstubAllGlobals()
  })
  const message = `This function does not exist: ${name}`
  await expect(store.answer({ type: 'commandRequest', function: name })).rejects.toThrow(message)
  await expect(
    store.answer({ type: 'loadRequest', resource: 'LIST', function: name, identifiers: { id: 1 } }),
  ).rejects.toThrow(message)
  await expect(
    store.answer({ type: 'loadRequest', resource: name, function: 'load', identifiers: {} }),
  ).rejects.toThrow('does not exist')
})

test('a page that goes takes all its lines along: on a closed one the end of the store got stuck', async () => {
  const { endpoint, onLeave } = open({})
  const [channel, port, other] = [makeLine(), makeLine(), makeLine()]
  for (const { line } of [channel, port]) endpoint.hear(line, { type: 'hello', page: 'one' })
  endpoint.hear(other.line, { type: 'hello', page: 'other' })
  await settled()
  onLeave.mockImplementation(() => {
    channel.line.postMessage = () => {
      throw new DOMException('Channel is closed', 'InvalidStateError')
    }
  })
  endpoint.hear(port.line, { type: 'disconnect' })
  endpoint.emitEvent({ name: 'reconnectFailed' })
  endpoint.end()
  expect(onLeave).toHaveBeenCalledOnce()
  expect(other.heard.slice(-2)).toMatchObject([{ event: { name: 'reconnectFailed' } }, { type: 'gone' }])
})

test('what happened to a change while no page was open is told to the next one, once', async () => {
  vi.stubGlobal('navigator', { onLine: false })
  vi.stubGlobal('WebSocket', class {})
  const disk = openDisk()
  async function open(hasPage: boolean) {
    let emit: Collaborators['emitEvent'] = () => {}
    const parts: PartFactories = {
      ...firstParts,
      inMemoryDb(collaborators) {
        emit = collaborators.emitEvent
        return makeInMemoryDb(collaborators, disk.data.open())
      },
      queueStorage: () => disk.open(),
    }
    const settings = { serverUrl: 'http://127.0.0.1:1', appType: 'base', clientVersion: '1', pretendToBeOffline: true }
    const store = makeStore(
      settings,
      () => hasPage,
      () => {},
      parts,
    )
    onTestFinished(() => {
      store.end()
      vi.unstubAllGlobals()
    })
    const told = (await store.getState()).flatMap(event => (event.name === 'workerError' ? event.data : []))
    return { told, tell: (data: string) => emit({ name: 'workerError', workerErrorType: 'ENTRY_ARCHIVED', data }) }
  }
  const alone = await open(false)
  alone.tell('Logo')
  alone.tell('Poster')
  await settled()
  const next = await open(true)
  next.tell('heard at once')
  await settled()
  expect([alone.told, next.told, (await open(true)).told]).toEqual([[], ['Logo', 'Poster'], []])
})
