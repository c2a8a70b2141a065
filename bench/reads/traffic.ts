/**
 * What a server of this process is asked, and how much it answers. Seen from its side, since a browser does not tell
 * what its workers ask.
 */
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import type { IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'

export interface Exchange {
  /** Method and path below the API's. */
  request: string
  bytes: number
}

export function watchTraffic(port: number) {
  let exchanges: Exchange[] = []
  let lastAt = 0
  const written = new WeakMap<Socket, number>()
  function note(message: unknown): void {
    const { request, socket } = message as { request: IncomingMessage; socket: Socket }
    if (socket.localPort !== port) return
    const bytes = socket.bytesWritten - (written.get(socket) ?? 0)
    written.set(socket, socket.bytesWritten)
    const path = /^\/api\/\w+\/([^?]*)/.exec(request.url ?? '')?.[1]
    if (path === undefined) return
    exchanges.push({ request: `${request.method} ${path}`, bytes })
    lastAt = performance.now()
  }
  subscribe('http.server.response.finish', note)
  return {
    has: (request: string): boolean => exchanges.some(each => each.request === request),
    isQuietFor: (milliseconds: number): boolean => performance.now() - lastAt > milliseconds,
    /** All since it was last taken. */
    take(): Exchange[] {
      const taken = exchanges
      exchanges = []
      return taken
    },
    stop: () => void unsubscribe('http.server.response.finish', note),
  }
}
