import PostalMime, { type Address } from 'postal-mime'
import { TavrikError } from '#shared/errors/errors'
import { htmlToLines } from '../../elements/lines'
import type { ReadMail } from './mail-reader'

const maxAttachments = 50
/** In characters: as much as a text that comes by a request. */
const maxTextLength = 1_000_000
const maxSubjectLength = 1000

/** The database would cut a text there. */
const withoutZeros = (text: string) => text.replaceAll('\0', '')

const refuse = (why: string) => new TavrikError('BAD_REQUEST', why, why)

const mailboxOf = (address: Address | undefined) => {
  const [mailbox] = address?.group ?? (address ? [address] : [])
  return { name: withoutZeros(mailbox?.name ?? ''), address: withoutZeros(mailbox?.address ?? '') }
}

export async function readMail(bytes: Uint8Array): Promise<ReadMail> {
  const mail = await new PostalMime({ maxNestingDepth: 50, maxPartCount: 1000, maxForwardedAddresses: 1000 }).parse(
    bytes,
  )
  const { subject = '', from, sender, date, messageId, attachments } = mail
  const text = mail.text?.trim() || htmlToLines(mail.html ?? '')
  if (text.length > maxTextLength) throw refuse('The text of this mail is too long.')
  if (attachments.length > maxAttachments) throw refuse(`This mail has more than ${maxAttachments} attachments.`)
  const moment = Date.parse(date ?? '')
  // Years have four digits here, and no mail is older than that.
  const isKnown = moment >= 0 && moment < Date.UTC(9999, 0)
  return {
    subject: withoutZeros(subject).replace(/\s+/g, ' ').trim().slice(0, maxSubjectLength),
    sender: mailboxOf(from ?? sender),
    date: isKnown ? new Date(moment).toISOString() : undefined,
    text: withoutZeros(text).replace(/\r\n?/g, '\n'),
    messageId,
    attachments: attachments.map(({ filename, mimeType, content }) => ({
      fileName: filename ?? '',
      mimetype: mimeType,
      content: typeof content === 'string' ? new TextEncoder().encode(content) : new Uint8Array(content),
    })),
  }
}
