import { expect, onTestFinished, test, vi } from 'vitest'
import { connect } from './connect'
import { type Call, lineName, pageLock, storeName, type ToThread } from './host/lines'

/**
 * A page whose own thread waits, while the store of another tab serves it. Messages arrive at once, or never where
 * nobody listens. With `others`, the locks of all others, that store says nothing.
 */
async function open(others?: LockInfo[]) {
  const channels = new Set<Channel>()
  class Channel extends EventTarget {
    readonly name: string
    constructor(name: string) {
      super()
      this.name = name
      channels.add(this)
    }
    postMessage(data: unknown) {
      for (const other of [...channels])
        if (other !== this && other.name === this.name) other.dispatchEvent(new MessageEvent('message', { data }))
    }
    close = () => channels.delete(this)
  }
  const takeOvers: number[] = []
  class WaitingThread extends EventTarget {
    postMessage({ type }: ToThread) {
      if (type === 'takeOver') takeOvers.push(Date.now())
      this.dispatchEvent(new MessageEvent('message', { data: { type: 'waiting' } }))
    }
  }
  const locks = {
    request: (_name: string, hold: () => Promise<unknown>) => hold(),
    query: async () => ({ held: [{ name: pageLock(page), clientId: 'this page' }, ...(others ?? [])] }),
  }
  vi.useFakeTimers()
  for (const [name, value] of Object.entries({
    BroadcastChannel: Channel,
    Worker: WaitingThread,
    navigator: others ? { locks } : {},
    window: new EventTarget(),
  }))
    vi.stubGlobal(name, value)
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  const everybody = new Channel(storeName)
  const call = (message: Call) => everybody.postMessage(message)
  let page = ''
  everybody.addEventListener('message', event => {
    page = (event as MessageEvent).data.page
  })
  const [onMessage, onStore] = [vi.fn(), vi.fn()]
  connect({ place: 'dedicated', settings: {} as never, onMessage, onStore, isWaiting: () => true })
  await vi.advanceTimersByTimeAsync(0)
  const giveLine = () =>
    call({ type: 'line', page, store: 'one', build: JSON.stringify([new URL('./connect.ts', import.meta.url), {}]) })
  if (!others) {
    giveLine()
    expect(onStore).toHaveBeenCalledOnce()
  }
  return { onMessage, onStore, takeOvers, call, giveLine, line: new Channel(lineName('one', page)) }
}

test('the answers of a store that was only busy arrive, and nothing is asked twice', async () => {
  const { onMessage, onStore, giveLine, line } = await open()
  await vi.advanceTimersByTimeAsync(4500)
  line.postMessage('answer')
  giveLine()
  expect(onMessage.mock.calls).toEqual([['answer']])
  expect(onStore).toHaveBeenCalledOnce()
})

test('each store that does not answer has more time than the one before: on a busy machine none would ever begin', async () => {
  const { takeOvers } = await open()
  const start = Date.now()
  await vi.advanceTimersByTimeAsync(60_000)
  const pauses = takeOvers.map((time, index) => time - (takeOvers[index - 1] ?? start))
  expect(pauses.length).toBeGreaterThan(2)
  expect(pauses).toEqual(pauses.toSorted((one, other) => one - other))
  expect(pauses[2]).toBeGreaterThan(10_000)
})

test('what went past a page without a line is asked again, also of the same store', async () => {
  const { onStore, call, giveLine } = await open()
  call({ type: 'started' })
  giveLine()
  expect(onStore).toHaveBeenCalledTimes(2)
})

const stopped = [storeName, pageLock('closed')].map(name => ({ name, clientId: 'stopped worker' }))
test.each([
  ['is replaced at once where it has lost its last page', stopped, true],
  ['has its time while another page is open', [...stopped, { name: pageLock('open'), clientId: 'other page' }], false],
])('a store of the last build that says nothing %s', async (_case, others, isReplaced) => {
  const { takeOvers } = await open(others)
  await vi.advanceTimersByTimeAsync(1000)
  expect(takeOvers.length > 0).toBe(isReplaced)
})
