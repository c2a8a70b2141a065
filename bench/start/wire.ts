/**
 * All bytes that pass a port of this process, both ways, with headers and sockets. Seen from the server, which also
 * sees what workers ask.
 */
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import type { IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { sum } from 'es-toolkit'

const bytesOf = (socket: Socket) => socket.bytesRead + socket.bytesWritten

export function watchWire(port: number) {
  /** With what was counted for earlier answers. */
  const sockets = new Map<Socket, number>()
  const answers: { path: string; bytes: number }[] = []

  function noteSocket(message: unknown): void {
    const { socket } = message as { socket: Socket }
    if (socket.localPort === port) sockets.set(socket, 0)
  }
  function noteAnswer(message: unknown): void {
    const { request, socket } = message as { request: IncomingMessage; socket: Socket }
    const before = sockets.get(socket)
    if (before === undefined) return
    answers.push({ path: request.url ?? '', bytes: bytesOf(socket) - before })
    sockets.set(socket, bytesOf(socket))
  }
  subscribe('net.server.socket', noteSocket)
  subscribe('http.server.response.finish', noteAnswer)

  return {
    answers,
    /** Without fonts. */
    getKilobytes: () =>
      (sum([...sockets.keys()].map(bytesOf)) -
        sum(answers.filter(({ path }) => path.endsWith('.woff2')).map(({ bytes }) => bytes))) /
      1000,
    stop(): void {
      unsubscribe('net.server.socket', noteSocket)
      unsubscribe('http.server.response.finish', noteAnswer)
    },
  }
}
