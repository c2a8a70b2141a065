/** The open sockets: who listens on each, and what clients say over them. What they hear is the outbox's business. */

import { randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { checked } from '#contract/check'
import { answerHeaders, maxStateVectors, pingEvery, type ToClient, type ToServer } from '#contract/socket'
import { TavrikError } from '#shared/errors/errors'
import { addressOf } from '../core/address'
import { unpack } from '../core/formats'
import { nextRound } from '../core/pieces'
import { findResource } from '../core/records'
import { turns } from '../core/turns'
import { log } from '../log'
import type { Accounts, Caller, Runtime, Tell } from '../runtime'
import type { HandledPushes } from './client-pushes'
import { frameOf, type MessageSource, makeOutbox, type SocketListener } from './outbox'

const pushes: HandledPushes = Object.assign(
  {},
  ...Object.values(import.meta.glob<HandledPushes>('../**/*.pushes.ts', { eager: true, import: 'default' })),
)

const maxMessageBytes = 10 * 1024 * 1024
/** Only who is signed in has documents to send. */
const maxMessageBytesOfGuest = 64 * 1024
/** Texts, numbers, lists and names together. What a device has of its documents is the most that one sends. */
const maxValuesInMessage = 10 * maxStateVectors
/** As many lists as somebody may have open without being signed in. */
const maxRooms = 1000
const roomNames = { rooms: { type: 'array', items: { type: 'string', max: 100 }, max: maxRooms } } as const
/**
 * How long a session is taken to go on. Asking for hundreds of them with every message would take a fifth of the time.
 */
const trustedFor = 1000
/** In milliseconds. After so much listening, to however many sockets, everybody else has their turn. */
const maxHeardAtOnce = 20
/** Whoever leaves this much unread is gone, or too slow to keep everything for. */
const maxUnread = 50 * 1024 * 1024

type SentPush = Extract<ToServer, { messagetype: 'push' }>

interface Connection {
  id: string
  socket: WebSocket
  /** Where it comes from. */
  address: string
  appType: string
  token?: string
  caller?: Caller
  /** When the token was last found to hold. */
  checkedAt: number
  hearsAll: boolean
  rooms: Set<string>
  hasAnswered: boolean
  /** What it has said and nobody has heard yet. */
  unheard: Buffer[]
}

export function makeSockets(runtime: Runtime, accounts: Accounts) {
  const server = new WebSocketServer({ noServer: true, maxPayload: maxMessageBytes })
  const connections = new Set<Connection>()
  /** Stores that name no app type speak no MessagePack yet: they hear that a user changed, as text. */
  const oldStores = new Set<WebSocket>()
  const outbox = makeOutbox(listening)
  /** In milliseconds, since everybody else had their turn. */
  let heardFor = 0

  /** Everybody whose session holds, or who never had one. */
  function* listening(): Iterable<SocketListener> {
    for (const connection of connections) {
      const { id, socket, appType, token, hearsAll, rooms } = connection
      const wasKnown = Boolean(connection.caller)
      if (token && performance.now() - connection.checkedAt > trustedFor && !recogniseAgain(connection, token)) continue
      // Its store asks who it is, and so learns that its session has ended.
      if (wasKnown && !connection.caller) reply(connection, { messagetype: 'sync', modelName: 'me' })
      if (!connection.caller) continue
      yield {
        listener: { ...connection.caller, appType, rooms },
        id,
        token,
        follows: topic => hearsAll || rooms.has(topic),
        send: sendTo(socket),
      }
    }
  }

  function recognise(connection: Connection, token: string | undefined): Caller | undefined {
    const known = token ? accounts.findCaller(token) : {}
    const caller = known && { ...known, address: connection.address }
    connection.token = token
    connection.caller = caller
    connection.checkedAt = performance.now()
    return caller
  }

  /** Runs in a timer, where an error of one connection would end the process: it ends that connection instead. */
  function recogniseAgain(connection: Connection, token: string): boolean {
    try {
      recognise(connection, token)
      return true
    } catch (error) {
      log('Looking for who listens on a socket', error)
      connection.socket.terminate()
      return false
    }
  }

  function listen(socket: WebSocket, appType: string, address: string): void {
    const connection: Connection = {
      id: randomUUID(),
      socket,
      address,
      appType,
      checkedAt: 0,
      hearsAll: false,
      rooms: new Set(),
      hasAnswered: true,
      unheard: [],
    }
    connections.add(connection)
    socket.on('close', () => {
      connections.delete(connection)
      forget(connection)
    })
    socket.on('message', data => {
      if (connection.unheard.push(data as Buffer) === 1) hearAll(connection)
    })
  }
  const forget = ({ unheard }: Connection) => unheard.splice(0)

  /** In its order, and in the turns that its person's requests have. Meanwhile no more is read from it. */
  async function hearAll(connection: Connection): Promise<void> {
    const { socket, address, unheard } = connection
    const { wait, measure } = turns(runtime)
    socket.pause()
    while (unheard.length) {
      const asker = connection.caller ?? { address }
      await wait(asker)
      if (heardFor > maxHeardAtOnce) {
        await nextRound()
        heardFor = 0
      }
      const begin = performance.now()
      const isTime = () => performance.now() - begin < maxHeardAtOnce
      measure(asker, () => {
        do hearNext(connection)
        while (unheard.length && isTime())
      })
      heardFor += performance.now() - begin
    }
    socket.resume()
  }

  function hearNext(connection: Connection): void {
    const { socket, unheard, caller } = connection
    const [data] = unheard
    if (!data) return
    const message = data.length <= maxMessageBytesOfGuest || caller?.user ? read(data) : undefined
    if (!message) {
      forget(connection)
      socket.close(1003, 'Not a message')
      return
    }
    try {
      hear(connection, message)
    } catch (error) {
      if (!(error instanceof TavrikError)) log('A socket message', error)
      const { accessToken: _, ...incomingMessage } = message as { accessToken?: string }
      const known = error instanceof TavrikError ? error : new TavrikError('UNKNOWN_ERROR')
      reply(connection, { messagetype: 'error', incomingMessage, error: known.toRecord() })
    }
    unheard.shift()
  }

  const sendTo = (socket: WebSocket) => (frame: Uint8Array) =>
    socket.bufferedAmount > maxUnread ? socket.terminate() : socket.send(frame)
  const reply = ({ socket }: Connection, message: ToClient) => sendTo(socket)(frameOf(message))

  function hear(connection: Connection, message: ToServer): void {
    connection.hasAnswered = true
    if (message.messagetype === 'pong') return
    if (message.messagetype === 'connectionId') {
      reply(connection, { messagetype: 'connectionId', id: connection.id })
      return
    }
    const { accessToken } = message
    if (accessToken != null && typeof accessToken !== 'string')
      throw new TavrikError('API_VALIDATION_FAILED', 'accessToken is no text')
    const caller = recognise(connection, accessToken || undefined)
    if (!caller) throw new TavrikError('UNAUTHENTICATED')
    // Whoever joins a room that is not for them hears nothing there: rights are asked when something is said.
    if (message.messagetype === 'joinRoomsForMe') connection.hearsAll = true
    else if (message.messagetype === 'joinRooms') joinRooms(connection, namesIn(message))
    else if (message.messagetype === 'leaveRooms') for (const room of namesIn(message)) connection.rooms.delete(room)
    else takePush(connection, caller, message as SentPush)
  }

  function joinRooms({ rooms }: Connection, names: readonly string[]): void {
    if (rooms.size + names.length > maxRooms) throw new TavrikError('API_LIMIT_EXCEEDED')
    for (const name of names) rooms.add(name)
  }

  function takePush(connection: Connection, caller: Caller, message: SentPush): void {
    const handle = Object.hasOwn(pushes, message.modelName) && pushes[message.modelName]
    if (!handle) throw new TavrikError('NOT_FOUND')
    handle({
      runtime,
      database: runtime.database,
      caller,
      message: message as never,
      reply: said => reply(connection, said),
    })
  }

  /** A connection that did not answer the last ping is gone, whatever the network says. Its answer may wait for its turn. */
  function ping(): void {
    for (const connection of connections) {
      if (connection.hasAnswered || connection.unheard.length) reply(connection, { messagetype: 'ping' })
      else connection.socket.terminate()
      connection.hasAnswered = false
    }
  }
  const pinging = setInterval(ping, pingEvery)

  return {
    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer, appType: string | undefined): void {
      server.handleUpgrade(request, socket, head, opened => {
        opened.on('error', () => opened.terminate())
        if (appType) listen(opened, appType, addressOf(request, runtime.settings))
        else oldStores.add(opened.on('close', () => oldStores.delete(opened)))
      })
    },
    /** A voice that does not come back to its source. `answer`: the headers of what that gets as its answer. */
    tellFrom: (source: MessageSource, answer?: Headers): Tell => ({
      asker: (header, value) => answer?.append(answerHeaders[header], value),
      user(id, message) {
        const isMeant = ({ user }: Caller) => user?.id === id
        outbox.add({ topic: `user_${id}`, audience: () => isMeant, message, source })
        for (const socket of oldStores) socket.send('CURRENT_USER')
      },
      viewers(resource, identifiers, message) {
        const { viewers } = findResource(resource)
        const topic = `${resource.toLowerCase()}_${Object.values(identifiers).join('_')}`
        const audience = () => viewers?.({ database: runtime.database }, identifiers as never) ?? (() => false)
        outbox.add({ topic, audience, message, source })
      },
      // At once: when the outbox looks at a session, it no longer says where it came from.
      visitors({ uuid, provider, resourceId }, message) {
        const cameIn = ({ rooms, caller }: Connection) =>
          provider === 'public' ? rooms.has(`list_${resourceId}`) : caller?.accessUuid === uuid
        for (const connection of connections) if (cameIn(connection)) reply(connection, message)
      },
    }),
    cut(): void {
      for (const { socket } of connections) socket.terminate()
    },
    close(): void {
      clearInterval(pinging)
      outbox.close()
      for (const connection of connections) forget(connection)
      for (const socket of server.clients) {
        socket.removeAllListeners('message')
        socket.close(1001, 'The server stops')
        // Whoever does not say goodbye holds nobody up.
        setTimeout(() => socket.terminate(), 1000).unref()
      }
      server.close()
    },
  }
}
export type Sockets = ReturnType<typeof makeSockets>

/** `tavrik_room_list_5` is what is told of list 5. */
const namesIn = (message: object) =>
  (checked(message, roomNames).rooms as string[]).map(room => room.replace(/^tavrik_room_/, ''))

/** Whoever sends something else speaks another language: the connection ends. */
function read(data: Buffer): ToServer | undefined {
  try {
    const message = unpack(data, maxValuesInMessage) as ToServer
    return typeof message?.messagetype === 'string' ? message : undefined
  } catch {
    return undefined
  }
}
