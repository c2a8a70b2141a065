/**
 * Texts as markup: cut, with marked words, with links. What comes out enters the page through `<Html>`, like all
 * markup.
 */
import { escapeRegExp, uniq } from 'es-toolkit'
import { textEllipsis } from '#shared/formats/entries'
import { mentionUsernameRegex } from '#shared/formats/usernames'
import { escapeHtml, unescapeHtml } from '#shared/text/escape'
import { shorten } from '#shared/text/shorten'
import { getURLRegExpString } from '../addresses/urls'
import { linkTo } from '../text/links'

type Text = string | null | undefined
interface Escaping {
  htmlIsAlreadyEscaped?: boolean
}
const asHtml = (text: Text, { htmlIsAlreadyEscaped }: Escaping): string =>
  htmlIsAlreadyEscaped === true ? (text ?? '') : escapeHtml(text)

/** Its text is at most `limit` characters long, the ellipsis among them. What stays keeps its markup. */
export function shortenHtml(html: Text, limit?: number): string {
  const length = Number.isFinite(limit) ? (limit as number) : 500
  // A document that is never shown runs and fetches nothing.
  const { body } = new DOMParser().parseFromString(`<body>${html ?? ''}`, 'text/html')
  if (lengthOf(body) > length) cut(body, length)
  return body.innerHTML
}

const lengthOf = (node: Node): number => (node instanceof Comment ? 0 : (node.textContent?.length ?? 0))

function cut(node: Node, length: number): void {
  let excess = lengthOf(node) - length
  for (const child of [...node.childNodes].reverse()) {
    const own = lengthOf(child)
    if (own > excess) {
      if (child instanceof Text) child.data = shorten(`${child.data} `, own - excess)
      else cut(child, own - excess)
      return
    }
    child.remove()
    excess -= own
  }
}

const [wordsAround, longestExcerpt] = [10, 200]

/**
 * Marks the terms, whatever their case. With `truncateAroundTerms` only some words around the first place of each stay.
 */
export function highlightMultiple(
  given: Text,
  oneOrMoreTerms: Text | readonly Text[],
  { truncateAroundTerms, ...escaping }: Escaping & { truncateAroundTerms?: boolean } = {},
): string {
  const html = asHtml(given, escaping)
  const terms = uniq([oneOrMoreTerms].flat().map(escapeHtml)).filter(Boolean).map(escapeRegExp)
  // Tags and character references are passed over whole, so that no mark tears them apart.
  const patternOf = (terms: readonly string[]) => new RegExp(`<[^>]*>|(${terms.join('|')})|&#?\\w+;`, 'gi')
  const mark = (piece: string) =>
    piece.replace(patternOf(terms), (found, term) =>
      term ? `<span class="tavrik-highlight-match">${term}</span>` : found,
    )
  if (!truncateAroundTerms) return terms.length ? mark(html) : html

  const windows = terms.flatMap(term => {
    const found = [...html.matchAll(patternOf([term]))].find(([, term]) => term)
    return found
      ? [{ from: findBlank(html, found.index, -1), to: findBlank(html, found.index + found[0].length, 1) + 1 }]
      : []
  })
  if (!windows.length) return shorten(html, longestExcerpt).replace(/&#?\w*(?=…$)/, '')
  let [excerpt, reached] = ['', 0]
  for (const { from, to } of windows.toSorted((a, b) => a.from - b.from)) {
    if (to <= reached) continue
    excerpt += (from > reached ? textEllipsis : '') + mark(html.slice(Math.max(from, reached), to))
    reached = to
  }
  return excerpt + (reached < html.length ? textEllipsis : '')
}

/** The blank behind so many words in this direction, or the end of the text. */
function findBlank(text: string, start: number, step: 1 | -1): number {
  let blanks = 0
  for (let at = start; at >= 0 && at < text.length; at += step)
    if (' \t'.includes(text.charAt(at)) && ++blanks > wordsAround) return at
  return step > 0 ? text.length : 0
}

interface Linking extends Escaping {
  /** That of `TavrikUrlService` keeps addresses of this app in their tab. */
  getAttributesForLink?: (link: { url: string }) => { href?: string; target?: string }
}

const emailAddresses = /(?<![\w.%+-])[\w.%+-]+@(?:[a-z\d-]+\.)+[a-z]{2,}/gi
const phoneNumber = /(?<=^|\s)\+(?:\d ?){6,14}\d(?=\s|$)(?![^<]*>)/
const quoted = (value: string) => `"${escapeHtml(value).replaceAll('"', '&quot;')}"`

const sentenceMarks = '.,:;!?…'
/** An address as `getURLRegExpString` finds it in a text, plain or escaped, without what only ends the sentence there. */
export function trimFoundUrl(found: string): string {
  const [address = ''] = found.split(/&[lg]t;|[<>]/, 1)
  let end = address.length
  while (sentenceMarks.includes(address.charAt(end - 1)) && !address.endsWith('&amp;', end)) end--
  return address.slice(0, end)
}

/**
 * Web and e-mail addresses become links, and the first phone number. What stands before a tag is left alone: it may be
 * part of it.
 */
export function replaceUrlsWithLinks(
  text: Text,
  { getAttributesForLink = ({ url }) => linkTo(url), ...escaping }: Linking = {},
): string {
  if (typeof text !== 'string') return ''
  const behindTags = (html: string, pattern: RegExp, link: (found: string) => string) => {
    const start = Math.max(html.lastIndexOf('<'), html.lastIndexOf('>')) + 1
    return html.slice(0, start) + html.slice(start).replace(pattern, link)
  }
  const withAddresses = behindTags(
    asHtml(text, escaping),
    new RegExp(`(?:(?<![a-z])[a-z]+:)?${getURLRegExpString()}`, 'gi'),
    found => {
      const address = trimFoundUrl(found)
      const { href, target } = getAttributesForLink({ url: unescapeHtml(address).replace(/^www\./i, 'https://$&') })
      if (!href) return found
      const link = `<a href=${quoted(href)} rel="noreferrer"${target ? ` target=${quoted(target)}` : ''}>${address}</a>`
      return link + found.slice(address.length)
    },
  )
  const withEmails = behindTags(
    withAddresses,
    emailAddresses,
    found => `<a href=${quoted(`mailto:${found}`)}>${found}</a>`,
  )
  return withEmails.replace(phoneNumber, found => `<a href="tel:${found}">${found}</a>`)
}

export const highlightMentions = (text: Text, escaping: Escaping = {}): string =>
  asHtml(text, escaping).replace(
    mentionUsernameRegex,
    (found, mention: string) => `${found.slice(0, -mention.length)}<b>${mention}</b>`,
  )
