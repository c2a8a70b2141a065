/** Addresses as texts: finding, completing and splitting them. Knows nothing of this app. */
import { isSafeAddress } from '../text/links'

const scheme = /(?<![a-z])[a-z]+:\/\//i

/** What somebody typed or pasted, as an address. One that would run in this page becomes the empty text. */
export function normalizeUrl<Text extends string | null | undefined>(url: Text): Text | string {
  if (!url) return url
  const start = url.search(scheme)
  if (start < 0) return url.startsWith('/') ? url : `https://${url}`
  return isSafeAddress(url.slice(start)) ? url.slice(start) : ''
}

export interface ParsedUrl {
  url: string
  /** With its colon. */
  protocol: string
  host: string
  hostname: string
  port: string
  pathname: string
  search: string
  params: Record<string, string>
  hash: string
}

const urlParts =
  /^(?:([a-z][a-z\d+.-]*:)?\/\/(?:[^\s/?#]*@)?(\[[\da-f:.]+\]|[^\s:/?#]*)(?::(\d+))?)?(\/[^?#]*)?(\?[^#]*)?(#.*)?$/i

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Takes whole addresses, and those that begin with their path. */
export function parseUrl(url: string): ParsedUrl | null {
  const found = urlParts.exec(url.trim())
  if (!found?.[0]) return null
  const [, protocol = '', hostname = '', port = '', pathname = '', search = '', hash = ''] = found
  // The names come from strangers.
  const params: Record<string, string> = Object.create(null)
  for (const part of search.slice(1).split('&').filter(Boolean)) {
    const [name = '', ...value] = part.split('=')
    params[name] = decode(value.join('='))
  }
  return {
    url,
    protocol,
    host: port ? `${hostname}:${port}` : hostname,
    hostname,
    port,
    pathname,
    search,
    params,
    hash,
  }
}

const letter = 'a-z\\u00a1-\\uffff'
const hostName = `(?:[${letter}\\d_-]+\\.)+(?:xn--[a-z\\d-]+|[${letter}]{2,})`
const ipNumber = '(?:25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]?\\d)'

/** The source of a pattern that finds addresses in a text. It never finds one that would run in this page. */
export function getURLRegExpString({ httpOnly = false, allowLocalhost = true, allowIps = true } = {}): string {
  const schemes = httpOnly ? 'https?' : '(?<![a-z])(?![a-z]*script:|data:|blob:)[a-z]+'
  const hosts = [hostName, allowLocalhost && 'localhost', allowIps && `${ipNumber}(?:\\.${ipNumber}){3}`]
    .filter(Boolean)
    .join('|')
  return `(?:${schemes}://|www\\.)(?:[^\\s/@]+@)?(?:${hosts})(?::\\d{2,5})?(?:[/?#][^\\s)\\]"]*)?`
}

export const isValidUrl = (text: string): boolean => new RegExp(`^${getURLRegExpString()}$`, 'i').test(text.trim())

/** With its question mark, or empty when there is nothing to say. */
export function stringifyQuery(values: Readonly<Record<string, string | number | boolean | null | undefined>>): string {
  const parts = Object.entries(values).flatMap(([name, value]) =>
    value == null ? [] : `${encodeURIComponent(name)}=${encodeURIComponent(value)}`,
  )
  return parts.length ? `?${parts.join('&')}` : ''
}

/** What follows the name of a kind of record in a path: "abc" for "files" in "/api/v1/files/abc/convert". */
export function getResourceIdFromUrl({ url, resource }: { url: string; resource: string }): string | undefined {
  const segments = parseUrl(url)?.pathname.split('/') ?? []
  const id = segments.includes(resource) && segments[segments.indexOf(resource) + 1]
  return id ? decode(id) : undefined
}
