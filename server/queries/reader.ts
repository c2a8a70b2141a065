/**
 * The thread that reads long lists, as the main one sees it. It begins with the first question, and again with the
 * first one after it has crashed. What it was asked and did not answer fails then: one of those may be what it crashed
 * of.
 */
import { Worker } from 'node:worker_threads'
import { type ErrorRecord, TavrikError } from '#shared/errors/errors'
import { Written } from '../core/formats'
import { makeLanes } from '../core/lanes'
import { nameOf, turns } from '../core/turns'
import { heldLists } from '../entries/held-lists'
import { log } from '../log'
import { defineService } from '../service'
import type { ReadCall } from './question'

export interface ReadRequest extends Omit<ReadCall, 'database'> {
  name: string
  /** The format of the answer. */
  accept: string | undefined
}
/** The reader takes them one after the other, and replies to each question in that order. */
export type ToReader =
  | ({ type: 'question' } & ReadRequest)
  | { type: 'outdated'; listId: number | undefined }
  | { type: 'left'; listIds: readonly number[] }
  | { type: 'end' }
export type FromReader = { body: Uint8Array<ArrayBuffer> } | { error: ErrorRecord }

const script = new URL(import.meta.url.endsWith('.ts') ? 'reader-from-source.mjs' : 'reader.js', import.meta.url)

export function startThread(file: string, onEnd: () => void) {
  const thread = new Worker(script, { workerData: file })
  const waiting: ((reply: FromReader) => void)[] = []
  thread.on('message', (reply: FromReader) => waiting.shift()?.(reply))
  thread.on('error', error => log('The reader of long lists', error))
  const ended = new Promise(resolve => thread.once('exit', resolve)).then(() => {
    onEnd()
    for (const reply of waiting) reply({ error: new TavrikError('UNKNOWN_ERROR').toRecord() })
  })
  const say = (message: ToReader) => thread.postMessage(message)
  return {
    say,
    ended,
    ask: (asked: ReadRequest) =>
      new Promise<FromReader>(resolve => {
        say({ type: 'question', ...asked })
        waiting.push(resolve)
      }),
  }
}

/** There is none for a database in memory: no second connection gets at it. */
export const reader = defineService(runtime => {
  const { database, own } = runtime
  const file = database.location()
  if (!file) return undefined
  let running: ReturnType<typeof startThread> | undefined
  let isEnded = false
  /** It takes one question after the other. */
  const take = makeLanes(1)
  heldLists(database).onOutdated = listId => running?.say({ type: 'outdated', listId })
  // It ends by itself: stopped from outside in the middle of a call to SQLite, it could take the process along.
  own(() => {
    isEnded = true
    running?.say({ type: 'end' })
    return running?.ended
  })

  return {
    ask: (asked: ReadRequest): Promise<Written> =>
      take(nameOf(asked.caller), async () => {
        if (isEnded) throw new TavrikError('UNKNOWN_ERROR')
        running ??= startThread(file, () => (running = undefined))
        const askedAt = performance.now()
        const reply = await running.ask(asked)
        turns(runtime).note(asked.caller, performance.now() - askedAt)
        return readReply(reply)
      }),
    /** Takes these lists out of its memory. */
    leave: (listIds: readonly number[]) => running?.say({ type: 'left', listIds }),
  }
})

export function readReply(reply: FromReader): Written {
  if ('error' in reply) throw TavrikError.from(reply.error)
  return new Written(reply.body)
}
