import { Parser } from 'htmlparser2'
import PostalMime, { type Address } from 'postal-mime'
import { TavrikError } from '#shared/errors/errors'
import type { ReadMail } from './mail-reader'

const mostAttachments = 50
/** In characters: as much as a text that comes by a request. */
const longestText = 1_000_000
const longestSubject = 1000

const refuse = (why: string) => new TavrikError('BAD_REQUEST', why, why)

const unseen = new Set(['head', 'script', 'style', 'template', 'title'])
const blocks = new Set(
  'address article aside blockquote div dl dt dd figure footer form h1 h2 h3 h4 h5 h6 header hr li main ol p pre section table tr ul'.split(
    ' ',
  ),
)

/** The words of a mail that has no plain part, in their lines, with the addresses of its links. */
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

const mailboxOf = (address: Address | undefined) => {
  const [mailbox] = address?.group ?? (address ? [address] : [])
  return { name: mailbox?.name ?? '', address: mailbox?.address ?? '' }
}

export async function readMail(bytes: Uint8Array): Promise<ReadMail> {
  const mail = await new PostalMime({ maxNestingDepth: 50, maxPartCount: 1000, maxForwardedAddresses: 1000 }).parse(
    bytes,
  )
  const { subject = '', from, sender, date, messageId, attachments } = mail
  const text = mail.text?.trim() || htmlToLines(mail.html ?? '')
  if (text.length > longestText) throw refuse('The text of this mail is too long.')
  if (attachments.length > mostAttachments) throw refuse(`This mail has more than ${mostAttachments} attachments.`)
  const moment = Date.parse(date ?? '')
  return {
    subject: subject.replace(/\s+/g, ' ').trim().slice(0, longestSubject),
    sender: mailboxOf(from ?? sender),
    date: Number.isNaN(moment) ? undefined : new Date(moment).toISOString(),
    text: text.replace(/\r\n?/g, '\n'),
    messageId,
    attachments: attachments.map(({ filename, mimeType, content }) => ({
      fileName: filename ?? '',
      mimetype: mimeType,
      content: typeof content === 'string' ? new TextEncoder().encode(content) : new Uint8Array(content as ArrayBuffer),
    })),
  }
}
