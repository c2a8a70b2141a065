/**
 * The thread that reads long lists. It has a connection and lists in memory of its own, which catch up whenever they
 * are opened.
 *
 * Always true: an answer, and the rights behind it, rest on one state of the database, which holds all that was
 * committed when the question came. A write is answered after its commit, so whoever reads after writing finds what
 * they wrote.
 */
import { type MessagePort, parentPort, workerData } from 'node:worker_threads'
import '#contract/all'
import { TavrikError } from '#shared/errors/errors'
import { writeAnswer } from '../core/formats'
import { openToRead } from '../database'
import { aboutDocuments } from '../documents/answers'
import { heldLists, keepTidy } from '../entries/held-lists'
import { log, silenceOthers } from '../log'
import { aboutPlatform } from '../staff/figures'
import { answers as aboutLists } from './answers'
import type { FromReader, ReadRequest, ToReader } from './reader'

const answers: typeof aboutLists = {
  ...aboutLists,
  ...(aboutPlatform as object),
  ...(aboutDocuments as object),
}
silenceOthers()
const port = parentPort as MessagePort
const database = openToRead(workerData)
const lists = heldLists(database)
const endTidying = keepTidy(lists)

async function answer({ name, accept, ...question }: ReadRequest): Promise<FromReader> {
  database.exec('BEGIN')
  try {
    const written = writeAnswer(await answers[name]?.({ ...question, database }), accept)
    // Bytes change hands as they are. A text would be copied, and turned into bytes by the main thread.
    return { body: typeof written === 'string' ? new TextEncoder().encode(written) : written }
  } catch (error) {
    if (!(error instanceof TavrikError)) log(name, error)
    return { error: (error instanceof TavrikError ? error : new TavrikError('UNKNOWN_ERROR')).toRecord() }
  } finally {
    database.exec('ROLLBACK')
  }
}

async function take(message: ToReader): Promise<void> {
  if (message.type === 'question') {
    const reply = await answer(message)
    port.postMessage(reply, 'body' in reply ? [reply.body.buffer] : [])
  } else if (message.type === 'outdated') {
    if (message.listId) lists.outdateElements(message.listId)
    else lists.outdatePeople()
  } else if (message.type === 'left') {
    lists.leave(message.listIds)
  } else {
    endTidying()
    database.close()
    // Ends this thread alone.
    process.exit()
  }
}

// What fails here is handled by nobody, and so ends the thread: the next one begins with a sound connection.
let turn = Promise.resolve()
port.on('message', (message: ToReader) => {
  turn = turn.then(() => take(message))
})
