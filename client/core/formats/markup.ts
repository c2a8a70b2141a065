/** Texts as markup, with links and mentions. What comes out enters the page through `<Html>`, like all markup. */
import { mentionUsernameRegex } from '#shared/formats/usernames'
import { escapeHtml, unescapeHtml } from '#shared/text/escape'
import { getURLRegExpString } from '../addresses/urls'
import { linkTo } from '../text/links'

type Text = string | null | undefined
interface Escaping {
  htmlIsAlreadyEscaped?: boolean
}
const asHtml = (text: Text, { htmlIsAlreadyEscaped }: Escaping): string =>
  htmlIsAlreadyEscaped === true ? (text ?? '') : escapeHtml(text)

interface Linking extends Escaping {
  /** That of `TavrikUrlService` keeps addresses of this app in their tab. */
  getAttributesForLink?: (link: { url: string }) => { href?: string; target?: string }
}

/**
 * Letters of all languages, and an apostrophe as in "kate.o'brien": half an address is that of a stranger. In French one stands
 * before an address, too.
 */
const emailAddresses =
  /(?<![\p{L}\p{N}_.%+-])(?:(?!(?:[cdjlmnst]|\p{L}{0,6}qu)['’])[\p{L}\p{N}_.%+-]+['’])?[\p{L}\p{N}_.%+-]+@(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}/giu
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
