import { makeReaderApart, type ReaderThreadMessage } from '../../apart'

export interface ReadMail {
  subject: string
  /** Name and address, as far as they are given. */
  sender: { name: string; address: string }
  /** As a moment, unless it is none. */
  date: string | undefined
  /** Without markup, also of a mail that has nothing else. */
  text: string
  /** By which a mail that is sent again is known. */
  messageId: string | undefined
  attachments: { fileName: string; mimetype: string; content: Uint8Array }[]
}
export type FromMailThread = ReaderThreadMessage<ReadMail>

export const readMailApart = makeReaderApart<Uint8Array, ReadMail>({
  script: new URL(import.meta.url.endsWith('.ts') ? 'mails-from-source.mjs' : 'mails.js', import.meta.url),
  timeLimitMs: 20_000,
  tooMuch: 'This mail is too complex to be read.',
})
