/**
 * The few requests that pages send themselves, beside the store: uploads, downloads, administration.
 * Whatever holds for all of them is a hook here, so that nobody writes addresses, tokens or error dialogs by hand.
 */
import { type AnswerOf, type AskArguments, askedFor, type RequestName } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { isGuestFrame } from '#shared/people/guest-frame'

export interface HttpRequest {
  url: string
  method: string
  headers: Headers
  body?: BodyInit | null
  signal?: AbortSignal | null
}
/** Changes the request before it is sent, or throws so that it never is. */
export type RequestHook = (request: HttpRequest) => void
/** Hears of every refusal. The caller is told all the same. */
export type FailureHook = (error: TavrikError, request: HttpRequest) => void

export interface HttpService {
  /**
   * `http.ask('POST release-notes/events', { event })` answers with the parsed body, or rejects with a `TavrikError`.
   */
  ask<Name extends RequestName>(request: Name, ...given: AskArguments<Name>): Promise<AnswerOf<Name>>
  /** For files, and for requests that can be given up. Rejects as `ask` does. */
  fetch(url: string, options?: RequestInit): Promise<Response>
}

declare module '#client/core' {
  interface Services {
    HttpService: HttpService
  }
}

interface HttpSettings {
  /** In the order in which they run. */
  requestHooks: readonly RequestHook[]
  failureHooks: readonly FailureHook[]
  send?: typeof fetch
}

export function makeHttpService({
  requestHooks,
  failureHooks,
  send = (url, request) => fetch(url, isGuestFrame() ? { ...request, credentials: 'omit' } : request),
}: HttpSettings): HttpService {
  const http: HttpService = {
    async ask(name, ...given) {
      // The descriptions of all requests: only pages that ask for themselves need them.
      await import('#contract/all')
      const { method, address, body } = askedFor(name, given)
      const response = await http.fetch(`/api/v1/${address}`, { method, ...written(body) })
      return response.status === 204 ? null : response.json()
    },
    async fetch(url, { method = 'GET', headers, body, signal } = {}) {
      const request: HttpRequest = { url, method, headers: new Headers(headers), body, signal }
      for (const hook of requestHooks) hook(request)
      const response = await send(request.url, request).catch(error => {
        throw signal?.aborted ? error : new TavrikError('NOT_AVAILABLE_OFFLINE', 'Network request failed')
      })
      if (response.ok) return response
      const error = await readError(response)
      for (const hook of failureHooks) hook(error, request)
      throw error
    },
  }
  return http
}

/** A body that holds a file goes out as a form, every other one as JSON. */
function written(body: unknown): Pick<RequestInit, 'body' | 'headers'> {
  if (body === undefined) return {}
  const fields = Object.entries(body as object)
  if (!fields.some(([, value]) => value instanceof Blob))
    return { body: JSON.stringify(body), headers: { 'Content-Type': 'application/json' } }
  const form = new FormData()
  for (const [name, value] of fields)
    if (value !== undefined) form.set(name, value instanceof Blob ? value : String(value))
  return { body: form }
}

/** Some failures come from what stands between us and the server, and are no answer of ours. */
async function readError(response: Response): Promise<TavrikError> {
  const { error } = await response.json().catch(() => ({}))
  if (!error && response.status === 413) return new TavrikError('CONTENT_TOO_LARGE')
  return TavrikError.from(error ?? { message: `${response.status} ${response.statusText}` })
}
