/**
 * How requests are read and answered, whatever they ask: who asks, formats, errors, repeats. The areas' files hold the
 * rest.
 */
import type { IncomingMessage } from 'node:http'
import { type Context, Hono } from 'hono'
import { compress } from 'hono/compress'
import { routePath } from 'hono/route'
import { checked } from '#contract/check'
import { findRequest, type RequestDescription, usualMaxBodyBytes } from '#contract/define'
import { answerHeaders, requestHeaders } from '#contract/socket'
import { TavrikError } from '#shared/errors/errors'
import { withinEffort } from '#shared/utils/effort'
import { isDiskFull } from '../data-folder'
import { log } from '../log'
import type { AnyCall, Guard, HttpCall, HttpRoutes, RouteCall, Routes } from '../routes'
import type { Accounts, Caller, Runtime } from '../runtime'
import type { Sockets } from '../socket/sockets'
import type { Acting } from './acting'
import { addressOf } from './address'
import { batchRoute } from './batch'
import type { Commits } from './commits'
import { ConnectionCut, type Faults } from './faults'
import { encodeAnswer, readBody, readQuery } from './formats'
import { makeRecentAnswers } from './recent-answers'
import { turns } from './turns'

const filesOf = <T>(files: Record<string, T>) => Object.values(files)
export const areaRoutes: Routes = Object.assign(
  {},
  ...filesOf(import.meta.glob<Routes>('../**/*.routes.ts', { eager: true, import: 'default' })),
)
const httpRoutes: HttpRoutes = Object.assign(
  {},
  ...filesOf(import.meta.glob<HttpRoutes>('../**/*.http.ts', { eager: true, import: 'default' })),
)
const guards = filesOf(import.meta.glob<Guard>('../**/*.guard.ts', { eager: true, import: 'default' }))

const apiPath = '/api/v1/'

/** The phone app and pages of other origins use the API with their token: these go with every answer. */
export const sharedHeaders = {
  'access-control-allow-origin': '*',
  'access-control-expose-headers': ['date', ...Object.values(answerHeaders)].join(', '),
  'x-content-type-options': 'nosniff',
} as const
/** What a browser wants to know before it sends such a request. */
const admittance = {
  'access-control-allow-methods': 'GET, POST, PUT, DELETE',
  'access-control-allow-headers': ['authorization', 'content-type', ...Object.values(requestHeaders)].join(', '),
  'access-control-max-age': '86400',
}

/** Whoever can't be asked to stop sends less at once. */
const maxBytesOfGuest = 4 * 1024 * 1024
const maxBytesOf = ({ maxBodyBytes = usualMaxBodyBytes }: RequestDescription, { user }: Caller) =>
  user ? maxBodyBytes : Math.min(maxBodyBytes, maxBytesOfGuest)

/** Of what is worked out at once: a few seconds at most. */
const maxSteps = 20_000_000

type Http = { Bindings: { incoming: IncomingMessage } }

interface Parts {
  runtime: Runtime
  accounts: Accounts
  acting: Acting
  commits: Commits
  sockets: Sockets
  faults: Faults
}

export function makeApp({ runtime, accounts, acting, commits, sockets, faults }: Parts): Hono<Http> {
  const app = new Hono<Http>({ strict: false })
  // On this machine it would only cost time.
  if (runtime.settings.isOpen) app.use(compress())
  const answerOnce = makeRecentAnswers()
  const routes = { ...areaRoutes, ...batchRoute(acting) } as Record<string, (call: RouteCall) => unknown>

  async function open(
    name: string,
    context: Context<Http>,
  ): Promise<{ call: AnyCall; path: Record<string, string | number> }> {
    await faults.meetRequest(name)
    const { incoming } = context.env
    const header = (key: string) => incoming.headers[key]?.toString()
    const token = tokenOf(incoming)
    const address = addressOf(incoming, runtime.settings)
    const caller = { ...(token && accounts.findCaller(token)), address }
    const headers = new Headers()
    const tell = sockets.tellFrom({ token, quietConnection: header(requestHeaders.quietConnection) }, headers)
    const [uuid, step = 0] = [header(requestHeaders.actionUuid), header(requestHeaders.actionStep)]
    let count = 0
    const nextUuid = () => uuid && `${uuid}/${step}/${count++}`
    const call: AnyCall = {
      name,
      runtime,
      database: runtime.database,
      caller,
      address,
      request: context.req.raw,
      headers,
      work: run => turns(runtime).measure(caller, () => withinEffort(maxSteps, run)),
      act: acting.actAs({ caller, tell }, nextUuid),
      write: acting.writeAs({ caller, tell }, nextUuid),
      tell,
    }
    for (const guard of guards) await guard(call)
    const path = Object.entries(context.req.param()).map(([key, value]) => [
      key,
      /^\d{1,15}$/.test(value) ? Number(value) : value,
    ])
    return { call, path: Object.fromEntries(path) }
  }

  /** What was read may not be on the disk yet, and a test may want the answer lost. */
  async function close(name: string): Promise<void> {
    await commits.settled()
    faults.meetAnswer(name)
  }

  async function answer(name: string, context: Context<Http>): Promise<Response> {
    const { call, path } = await open(name, context)
    const description = findRequest(name)
    if (!call.caller.user && !description?.isOpenToGuests) throw new TavrikError('UNAUTHENTICATED')
    const query = description?.query ? readQuery(context.req.url, description.query) : {}
    const hasBody = description && ('body' in description || 'anyBody' in description)
    const given = hasBody ? await readBody(context.env.incoming, maxBytesOf(description, call.caller)) : undefined
    const body = description?.body ? checked(given, description.body) : given
    const asked = { user: call.caller.user, path, query, body, ...call } as unknown as RouteCall
    await turns(runtime).wait(call.caller)
    const result = await call.work(() => routes[name]?.(asked))
    const { accept, 'accept-encoding': encodings = '' } = context.env.incoming.headers
    const recipient = { accept, encodings: runtime.settings.isOpen ? String(encodings) : undefined, work: call.work }
    const encoded = await encodeAnswer(result, recipient)
    await close(name)
    // Else browsers leave it on the disk, where it stays after its reader has signed out.
    call.headers.set('cache-control', 'no-store')
    for (const [key, value] of Object.entries(encoded.headers)) call.headers.set(key, value)
    // Nothing is told by an empty answer.
    return new Response(encoded.body, { status: encoded.body === null ? 204 : 200, headers: call.headers })
  }

  async function answerRaw(name: string, context: Context<Http>): Promise<Response> {
    const { call, path } = await open(name, context)
    const asked = { ...call, user: call.caller.user, path } as HttpCall
    await turns(runtime).wait(call.caller)
    const response = await call.work(() => (httpRoutes[name] as HttpRoutes[string])(asked))
    await close(name)
    for (const [key, value] of call.headers) response.headers.append(key, value)
    return response
  }

  app.options('/api/*', () => new Response(null, { status: 204, headers: admittance }))
  for (const name of [...Object.keys(routes), ...Object.keys(httpRoutes)].sort(literalsFirst)) {
    const [method = '', path = ''] = name.split(' ')
    const address = path.startsWith('/') ? path : apiPath + path.replace(/\/$/, '')
    app.on(method, address, context =>
      name in httpRoutes ? answerRaw(name, context) : answerOnce(context.env.incoming, () => answer(name, context)),
    )
  }
  app.get('/alive', () => new Response(null, { status: 204 }))
  app.all('/api/*', () => {
    throw new TavrikError('NOT_FOUND')
  })
  app.onError(async (thrown, context) => {
    // What the caller is told may rest on what is not saved yet, too.
    const failure = await commits.settled().then(
      () => thrown,
      (lost: Error) => lost,
    )
    if (thrown instanceof ConnectionCut) {
      context.env.incoming.socket.destroy()
      return new Response()
    }
    if (!(failure instanceof TavrikError)) log(`${context.req.method} ${routePath(context)}`, failure)
    const error = toKnown(failure).toRecord()
    const retryAfter = error.details?.[0]?.retryAfter
    return context.json({ error }, error.statusCode as 500, retryAfter ? { 'retry-after': retryAfter } : undefined)
  })
  return app
}

/** What went wrong inside is nobody's business, but for what whoever reads it can have set right. */
function toKnown(failure: Error): TavrikError {
  if (failure instanceof TavrikError) return failure
  if (!isDiskFull(failure)) return new TavrikError('UNKNOWN_ERROR')
  return new TavrikError('UNKNOWN_ERROR', 'There is no room left on the disk', undefined, [{ reason: 'diskFull' }])
}

/** `views/sort` is not the view named "sort". */
const literalsFirst = (one: string, other: string) => shapeOf(one).localeCompare(shapeOf(other))
const shapeOf = (name: string) => name.replace(/[^/]+/g, segment => (segment.startsWith(':') ? '1' : '0'))

/**
 * Pictures and downloads bear no header, so they have a cookie. It counts for reading only: other sites can make a
 * browser send it.
 */
function tokenOf({ headers, method }: IncomingMessage): string | undefined {
  if (headers.authorization) return headers.authorization.replace(/^Bearer /i, '')
  return method === 'GET' ? /(?:^|; )access_token=([^;]+)/.exec(headers.cookie ?? '')?.[1] : undefined
}
