/**
 * Has what strangers have written read in a thread of its own: a few lines can mean work without end. The thread ends with
 * its answer, or when its time or memory is used up, and nobody else waits for it.
 */
import { Worker } from 'node:worker_threads'
import { type ErrorRecord, TavrikError } from '#shared/errors/errors'
import { makeLanes } from './core/lanes'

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
  const take = makeLanes(2)

  function ask(question: Question, limitMs: number): Promise<Answer> {
    const thread = new Worker(script, { resourceLimits })
    let timer: NodeJS.Timeout | undefined
    return new Promise<Answer>((resolve, reject) => {
      const giveUp = () => reject(new TavrikError('BAD_REQUEST', tooMuch, tooMuch))
      thread.on('message', (message: ReaderThreadMessage<Answer>) => {
        if (message === 'ready') {
          timer = setTimeout(giveUp, limitMs)
          thread.postMessage(question)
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

  /** `whose`: the id of the person who asks. What one brings waits for their own, not what others bring. */
  return (question: Question, { whose, limitMs = timeLimitMs }: { whose?: number; limitMs?: number } = {}) =>
    take(whose, () => ask(question, limitMs))
}
