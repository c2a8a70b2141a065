/**
 * Gives a command that arrives again, because its store was replaced before the answer came, the answer of the first
 * time. For what has no record to answer with, such as a new key or password, and only for as long as a takeover may
 * last. What was refused is carried out anew.
 */
import type { IncomingMessage } from 'node:http'
import { requestHeaders } from '#contract/socket'

const keptForMs = 2 * 60_000
const maxAnswers = 10_000

export function makeRecentAnswers() {
  const answers = new Map<string, Promise<Response>>()

  function forget(key: string, answer: Promise<Response>): void {
    if (answers.get(key) === answer) answers.delete(key)
  }

  /** The token as it was then: a new password has ended it since, and only its holder knows both. */
  function keyOf({ headers, method, url }: IncomingMessage): string | undefined {
    const uuid = headers[requestHeaders.commandUuid]
    return uuid && method !== 'GET' ? [headers.authorization, uuid, method, url].join(' ') : undefined
  }

  return async function answerOnce(incoming: IncomingMessage, carryOut: () => Promise<Response>): Promise<Response> {
    const key = keyOf(incoming)
    if (!key) return carryOut()
    const known = answers.get(key)
    if (known) return (await known).clone()
    const answer = carryOut()
    answers.set(key, answer)
    const [oldest] = answers.keys()
    if (answers.size > maxAnswers && oldest) answers.delete(oldest)
    answer.then(
      () => setTimeout(forget, keptForMs, key, answer).unref(),
      () => forget(key, answer),
    )
    return (await answer).clone()
  }
}
