/**
 * Gives a command that arrives again, because its store was replaced before the answer came, the answer of the first
 * time. For what has no record to answer with, such as a new key or password, and only for as long as a takeover may
 * last. What was refused is carried out anew.
 */
import { createHash } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { requestHeaders } from '#contract/socket'

const keptForMs = 2 * 60_000
const maxAnswers = 10_000
/**
 * Longer ones tell what was read, and reading it again does no harm. They go out as they are made: held here, they would
 * fill the memory.
 */
const maxKeptBytes = 1_000_000
const maxBytes = 50_000_000

interface Answer {
  /** A stream where it is long: that can be read once. */
  body: Buffer<ArrayBuffer> | ReadableStream<Uint8Array> | null
  response: Response
}
interface CachedAnswer {
  answer: Promise<Answer>
  bytes: number
}

async function read(response: Response): Promise<Answer> {
  const reader = response.body?.getReader()
  const pieces: Uint8Array[] = []
  for (let bytes = 0; bytes <= maxKeptBytes; bytes += pieces.at(-1)?.length ?? 0) {
    const next = await reader?.read()
    if (!next?.value) return { body: pieces.length ? Buffer.concat(pieces) : null, response }
    pieces.push(next.value)
  }
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      const piece = pieces.shift() ?? (await reader?.read())?.value
      if (piece) controller.enqueue(piece)
      else controller.close()
    },
    cancel: reason => reader?.cancel(reason),
  })
  return { body, response }
}
const write = ({ body, response: { status, headers } }: Answer) => new Response(body, { status, headers })

export function makeRecentAnswers() {
  const answers = new Map<string, CachedAnswer>()
  let bytes = 0

  function forget(key: string, kept: CachedAnswer): void {
    if (answers.get(key) !== kept) return
    answers.delete(key)
    bytes -= kept.bytes
  }
  function makeRoom(): void {
    for (const [key, oldest] of answers) {
      if (answers.size <= maxAnswers && bytes <= maxBytes) return
      forget(key, oldest)
    }
  }
  function keep(key: string, kept: CachedAnswer, length: number): void {
    if (answers.get(key) !== kept) return
    kept.bytes = length
    bytes += length
    setTimeout(forget, keptForMs, key, kept).unref()
    makeRoom()
  }

  /** The token as it was then: a new password has ended it since, and only its holder knows both. */
  function keyOf({ headers, method, url }: IncomingMessage): string | undefined {
    const uuid = headers[requestHeaders.commandUuid]
    const name = [headers.authorization, uuid, method, url].join(' ')
    return uuid && method !== 'GET' ? createHash('sha256').update(name).digest('base64') : undefined
  }

  return async function answerOnce(incoming: IncomingMessage, carryOut: () => Promise<Response>): Promise<Response> {
    const key = keyOf(incoming)
    if (!key) return carryOut()
    const known = answers.get(key)
    const answered = known && (await known.answer)
    if (answered && !(answered.body instanceof ReadableStream)) return write(answered)

    const kept = { answer: carryOut().then(read), bytes: 0 }
    answers.set(key, kept)
    makeRoom()
    kept.answer.then(
      ({ body }) => (body instanceof ReadableStream ? forget(key, kept) : keep(key, kept, body?.length ?? 0)),
      () => forget(key, kept),
    )
    return write(await kept.answer)
  }
}
