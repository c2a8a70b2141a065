/**
 * What a browser may do with the page, as headers: which scripts run in it, and who may show it inside another page.
 * Pictures, styles and frames of any site go on working.
 */
import { createHash } from 'node:crypto'
import { readFile, stat } from 'node:fs/promises'
import { outsideSettings } from '../links/settings'
import type { Runtime } from '../runtime'

// Bounded: both look at the page of whoever runs the server.
const inlineScripts = /<script(?: type="module")?>(.*?)<\/script>/gs
/**
 * What differs where the page is hosted: outside services are named in it by the addresses of their scripts.
 * Bounded: as above.
 */
const settingsOfPage = /<script id="tavrik-globals"[^>]*>(.*?)<\/script>/s

const hashOf = (script: string) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`

function findScriptSources(html: string, hosts: readonly string[]): string {
  const hashes = [...html.matchAll(inlineScripts)].map(([, script = '']) => hashOf(script))
  const services = settingsOfPage.exec(html)?.[1]?.match(/https:\/\/[^/"\s;,']+/g) ?? []
  return ["'self'", ...hashes, ...new Set([...services, ...hosts])].join(' ')
}

/** Read again when somebody has edited the page. */
function makeSourcesReader(file: string, hosts: readonly string[]): () => Promise<string> {
  let read: { at: number; sources: string } | undefined
  return async () => {
    const { mtimeMs } = await stat(file)
    if (read?.at !== mtimeMs) read = { at: mtimeMs, sources: findScriptSources(await readFile(file, 'utf8'), hosts) }
    return read.sources
  }
}

const teams = ['https://teams.microsoft.com', 'https://*.teams.microsoft.com', 'https://*.office.com']

/** Any other site may show what is published, and Teams what its members open there. */
function findFramers({ database }: Runtime, { pathname, searchParams }: URL): string {
  const [, kind, shortId = ''] = pathname.split('/')
  if (kind === 'msteams' || searchParams.get('iframesource') === 'msteams') return ["'self'", ...teams].join(' ')
  const isPublished =
    (kind === 'c' || kind === 'f') &&
    database.prepare('SELECT 1 FROM lists WHERE shortId = ? AND isPublic AND deprecated_at IS NULL').get(shortId)
  return isPublished ? '*' : "'self'"
}

export function makePagePolicy(runtime: Runtime, startPage: string): (url: URL) => Promise<string> {
  const readSources = makeSourcesReader(startPage, outsideSettings(runtime).scriptHosts)
  return async url =>
    [
      `script-src ${await readSources()}`,
      "worker-src 'self' blob:",
      "object-src 'none'",
      "base-uri 'self'",
      `frame-ancestors ${findFramers(runtime, url)}`,
    ].join('; ')
}
