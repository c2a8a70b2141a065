/** What a page says of itself. It comes from anybody: no pattern here takes longer than the text is. */
import { isWebAddress, type LinkMetadata } from '#contract/links'
import type { OutsideAnswer } from './fetch-outside'

const named = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    nbsp: ' ',
    ndash: '–',
    mdash: '—',
    hellip: '…',
    lsquo: '‘',
    rsquo: '’',
    middot: '·',
  }),
)
for (const letter of 'aouAOU') named.set(`${letter}uml`, `${letter}\u0308`.normalize())
named.set('szlig', 'ß')

const withoutEntities = (text: string): string =>
  text.replace(/&(#?)(\w{1,8});/g, (entity, isNumber: string, name: string) => {
    const point = isNumber ? Number(name.replace(/^x/i, '0x')) : 0
    return point > 0 && point <= 0x10ffff ? String.fromCodePoint(point) : (named.get(name) ?? entity)
  })

type Attributes = Record<string, string | undefined>
export function findTags(html: string, name: 'meta' | 'link' | 'iframe'): Attributes[] {
  return [...html.matchAll(new RegExp(`<${name}(\\s[^<]*)`, 'gi'))].map(([, rest = '']) => {
    const attributes: Attributes = Object.create(null)
    for (const [found, key = '', ...values] of rest.matchAll(
      /\s([\w:-]{1,40}) ?= ?(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))|>/g,
    )) {
      if (found === '>') break
      attributes[key.toLowerCase()] ??= withoutEntities(values.join(''))
    }
    return attributes
  })
}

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
  const html = decode(answer)
  const metas = findTags(html, 'meta')
  const said = (...keys: string[]) =>
    keys.map(key => metas.find(meta => (meta.property ?? meta.name)?.toLowerCase() === key)?.content).find(Boolean)
  const title = withoutEntities(/<title[^<>]*>([^<]*)/i.exec(html)?.[1] ?? '')
  return {
    title: asLine(said('og:title', 'twitter:title') ?? title, 300),
    description: asLine(said('og:description', 'twitter:description', 'description'), 1000),
    image: findAddress(said('og:image', 'twitter:image'), answer.url),
    oembed: findAddress(
      findTags(html, 'link').find(({ type }) => type === 'application/json+oembed')?.href,
      answer.url,
    ),
  }
}
