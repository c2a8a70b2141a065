/**
 * The one way from this server to an address that somebody else has named. It reaches the internet only: a name is
 * judged by the addresses that the connection then uses, and each redirect anew. Answers are limited in size and time.
 */
import { lookup } from 'node:dns'
import { once } from 'node:events'
import { type IncomingMessage, request as requestPlainly } from 'node:http'
import { request as requestSecurely } from 'node:https'
import { BlockList, isIP, type LookupFunction } from 'node:net'
import { TavrikError } from '#shared/errors/errors'
import type { Runtime } from '../runtime'
import { defineService } from '../service'
import { outsideSettings } from './settings'

export interface OutsideRequest {
  /** Only GET follows redirects. */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** They don't go along to another origin. */
  headers?: Record<string, string>
  body?: string
  mostBytes?: number
  /** Of a longer answer the beginning will do. */
  isBeginningEnough?: boolean
  /** Milliseconds, for all of it. */
  timeout?: number
}
export interface OutsideAnswer {
  status: number
  /** Where the redirects ended. */
  url: string
  /** The header `Content-Type`. */
  type: string
  /** The header `Retry-After`. */
  retryAfter?: string
  body: Buffer
}

const maxRedirects = 5

function networks(family: 'ipv4' | 'ipv6', written: string): BlockList {
  const list = new BlockList()
  for (const [address = '', bits] of written.split(/\s+/).map(network => network.split('/')))
    list.addSubnet(address, Number(bits), family)
  return list
}
const reserved = networks(
  'ipv4',
  `0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.0.0.0/24 192.0.2.0/24 192.88.99.0/24 192.168.0.0/16
  198.18.0.0/15 198.51.100.0/24 203.0.113.0/24 224.0.0.0/3`,
)
const worldwide = networks('ipv6', '2000::/3')
/** Tunnels, which may end at any address of the older kind, and examples. */
const reservedInWorldwide = networks('ipv6', '2001::/23 2001:db8::/32 2002::/16 3fff::/20')

export const isPublicAddress = (address: string): boolean =>
  isIP(address) === 4
    ? !reserved.check(address, 'ipv4')
    : worldwide.check(address, 'ipv6') && !reservedInWorldwide.check(address, 'ipv6')

/** The same for a private name and an unknown one: nobody learns which names the own network has. */
const makeUnreachable = () =>
  new TavrikError('BAD_REQUEST', 'This address can’t be reached.', 'This address can’t be reached.')

const lookUpPublic: LookupFunction = (name, options, answer) =>
  lookup(name, { ...options, all: true }, (error, found) => {
    const [first] = found ?? []
    if (error || !first || !found.every(({ address }) => isPublicAddress(address))) answer(makeUnreachable(), '', 0)
    else if (options.all) answer(null, found)
    else answer(null, first.address, first.family)
  })

const stopping = defineService(runtime => {
  const stop = new AbortController()
  const underWay = new Set<AbortController>()
  runtime.own(() => {
    for (const each of [stop, ...underWay]) each.abort()
  })
  return { stop, underWay }
})

async function send(
  runtime: Runtime,
  url: URL,
  { method, headers, body }: OutsideRequest,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  const host = url.hostname.replace(/^\[|\]$/g, '')
  const isAllowed = outsideSettings(runtime).privateHosts.some(allowed => allowed === '*' || allowed === host)
  // Nobody looks up what is an address already.
  if (!['http:', 'https:'].includes(url.protocol) || (!isAllowed && isIP(host) && !isPublicAddress(host)))
    throw makeUnreachable()
  const options = {
    method,
    headers: { 'user-agent': 'Tavrik', ...headers },
    lookup: isAllowed ? undefined : lookUpPublic,
    agent: false,
    signal,
  }
  const request = (url.protocol === 'https:' ? requestSecurely : requestPlainly)(url, options)
  // What fails after the answer has begun is told by the answer.
  request.on('error', () => {}).end(body)
  // A receiver that changes the protocol hangs up without an answer and without an error.
  const closed = once(request, 'close').then(() => Promise.reject(makeUnreachable()))
  const [response] = await Promise.race([once(request, 'response'), closed])
  return response
}

async function read(
  response: IncomingMessage,
  { mostBytes = 1024 * 1024, isBeginningEnough }: OutsideRequest,
): Promise<Buffer> {
  const pieces: Buffer[] = []
  let length = 0
  for await (const piece of response) {
    pieces.push(piece)
    length += piece.length
    if (length <= mostBytes) continue
    if (isBeginningEnough) break
    throw new TavrikError('BAD_REQUEST', `The answer has more than ${mostBytes} bytes.`)
  }
  return Buffer.concat(pieces).subarray(0, mostBytes)
}

/** Resolves with any status. Rejects with BAD_REQUEST or TIMEOUT, never with the address in the message. */
export async function fetchOutside(
  runtime: Runtime,
  address: string,
  given: OutsideRequest = {},
): Promise<OutsideAnswer> {
  const { method = 'GET', timeout = 10_000 } = given
  const { stop, underWay } = stopping(runtime)
  const own = new AbortController()
  const timer = setTimeout(() => own.abort(), timeout)
  underWay.add(own)
  try {
    stop.signal.throwIfAborted()
    const first = new URL(address)
    for (let count = 0, url = first; count <= maxRedirects; count++) {
      const response = await send(runtime, url, url.origin === first.origin ? given : { method }, own.signal)
      const { statusCode: status = 0, headers } = response
      const next = method === 'GET' && status >= 300 && status < 400 && headers.location
      if (!next) {
        const { 'content-type': type = '', 'retry-after': retryAfter } = headers
        return { status, url: url.href, type, retryAfter, body: await read(response, given) }
      }
      response.destroy()
      url = new URL(next, url)
    }
    throw makeUnreachable()
  } catch (error) {
    if (own.signal.aborted) throw new TavrikError('TIMEOUT', 'This address did not answer in time.')
    throw error instanceof TavrikError ? error : makeUnreachable()
  } finally {
    clearTimeout(timer)
    underWay.delete(own)
  }
}
