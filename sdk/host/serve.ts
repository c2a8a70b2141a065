/**
 * A thread that pages start for the store. It keeps the store while it holds the lock of this origin; until then its pages
 * speak to the thread that does.
 */
import { createUUID } from '#shared/random'
import type { Settings, Stop } from '../interfaces'
import { type Endpoint, makeEndpoint } from './endpoint'
import { type Candidate, holdStore } from './holder'
import { type Call, type FromThread, type Line, storeName, type ToThread } from './lines'
import { makeStore } from './store'

/** The ports of the pages that started this thread. */
const ports = new Map<string, Line>()
let candidate: Candidate | undefined
let kept: { endpoint: Endpoint; settings: Settings } | undefined

export function serve(port: Line): void {
  port.addEventListener('message', ({ data }: MessageEvent<ToThread>) => {
    if (data?.type === 'open') open(port, data)
    else if (data?.type === 'takeOver') candidate?.takeOver()
    else kept?.endpoint.hear(port, data)
  })
  port.start?.()
}

function open(port: Line, { page, settings }: ToThread & { type: 'open' }): void {
  ports.set(page, port)
  candidate ??= holdStore(() => keep(settings))
  tell(port)
}

const tell = (port: Line) => port.postMessage((kept ? { type: 'here', clientVersion: kept.settings.clientVersion } : { type: 'waiting' }) satisfies FromThread)

/** Begins the store, and returns how to end it. */
function keep(settings: Settings): Stop {
  const channel = new BroadcastChannel(storeName)
  const call = (message: Call) => channel.postMessage(message)
  const lines = new Map<string, BroadcastChannel>()
  const store = makeStore(settings, event => endpoint.emitEvent(event))
  const endpoint = makeEndpoint(store, page => {
    ports.delete(page)
    lines.get(page)?.close()
    lines.delete(page)
    if (ports.size === 0) candidate?.leave()
  })

  channel.addEventListener('message', ({ data }: MessageEvent<Call>) => {
    if (data.type !== 'page' || ports.has(data.page)) return
    const name = `${storeName} ${createUUID()}`
    const line = new BroadcastChannel(name)
    lines.get(data.page)?.close()
    lines.set(data.page, line)
    line.addEventListener('message', event => endpoint.hear(line, event.data))
    call({ type: 'line', page: data.page, name, clientVersion: settings.clientVersion })
  })

  kept = { endpoint, settings }
  for (const port of ports.values()) tell(port)
  call({ type: 'started' })
  return () => {
    kept = undefined
    endpoint.end()
    store.end()
    for (const line of [channel, ...lines.values()]) line.close()
  }
}
