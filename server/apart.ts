/**
 * Has what strangers have written read in a thread of its own: a few lines can mean work without end. The thread ends with
 * its answer, or when its time or memory is used up, and nobody else waits for it.
 */
import { type TransferListItem, Worker } from 'node:worker_threads'
import { Semaphore } from 'es-toolkit'
import { type ErrorRecord, TavrikError } from '#shared/errors/errors'

/** It says "ready" first: loading its code doesn't count as reading. */
export type ReaderThreadMessage<Answer> = 'ready' | { answer: Answer } | { error: ErrorRecord }

interface Reading {
  script: URL
  timeLimitMs: number
  /** Told to whoever has sent what can't be read within time and memory. */
  tooMuch: string
}

const resourceLimits = { maxOldGenerationSizeMb: 300 }

export function makeReaderApart<Question, Answer>({ script, timeLimitMs, tooMuch }: Reading) {
  const threads = new Semaphore(2)

  function ask(question: Question, limitMs: number, transfer: readonly TransferListItem[]): Promise<Answer> {
    const thread = new Worker(script, { resourceLimits })
    let timer: NodeJS.Timeout | undefined
    return new Promise<Answer>((resolve, reject) => {
      const giveUp = () => reject(new TavrikError('BAD_REQUEST', tooMuch, tooMuch))
      thread.on('message', (message: ReaderThreadMessage<Answer>) => {
        if (message === 'ready') {
          timer = setTimeout(giveUp, limitMs)
          thread.postMessage(question, transfer)
        } else if ('answer' in message) resolve(message.answer)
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

  return async (question: Question, limitMs = timeLimitMs, transfer: readonly TransferListItem[] = []) => {
    await threads.acquire()
    try {
      return await ask(question, limitMs, transfer)
    } finally {
      threads.release()
    }
  }
}
