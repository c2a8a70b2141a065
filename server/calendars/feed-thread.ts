/** The thread that reads one feed. */
import 'temporal-polyfill/global'
import { type MessagePort, parentPort } from 'node:worker_threads'
import { TavrikError } from '#shared/errors/errors'
import type { FromFeedThread, ToFeedThread } from './feed-reader'
import { readFeed } from './read-feed'

/** In characters. Repeated texts and dates can make the answer many times larger than the feed. */
const maxAnswerLength = 10_000_000

const port = parentPort as MessagePort

function read({ text, timezone }: ToFeedThread): FromFeedThread {
  try {
    const events = readFeed(text, timezone)
    if (JSON.stringify(events).length > maxAnswerLength) {
      const why = 'This calendar has too many events.'
      throw new TavrikError('BAD_REQUEST', why, why)
    }
    return { answer: events }
  } catch (error) {
    // What the library stumbles over is the feed's fault.
    const why = 'This calendar can’t be read.'
    return { error: (error instanceof TavrikError ? error : new TavrikError('BAD_REQUEST', why, why)).toRecord() }
  }
}

port.once('message', (question: ToFeedThread) => port.postMessage(read(question)))
port.postMessage('ready' satisfies FromFeedThread)
