/**
 * Has what strangers have written read in a process of its own: a few lines can mean work without end. It ends with its
 * answer, or when its time or memory is used up, and nobody else waits for it. A thread of the server would not do: one
 * that asks for a large piece of memory in the end takes the whole server along.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { type ErrorRecord, TavrikError } from '#shared/errors/errors'
import { makeLanes } from './core/lanes'

/** It says "ready" first: loading its code doesn't count as reading. */
export type ReaderThreadMessage<Answer> = 'ready' | { answer: Answer } | { error: ErrorRecord }

interface Reading {
  /** Runs as a thread of the process. */
  script: URL
  timeLimitMs: number
  /** Told to whoever has sent what can't be read within time and memory. */
  tooMuch: string
}

/** The process itself does nothing else, so it notices at once when the server is gone, and goes as well. */
const program = `
const { Worker } = require('node:worker_threads')
const thread = new Worker(new URL(process.argv[1]))
thread.on('message', message => process.send(message))
thread.on('error', () => process.exit(1))
process.on('message', question => thread.postMessage(question))
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))`
const maxHeapMb = 300
const programArguments = [`--max-old-space-size=${maxHeapMb}`, '--eval', program]

export function makeReaderApart<Question, Answer>({ script, timeLimitMs, tooMuch }: Reading) {
  const take = makeLanes(2)

  async function ask(question: Question, limitMs: number): Promise<Answer> {
    const reader = spawn(process.execPath, [...programArguments, script.href], {
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      serialization: 'advanced',
    })
    const ended = once(reader, 'close')
    let timer: NodeJS.Timeout | undefined
    try {
      return await new Promise<Answer>((resolve, reject) => {
        const giveUp = () => reject(new TavrikError('BAD_REQUEST', tooMuch, tooMuch))
        reader.on('message', (message: ReaderThreadMessage<Answer>) => {
          if (message === 'ready') {
            timer = setTimeout(giveUp, limitMs)
            reader.send(question as object)
          } else if ('answer' in message) resolve(message.answer)
          else reject(TavrikError.from(message.error))
        })
        // Out of memory it ends, too.
        reader.on('exit', giveUp)
        reader.on('error', reject)
      })
    } finally {
      clearTimeout(timer)
      reader.kill('SIGKILL')
      await ended
    }
  }

  /** `whose`: the id of the person who asks. What one brings waits for their own, not what others bring. */
  return (question: Question, { whose, limitMs = timeLimitMs }: { whose?: number; limitMs?: number } = {}) =>
    take(whose, () => ask(question, limitMs))
}
