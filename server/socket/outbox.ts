/**
 * What goes out over the sockets. Everything said within 50 ms goes out together, equal prompts once, so a socket hears
 * of one list at most that often. Who may hear is asked only then, so nobody hears of what they may no longer see.
 */
import { encode } from '@msgpack/msgpack'
import { clamp } from 'es-toolkit'
import type { ToClient } from '#contract/socket'
import { log } from '../log'
import type { Caller, Listener, Message } from '../runtime'

const minPauseMs = 50
const maxPauseMs = 250
/**
 * Where telling hundreds of sockets takes long, they hear less often, and of more at once: the time is needed for the
 * writes.
 */
const pausePerTelling = 20

/** One connection, as it stands when something is sent. */
export interface SocketListener {
  listener: Listener
  id: string
  token: string | undefined
  /** Whether it asked to hear of the topic. */
  follows(topic: string): boolean
  send(frame: Uint8Array): void
}
/** Where a message came from: told to everybody else. */
export interface MessageSource {
  token?: string
  quietConnection?: string
}
interface OutgoingMessage {
  topic: string
  /** Asked once, and the answer for each listener. */
  audience(): (caller: Caller) => boolean
  message: Message
  source: MessageSource
}

export const frameOf = (message: ToClient): Uint8Array => encode(message, { ignoreUndefined: true })

export function makeOutbox(listening: () => Iterable<SocketListener>) {
  let waiting = new Map<string | symbol, OutgoingMessage>()
  let timer: NodeJS.Timeout | undefined
  let quietUntil = 0

  function send(): void {
    const said = [...waiting.values()]
    waiting = new Map()
    timer = undefined
    const began = performance.now()
    const everybody = [...listening()]
    const audiences = new Map<string, (caller: Caller) => boolean>()
    for (const { topic, audience, message, source } of said) {
      try {
        const isMeant = audiences.get(topic) ?? audience()
        audiences.set(topic, isMeant)
        const frameFor = framesOf(message)
        for (const each of everybody) {
          const hears = each.follows(topic) && isMeant(each.listener) && !isSource(each, message, source)
          const frame = hears && frameFor(each.listener)
          if (frame) each.send(frame)
        }
      } catch (error) {
        log('Telling the sockets', error)
      }
    }
    quietUntil = began + clamp((performance.now() - began) * pausePerTelling, minPauseMs, maxPauseMs)
  }

  return {
    add(said: OutgoingMessage): void {
      const isPrompt = typeof said.message !== 'function' && said.message.messagetype === 'sync'
      const key = isPrompt ? said.topic + JSON.stringify(said.message) : Symbol()
      const other = waiting.get(key)
      // Two changed it: each must hear of the other's change.
      const source = other && other.source.quietConnection !== said.source.quietConnection ? {} : said.source
      waiting.set(key, { ...said, source })
      timer ??= setTimeout(send, Math.max(0, quietUntil - performance.now()))
    },
    close: () => clearTimeout(timer),
  }
}

function framesOf(message: Message): (listener: Listener) => Uint8Array | undefined {
  if (typeof message === 'function') return listener => ifTold(message(listener))
  const frame = frameOf(message)
  return () => frame
}
const ifTold = (message: ToClient | undefined) => message && frameOf(message)

/** Typing and the like never comes back to its sender; other changes only where they asked for silence. */
function isSource({ id, token }: SocketListener, message: Message, source: MessageSource): boolean {
  const isBroadcast = typeof message !== 'function' && message.messagetype === 'broadcast'
  return isBroadcast ? token !== undefined && token === source.token : id === source.quietConnection
}
