/** What a page says of itself. */
import { Parser } from 'htmlparser2'
import { isWebAddress, type LinkMetadata } from '#contract/links'
import type { OutsideAnswer } from './fetch-outside'

type Attributes = Readonly<Record<string, string | undefined>>
type Tag = 'meta' | 'link' | 'iframe'

/** The attributes of the tags that matter here, and the first title. */
function readMarkup(html: string): { tags: Record<Tag, Attributes[]>; title: string } {
  const tags: Record<Tag, Attributes[]> = { meta: [], link: [], iframe: [] }
  let title = ''
  let isInTitle = false
  const parser = new Parser({
    onopentag(name, attributes) {
      isInTitle = name === 'title' && title === ''
      if (Object.hasOwn(tags, name)) tags[name as Tag].push(attributes)
    },
    ontext(text) {
      if (isInTitle) title += text
    },
    onclosetag() {
      isInTitle = false
    },
  })
  parser.end(html)
  return { tags, title }
}
export const findTags = (html: string, name: Tag): Attributes[] => readMarkup(html).tags[name]

/** Complete, and only if it leads into the web. */
export function findAddress(written: unknown, base: string): string | undefined {
  const address =
    typeof written === 'string' && written && URL.canParse(written, base) ? new URL(written, base).href : ''
  return isWebAddress(address) ? address : undefined
}

function decode({ type, body }: OutsideAnswer): string {
  const [, charset] = /charset=["']?([\w-]+)/i.exec(`${type} ${body.toString('latin1', 0, 2048)}`) ?? []
  try {
    return new TextDecoder(charset).decode(body)
  } catch {
    return body.toString()
  }
}

const asLine = (text: string | undefined, length: number) =>
  text?.replace(/\s+/g, ' ').trim().slice(0, length) || undefined

export interface PageHead extends LinkMetadata {
  /** Where the page describes how it is embedded. */
  oembed?: string
}

export function readPageHead(answer: OutsideAnswer): PageHead {
  if (/^image\//i.test(answer.type)) return { image: answer.url }
  if (!/html/i.test(answer.type)) return {}
  const { tags, title } = readMarkup(decode(answer))
  const said = (...keys: string[]) =>
    keys.map(key => tags.meta.find(meta => (meta.property ?? meta.name)?.toLowerCase() === key)?.content).find(Boolean)
  return {
    title: asLine(said('og:title', 'twitter:title') ?? title, 300),
    description: asLine(said('og:description', 'twitter:description', 'description'), 1000),
    image: findAddress(said('og:image', 'twitter:image'), answer.url),
    oembed: findAddress(tags.link.find(({ type }) => type === 'application/json+oembed')?.href, answer.url),
  }
}
