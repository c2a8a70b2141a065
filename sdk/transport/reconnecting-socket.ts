/**
 * A socket to the server that comes back by itself after it was lost. Knows frames, heartbeats and pauses; what is said
 * over it is the business of whoever made it.
 */
import { decode, encode } from '@msgpack/msgpack'
import type { ToClient, ToServer } from '#contract/socket'

interface Settings {
  address: string
  /** Completes a message in the moment in which it leaves. */
  sign(message: ToServer): ToServer
  onOpen(): void
  onLost(): void
  onMessage(message: ToClient): void
}

export interface ReconnectingSocket {
  isOpen(): boolean
  /** Opens at once, also in the middle of a pause. Does nothing while it opens or is open. */
  open(): void
  /** Gives up this connection for another one. What waits to be sent goes on waiting. */
  renew(): void
  /** Ends it for good, with all that waited to be sent. */
  end(): void
  send(message: ToServer): void
}

const maxOpeningMs = 20_000
/** The server pings four times as often. */
const maxSilenceMs = 120_000
const firstPause = 2000
const maxAttempts = 10

export function makeReconnectingSocket({ address, sign, onOpen, onLost, onMessage }: Settings): ReconnectingSocket {
  let at: 'ended' | 'opening' | 'open' | 'pausing' = 'ended'
  let socket: WebSocket | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let attempts = 0
  let waiting: ToServer[] = []

  const wait = (milliseconds: number, then: () => void) => {
    clearTimeout(timer)
    timer = setTimeout(then, milliseconds)
  }
  const put = (message: ToServer) => socket?.send(encode(sign(message), { ignoreUndefined: true }))

  function open(): void {
    if (at === 'opening' || at === 'open') return
    at = 'opening'
    const opened = new WebSocket(address)
    opened.binaryType = 'arraybuffer'
    socket = opened
    // One that was given up may still speak.
    const hear =
      <E>(listener: (event: E) => void) =>
      (event: E) =>
        socket === opened && listener(event)
    opened.onopen = hear(greet)
    opened.onclose = hear(lose)
    opened.onmessage = hear(({ data }: MessageEvent<ArrayBuffer>) => take(decode(data) as ToClient))
    wait(maxOpeningMs, lose)
  }

  function greet(): void {
    at = 'open'
    attempts = 0
    wait(maxSilenceMs, lose)
    onOpen()
    const messages = waiting
    waiting = []
    for (const message of messages) put(message)
  }

  function take(message: ToClient): void {
    if (message.messagetype === 'ping') {
      put({ messagetype: 'pong' })
      wait(maxSilenceMs, lose)
    } else onMessage(message)
  }

  function leave(): void {
    clearTimeout(timer)
    const left = socket
    socket = undefined
    at = 'ended'
    left?.close()
  }

  function lose(): void {
    leave()
    if (attempts < maxAttempts) {
      at = 'pausing'
      // Spread, so that not everybody comes back to a restarted server at once.
      wait(firstPause * 2 ** attempts * (0.5 + Math.random()), open)
      attempts++
    }
    onLost()
  }

  return {
    isOpen: () => at === 'open',
    open,
    renew() {
      const wasOpen = at === 'open'
      leave()
      attempts = 0
      if (wasOpen) onLost()
      open()
    },
    end() {
      const wasOpen = at === 'open'
      leave()
      waiting = []
      if (wasOpen) onLost()
    },
    send(message) {
      if (at === 'open') put(message)
      else waiting.push(message)
    },
  }
}
