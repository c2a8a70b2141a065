import { isPlainObject } from 'es-toolkit'
import { TavrikError } from '#shared/errors/errors'
import { type AnyCall, defineRoutes } from '../routes'
import type { Runtime } from '../runtime'
import { defineService } from '../service'
import { countAsking } from './count-asking'
import { fetchOutside } from './fetch-outside'
import { type PageHead, readPageHead } from './page-head'
import { writeSnippet } from './snippet'

async function loadHead(call: AnyCall, url: string): Promise<PageHead> {
  countAsking(call, 'link')
  const answer = await fetchOutside(call.runtime, url, {
    headers: { accept: 'text/html,*/*;q=0.5' },
    isBeginningEnough: true,
  })
  if (answer.status >= 300) throw new TavrikError('NOT_FOUND', 'There is nothing to show at this address.')
  return readPageHead(answer)
}

/** A page whose provider fails is still worth a link. */
async function findDescription(runtime: Runtime, address: string): Promise<Record<string, unknown> | undefined> {
  try {
    const { status, body } = await fetchOutside(runtime, address, { mostBytes: 100_000 })
    const described = JSON.parse(body.toString())
    return status === 200 && isPlainObject(described) ? described : undefined
  } catch {
    return undefined
  }
}

const maxKept = 500
const keptFor = 3_600_000
/** A text asks for its snippets each time that it is shown. The oldest stands first. */
const snippets = defineService(() => new Map<string, { html: string; until: number }>())

export default defineRoutes({
  async 'POST links/metadata'(call) {
    const { oembed: _, ...metadata } = await loadHead(call, call.body.url)
    return Object.values(metadata).some(Boolean) ? { metadata } : {}
  },
  async 'POST links/embed'(call) {
    const { url } = call.body
    const kept = snippets(call.runtime)
    const known = kept.get(url)
    if (known && known.until > Date.now()) return { html: known.html }
    const { title, oembed } = await loadHead(call, url)
    const html = writeSnippet(url, title, oembed ? await findDescription(call.runtime, oembed) : undefined)
    kept.delete(url)
    kept.set(url, { html, until: Date.now() + keptFor })
    if (kept.size > maxKept) kept.delete(kept.keys().next().value as string)
    return { html }
  },
})
