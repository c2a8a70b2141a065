/**
 * Reads feeds in a thread of its own. Strangers write them, and a few lines can mean work without end: the thread ends
 * with its answer, or when its time or memory is used up, and nobody else waits for it.
 */
import { Worker } from 'node:worker_threads'
import { Semaphore } from 'es-toolkit'
import type { FeedEvent } from '#contract/calendars'
import { type ErrorRecord, TavrikError } from '#shared/errors/errors'

export interface ToFeedThread {
  text: string
  timezone: string | null | undefined
}
/** It says "ready" first: loading its code doesn't count as reading. */
export type FromFeedThread = 'ready' | { events: FeedEvent[] } | { error: ErrorRecord }

const script = new URL(import.meta.url.endsWith('.ts') ? 'feeds-from-source.mjs' : 'feeds.js', import.meta.url)
const resourceLimits = { maxOldGenerationSizeMb: 300 }
const threads = new Semaphore(2)

function askThread(question: ToFeedThread, timeLimitMs: number): Promise<FeedEvent[]> {
  const thread = new Worker(script, { resourceLimits })
  let timer: NodeJS.Timeout | undefined
  return new Promise<FeedEvent[]>((resolve, reject) => {
    const giveUp = () => {
      const why = 'This calendar is too large to be read.'
      reject(new TavrikError('BAD_REQUEST', why, why))
    }
    thread.on('message', (message: FromFeedThread) => {
      if (message === 'ready') {
        timer = setTimeout(giveUp, timeLimitMs)
        thread.postMessage(question)
      } else if ('events' in message) resolve(message.events)
      else reject(TavrikError.from(message.error))
    })
    // Out of memory is an error, too.
    thread.on('error', giveUp)
    thread.on('exit', giveUp)
  }).finally(() => {
    clearTimeout(timer)
    return thread.terminate()
  })
}

export async function readFeedApart(question: ToFeedThread, timeLimitMs = 10_000): Promise<FeedEvent[]> {
  await threads.acquire()
  try {
    return await askThread(question, timeLimitMs)
  } finally {
    threads.release()
  }
}
