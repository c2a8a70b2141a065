import { expect, onTestFinished, test, vi } from 'vitest'
import { connect } from './connect'
import { lineName, pageLock, type StoreCall, type StoreThreadMessage, storeName, type ToThread } from './host/lines'

/**
 * A page whose own thread waits, while the store of another tab serves it. Messages arrive at once, or never where
 * nobody listens. With `others`, the locks of all others, that store says nothing. With `isKeeper` the page's own thread
 * keeps the store, and says nothing either.
 */
async function open(others?: LockInfo[], isKeeper = false) {
  const channels = new Set<Channel>()
  class Channel extends EventTarget {
    readonly name: string
    constructor(name: string) {
      super()
      this.name = name
      channels.add(this)
    }
    /**
     * As in a browser, the sender doesn't hear itself. The loop runs over a copy, because a
     * listener may open or close channels while the message is handed out.
     */
    postMessage(data: unknown) {
      for (const other of [...channels])
        if (other !== this && other.name === this.name) other.dispatchEvent(new MessageEvent('message', { data }))
    }
    close = () => channels.delete(this)
  }
  const takeOvers: number[] = []
  // Made of the address of the module and the same empty settings that `connect` gets below, so
  // that the store counts as one of the page's own build.
  const build = JSON.stringify([new URL('./connect.ts', import.meta.url), {}])
  const hello: StoreThreadMessage = isKeeper ? { type: 'here', store: 'own', build } : { type: 'waiting' }
  let threads = 0
  class SilentThread extends EventTarget {
    terminate = () => {}
    constructor() {
      super()
      threads++
    }
    postMessage({ type }: ToThread) {
      if (type === 'takeOver') takeOvers.push(Date.now())
      if (type === 'open') this.dispatchEvent(new MessageEvent('message', { data: hello }))
    }
  }
  const locks = {
    request: (_name: string, hold: () => Promise<unknown>) => hold(),
    // The lock of the page itself is always among those held. `page` is read only when the query
    // runs, since its name is not known before `connect` has spoken.
    query: async () => ({ held: [{ name: pageLock(page), clientId: 'this page' }, ...(others ?? [])] }),
  }
  // Has to come before `connect`, so that its timers and the times noted in `takeOvers` follow the
  // fake clock.
  vi.useFakeTimers()
  for (const [name, value] of Object.entries({
    BroadcastChannel: Channel,
    Worker: SilentThread,
    navigator: others ? { locks } : {},
    window: new EventTarget(),
  }))
    vi.stubGlobal(name, value)
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  const everybody = new Channel(storeName)
  const call = (message: StoreCall) => everybody.postMessage(message)
  let page = ''
  // Listens before `connect` is called, because the page's name is learned from what it sends on
  // this channel. Without it `giveLine` would address nobody.
  everybody.addEventListener('message', event => {
    page = (event as MessageEvent).data.page
  })
  const onMessage = vi.fn()
  const onStore = vi.fn()
  connect({ place: 'dedicated', settings: {} as never, onMessage, onStore, isWaiting: () => true })
  await vi.advanceTimersByTimeAsync(0)
  const giveLine = () => call({ type: 'line', page, store: 'one', build })
  if (!others && !isKeeper) {
    giveLine()
    expect(onStore).toHaveBeenCalledOnce()
  }
  const countThreads = () => threads
  return { onMessage, onStore, takeOvers, countThreads, call, giveLine, line: new Channel(lineName('one', page)) }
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
  // The first pause counts from the start, each later one from the take-over before it: take-overs
  // after 5, 15 and 35 seconds would give 5, 10 and 20.
  const pauses = takeOvers.map((time, index) => time - (takeOvers[index - 1] ?? start))
  expect(pauses.length).toBeGreaterThan(2)
  expect(pauses).toEqual(pauses.toSorted((one, other) => one - other))
  expect(pauses[2]).toBeGreaterThan(10_000)
})

test.each([
  ['has time for its work', false, 1],
  ['is given up soon when another one has begun meanwhile', true, 2],
])("the store of a page's own thread %s", async (_case, hasRival, threads) => {
  const { call, countThreads } = await open(undefined, true)
  // Either the page's own store reports its start, or a rival does. Only the rival shortens the
  // wait: a second thread is there after 8 seconds instead of by 16.
  call({ type: 'started', store: hasRival ? 'other' : 'own' })
  await vi.advanceTimersByTimeAsync(8000)
  expect(countThreads()).toBe(threads)
  await vi.advanceTimersByTimeAsync(8000)
  expect(countThreads()).toBeGreaterThan(1)
})

test('what went past a page without a line is asked again, also of the same store', async () => {
  const { onStore, call, giveLine } = await open()
  // The same store announces a start while the page has its line. The next line then counts as
  // new, although the store's name hasn't changed.
  call({ type: 'started', store: 'one' })
  giveLine()
  expect(onStore).toHaveBeenCalledTimes(2)
})

test("a page stays with its own thread's store when one that was replaced still answers", async () => {
  const { onStore, giveLine } = await open(undefined, true)
  giveLine()
  expect(onStore).toHaveBeenCalledOnce()
})

/**
 * One client holds both the store's lock and that of a closed page, so this page lock doesn't
 * stand for an open page. The second case adds a page lock of another client, and that one buys
 * the store time.
 */
const stopped = [storeName, pageLock('closed')].map(name => ({ name, clientId: 'stopped worker' }))
test.each([
  ['is replaced at once where it has lost its last page', stopped, true],
  ['has its time while another page is open', [...stopped, { name: pageLock('open'), clientId: 'other page' }], false],
])('a store of the last build that says nothing %s', async (_case, others, isReplaced) => {
  const { takeOvers } = await open(others)
  // One second is far below the usual patience, so a take-over by then can only come from what the
  // locks tell.
  await vi.advanceTimersByTimeAsync(1000)
  expect(takeOvers.length > 0).toBe(isReplaced)
})
