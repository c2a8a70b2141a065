/** Reads from the API of another service. One that is busy is asked again, as it wishes or after a while. */
import { setTimeout as wait } from 'node:timers/promises'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { fetchOutside } from '../../links/fetch-outside'
import type { Runtime } from '../../runtime'
import { translatorFor } from '../../texts'

export interface ServiceContext {
  runtime: Runtime
  /** Who is told when it fails, in their language. */
  user: User
  /** Ends an import that goes on behind its answer. Without one somebody waits for the answer, and only for so long. */
  signal?: AbortSignal
}
interface Service {
  name: string
  address: string
  headers?: Record<string, string>
  /** Goes along with each request. */
  query?: Record<string, string>
}
type Query = Record<string, string | number | boolean>
export type AskService = <T>(path: string, query?: Query) => Promise<T>

/** In milliseconds. */
const patient = { pauses: [1000, 4000, 15_000], longestPause: 60_000, timeout: 30_000 }
const hasty = { pauses: [1000], longestPause: 5000, timeout: 10_000 }
const maxPageBytes = 20 * 1024 * 1024
const isPassing = (status: number) => status === 429 || status >= 500

/** `path`: below the address of the service, or whole where the service itself names the next page. */
export function openService({ runtime, user, signal }: ServiceContext, service: Service): AskService {
  const { name, address, headers, query: always } = service
  const translate = translatorFor(user)
  const { pauses, longestPause, timeout } = signal ? patient : hasty
  const fail = (sentence: string) => new TavrikError('BAD_REQUEST', sentence, sentence)

  async function ask(url: string) {
    for (const pause of [...pauses, undefined]) {
      signal?.throwIfAborted()
      const options = { headers: { accept: 'application/json', ...headers }, mostBytes: maxPageBytes, timeout }
      const answer = await fetchOutside(runtime, url, options).catch(() => undefined)
      if (answer && !isPassing(answer.status)) return answer
      if (pause === undefined) break
      const wished = Number(answer?.retryAfter ?? Number.NaN) * 1000
      await wait(wished >= 0 ? Math.min(wished, longestPause) : pause, undefined, { signal })
    }
    throw fail(translate('EXCHANGE.SERVICE_SILENT', { service: name }))
  }

  return async <T>(path: string, query: Query = {}) => {
    const url = new URL(path.startsWith('/') ? address + path : path)
    // The user's token goes to nobody else.
    if (url.origin !== new URL(address).origin) throw fail(translate('EXCHANGE.SERVICE_UNREADABLE', { service: name }))
    for (const [key, value] of Object.entries({ ...always, ...query })) url.searchParams.set(key, String(value))
    const { status, body } = await ask(url.href)
    if (status === 401 || status === 403) throw fail(translate('EXCHANGE.SERVICE_REFUSES', { service: name }))
    if (status === 404) throw fail(translate('EXCHANGE.SERVICE_LACKS', { service: name }))
    if (status !== 200) throw fail(translate('EXCHANGE.SERVICE_UNREADABLE', { service: name }))
    try {
      return JSON.parse(body.toString()) as T
    } catch {
      throw fail(translate('EXCHANGE.SERVICE_UNREADABLE', { service: name }))
    }
  }
}
