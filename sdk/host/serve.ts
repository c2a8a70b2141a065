/**
 * A thread that pages start for the store. It keeps the store while it holds the lock of this origin; until then its
 * pages speak to the thread that does.
 */
import { createUUID } from '#shared/utils/random'
import type { Stop, StoreSettings } from '../interfaces'
import { type Endpoint, makeEndpoint } from './endpoint'
import { type Candidate, holdStore } from './holder'
import {
  type FromLine,
  lineName,
  type MessageLine,
  type StoreCall,
  type StoreIdentity,
  type StoreThreadMessage,
  storeName,
  type ToLine,
  type ToThread,
} from './lines'
import { makeStore } from './store'

/** In milliseconds: by then a thread knows that another one holds the lock. */
const maxHandoverMs = 2000

/** The ports of the pages that started this thread. */
const ports = new Map<string, MessageLine>()
let candidate: Candidate | undefined
let kept: { endpoint: Endpoint; identity: StoreIdentity } | undefined

// What a store still wanted to write when another one had taken its place is lost to nobody: the pages ask that one.
addEventListener('unhandledrejection', event => {
  if ((event as PromiseRejectionEvent).reason?.name === 'ReplacedStoreError') event.preventDefault()
})

export function serve(port: MessageLine): void {
  port.addEventListener('message', ({ data }: MessageEvent<ToThread | ToLine>) => {
    if (data?.type === 'open') open(port, data)
    else if (data?.type === 'takeOver') candidate?.takeOver()
    else if (data?.type === 'leave') leave(port, data.page)
    else if (kept) kept.endpoint.hear(port, data)
    // A store that was replaced as soon as it had begun did not know this page yet, and could not tell it.
    else if (data?.type !== 'disconnect') port.postMessage({ type: 'gone' } satisfies FromLine)
  })
  port.start?.()
}

function open(port: MessageLine, { page, build, settings }: ToThread & { type: 'open' }): void {
  ports.set(page, port)
  candidate ??= holdStore(() => keep(build, settings))
  introduce(port)
}

function leave(port: MessageLine, page: string): void {
  kept?.endpoint.hear(port, { type: 'disconnect' })
  if (ports.get(page) === port) ports.delete(page)
  // Given up before it was there: it would only keep the store, and the processor, from the thread that is used.
  if (ports.size === 0 && !kept && !('document' in globalThis)) close()
}

const introduce = (port: MessageLine) =>
  port.postMessage((kept ? { type: 'here', ...kept.identity } : { type: 'waiting' }) satisfies StoreThreadMessage)

/**
 * The lock goes with the thread. A store inside its page has to wait until that is loaded anew, since its files would not
 * be asked for again.
 */
function retire(): void {
  if ('document' in globalThis) return
  for (const port of ports.values()) port.postMessage({ type: 'spent' } satisfies StoreThreadMessage)
  close()
}

/** Begins the store, and returns how to end it. */
function keep(build: string, settings: StoreSettings): Stop {
  const identity: StoreIdentity = { store: createUUID(), build }
  const everybody = new BroadcastChannel(storeName)
  const call = (message: StoreCall) => everybody.postMessage(message)
  const lines = new Map<string, BroadcastChannel>()
  const store = makeStore(settings, event => endpoint.emitEvent(event), retire)
  const onLeave = (page: string) => {
    ports.delete(page)
    lines.get(page)?.close()
    lines.delete(page)
    if (ports.size === 0) candidate?.leave()
  }
  // One that hung while it started can claim the device after this one has. Then no other store comes, and none could
  // write.
  const onReplaced = () =>
    void setTimeout(() => {
      if (kept?.identity !== identity) return
      if ('document' in globalThis) candidate?.beginAnew()
      else retire()
    }, maxHandoverMs)
  const endpoint = makeEndpoint(store, onLeave, onReplaced)

  function openLine(page: string): void {
    const line = new BroadcastChannel(lineName(identity.store, page))
    line.addEventListener('message', ({ data }) => endpoint.hear(line, data))
    lines.set(page, line)
  }
  everybody.addEventListener('message', ({ data }: MessageEvent<StoreCall>) => {
    if (data.type !== 'page' || ports.has(data.page)) return
    if (!lines.has(data.page)) openLine(data.page)
    call({ type: 'line', page: data.page, ...identity })
  })

  kept = { endpoint, identity }
  for (const port of ports.values()) introduce(port)
  call({ type: 'started', store: identity.store })
  return () => {
    kept = undefined
    endpoint.end()
    store.end()
    for (const channel of [everybody, ...lines.values()]) channel.close()
  }
}
