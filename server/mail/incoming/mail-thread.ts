/** The thread that reads one mail. */
import { type MessagePort, parentPort } from 'node:worker_threads'
import { TavrikError } from '#shared/errors/errors'
import type { FromMailThread } from './mail-reader'
import { readMail } from './read-mail'

const port = parentPort as MessagePort

async function answer(bytes: Uint8Array): Promise<void> {
  try {
    const mail = await readMail(bytes)
    const contents = mail.attachments.map(({ content }) => content.buffer as ArrayBuffer)
    port.postMessage({ answer: mail } satisfies FromMailThread, contents)
  } catch (error) {
    // What the library stumbles over is the mail's fault.
    const why = 'This mail can’t be read.'
    const known = error instanceof TavrikError ? error : new TavrikError('BAD_REQUEST', why, why)
    port.postMessage({ error: known.toRecord() } satisfies FromMailThread)
  }
}

port.once('message', answer)
port.postMessage('ready' satisfies FromMailThread)
