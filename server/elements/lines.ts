/** Plain texts from outside in fields of either form, and the other way round. */
import { escape as escapeHtml } from 'es-toolkit'
import { Parser } from 'htmlparser2'
import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toValue } from '#shared/entries/rules'

const unseen = new Set(['head', 'script', 'style', 'template', 'title'])
const blocks = new Set(
  'address article aside blockquote div dl dt dd figure footer form h1 h2 h3 h4 h5 h6 header hr li main ol p pre section table tr ul'.split(
    ' ',
  ),
)

/** The words of HTML from outside, in their lines, with the addresses of its links. */
export function htmlToLines(html: string): string {
  const pieces: string[] = []
  const links: { address: string; from: number }[] = []
  let hidden = 0
  const parser = new Parser({
    onopentag(name, { href = '' }) {
      if (unseen.has(name)) hidden++
      if (blocks.has(name) || name === 'br') pieces.push('\n')
      if (name === 'li') pieces.push('- ')
      if (name === 'td' || name === 'th') pieces.push(' ')
      if (name === 'a') links.push({ address: /^https?:/i.test(href) ? href : '', from: pieces.length })
    },
    ontext(text) {
      if (!hidden) pieces.push(text.replace(/\s+/g, ' '))
    },
    onclosetag(name) {
      if (unseen.has(name)) hidden--
      if (blocks.has(name)) pieces.push('\n')
      const link = name === 'a' ? links.pop() : undefined
      if (link?.address && !pieces.slice(link.from).join('').includes(link.address)) pieces.push(` (${link.address})`)
    },
  })
  parser.end(html)
  return pieces
    .join('')
    .split('\n')
    .map(line => line.trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

const address = /https?:\/\/[^\s<>"]*[^\s<>".,;:!?)\]]/g
/** Plain lines as the editor writes them. */
export function linesToHtml(text: string): string {
  const link = (line: string) => escapeHtml(line).replace(address, found => `<a href="${found}">${found}</a>`)
  return text
    .split(/\n{2,}/)
    .map(paragraph => `<p>${paragraph.split('\n').map(link).join('<br>')}</p>`)
    .join('')
}

/** A plain text, in the form that the field has. */
export const writeLines = ({ uuid, businessData }: ListElement, text: string): EntryValues =>
  businessData?.textType === 'html'
    ? { ...toValue(`${uuid}_text`, linesToHtml(text)), ...toValue(`${uuid}_textType`, 'html') }
    : toValue(`${uuid}_text`, text)
