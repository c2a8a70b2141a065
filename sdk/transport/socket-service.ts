/**
 * The one socket of this store, over which the server tells what changed. Each message becomes an event, such as
 * "socket::sync::entries"; what follows from it is written in the files `*.sockets.ts`.
 */
import { socketPath, type ToClient } from '#contract/socket'
import { type CallbackSet, ChangeCallbackMixin } from '#shared/utils/callbacks'
import type { Collaborators, SocketEventName, SocketEvents, SocketService } from '../interfaces'
import { makeReconnectingSocket } from './reconnecting-socket'
import { makeRooms, roomName } from './rooms'
import { isUnknownToken } from './tavrik-fetch'

/** People hear of a lost connection only when it stays lost for so long. */
const grace = 30_000
/** A save does not wait longer to learn under which name the server knows this connection. */
const maxWaitForIdMs = 50

type Dependencies = Pick<Collaborators, 'settings' | 'inMemoryDb' | 'connectionChecker' | 'ended'>

export function makeSocketService({ settings, inMemoryDb, connectionChecker, ended }: Dependencies): SocketService {
  const listeners = new Map<string, CallbackSet<unknown>>()
  const emit = <Name extends SocketEventName>(name: Name, detail?: SocketEvents[Name]) =>
    void listeners.get(name)?.triggerChange(detail)
  const getToken = () => inMemoryDb.getData().get('ACCESS_TOKEN', {})
  const rooms = makeRooms(message => {
    socket.send(message)
    if (message.messagetype === 'joinRooms') askForId()
  })
  /** The server answers in order: with the id it is known that all before it was heard. */
  const askForId = () => socket.send({ messagetype: 'connectionId' })
  /** The token with which this connection has joined. */
  let joinedAs: string | undefined
  let goneTimer: ReturnType<typeof setTimeout> | undefined
  let isGone = false
  let connectionId: Promise<string> | undefined
  let takeId = (_id: string) => {}

  const socket = makeReconnectingSocket({
    address: `${(settings.serverUrl || location.origin).replace(/^http/, 'ws')}${socketPath}?appType=${encodeURIComponent(settings.appType)}`,
    // Whoever is signed in by then, not whoever was when it was written.
    sign: message => ({ ...message, accessToken: getToken() }),
    onMessage: hear,
    onOpen() {
      clearTimeout(goneTimer)
      // The server is back, sooner than the next check would tell.
      if (!connectionChecker.isOnline()) void connectionChecker.checkConnection()
      connectionId = new Promise(resolve => {
        takeId = resolve
      })
      // First, so that whoever knows the id hears everything from then on.
      joinedAs = undefined
      if (getToken()) joinRoomsForMe()
      else askForId()
      rooms.joinAgain()
      emit('online')
      if (isGone) emit('reconnected')
      isGone = false
    },
    onLost() {
      if (!connectionId) return
      connectionId = undefined
      emit('offline')
      goneTimer = setTimeout(() => {
        isGone = true
        emit('disconnected')
      }, grace)
    },
  })

  function hear(message: ToClient): void {
    connectionChecker.noteAnswer()
    const { messagetype } = message
    if (messagetype === 'connectionId') {
      takeId(message.id)
      emit('joined')
    } else if (messagetype === 'error') reportError(message)
    else if (messagetype === 'sync' || messagetype === 'push' || messagetype === 'broadcast')
      emit(
        `socket::${messagetype}::${message.modelName}` as 'socket::sync::me',
        message as SocketEvents['socket::sync::me'],
      )
    else if (!messagetype) console.error('SocketService :: Socket message was malformed and could not be read!')
  }

  function reportError(message: ToClient & { messagetype: 'error' }): void {
    const { accessToken: _, ...incomingMessage } = message.incomingMessage as Record<string, unknown>
    const told = { ...message, incomingMessage }
    console.error(
      'Received error message via sockets.',
      told.error,
      incomingMessage.messagetype,
      incomingMessage.modelName,
    )
    // Its session ended before the server knew of this connection, so nobody was told: whoever asks who they are hears
    // it.
    if (isUnknownToken(told.error)) emit('socket::sync::me', { messagetype: 'sync', modelName: 'me' })
    if (incomingMessage.modelName === 'document') emit('error', { workerErrorType: 'DOCUMENT_SYNC_ERROR', data: told })
  }

  function joinRoomsForMe(): void {
    // Else it is sent when the connection is there.
    if (!socket.isOpen() || !getToken() || getToken() === joinedAs) return
    joinedAs = getToken()
    socket.send({ messagetype: 'joinRoomsForMe' })
    askForId()
  }

  let isStarted = false
  const startup = () => {
    isStarted = true
    if (!settings.pretendToBeOffline && !ended.aborted) socket.open()
  }
  // The server answers again: the socket need not wait for the end of its pause. Before it was started nobody knows who is
  // signed in, and it would join once more for them.
  connectionChecker.onConnectionChanged(({ onLine }) => onLine && isStarted && startup())
  ended.addEventListener('abort', socket.end)

  return {
    on(name, listener) {
      const those = listeners.get(name) ?? ChangeCallbackMixin<unknown>()
      listeners.set(name, those)
      return those.onChange(detail => listener(detail as SocketEvents[typeof name]))
    },
    isOnline: socket.isOpen,
    write: socket.send,
    joinRoomsForMe,
    requestRoom: (base, id, postfix) => rooms.request(roomName(base, id, postfix)),
    releaseRoom: (base, id, postfix) => rooms.release(roomName(base, id, postfix)),
    getSparkId: async () =>
      connectionId &&
      Promise.race([connectionId, new Promise<undefined>(resolve => setTimeout(resolve, maxWaitForIdMs))]),
    startup,
    reconnect: socket.renew,
    close: socket.end,
  }
}
