/**
 * Sends what the server writes to people, by way of an outbox. Without an SMTP server each mail becomes a file, which any mail program
 * opens.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
import { log } from '../log'
import { defineService } from '../service'
import { installation } from './installation'
import type { Letter } from './letters'
import { openOutbox } from './outbox'

export interface Mail extends Letter {
  to: string
  /** The page on which its reader can end such mails. */
  unsubscribeAt?: string
}

export interface Mailer {
  /** Mails arrive at their readers. While they don't, nobody can be asked to click a link in one. */
  reachesPeople: boolean
  /** Resolves when the mail was taken over for delivery. It is delivered also after a restart, or when the mail server is back. */
  send(mail: Mail): Promise<void>
  /**
   * Writes and sends after the answer is out: how long that takes, and whether there is a mail at all, tells nobody
   * anything.
   */
  sendLater(write: () => Mail | undefined): void
  /** The mail server takes nothing at present. What may be out of date by then is better written later. */
  isHeldUp(): boolean
}

export const mailer = defineService((runtime): Mailer => {
  const settings = installation(runtime)
  const { smtp, sender } = settings
  const outbox = smtp ? openOutbox(runtime, smtp, settings) : undefined
  const putIntoFolder = intoFolder(join(runtime.folder, 'mails'))
  const send = async (mail: Mail) => (outbox ? outbox.add(mail) : putIntoFolder({ ...mail, from: sender }))

  const later = new Map<NodeJS.Timeout, () => Promise<void>>()
  // Those that wait when the server stops are kept for its next start.
  runtime.own(() => Promise.all([...later.values()].map(finish => finish())))
  return {
    reachesPeople: smtp !== undefined,
    isHeldUp: () => outbox?.isHeldUp() ?? false,
    send,
    sendLater(write) {
      const finish = async () => {
        clearTimeout(timer)
        later.delete(timer)
        try {
          const mail = write()
          if (mail) await send(mail)
        } catch (error) {
          log('A mail', error)
        }
      }
      const timer = setTimeout(finish, 50)
      later.set(timer, finish)
    },
  }
})

/** Begins with the server, so that wrong settings are told at once. */
export default mailer

function intoFolder(folder: string) {
  const transport = createTransport({ streamTransport: true, buffer: true })
  return async ({ from, to, subject, text, html }: Mail & { from: string }): Promise<void> => {
    // Whoever hands a link over copies it out of the file: no encoding breaks it into lines.
    const plain = `Content-Type: text/plain; charset=utf-8\r\nContent-Transfer-Encoding: 8bit\r\n\r\n${text}`
    const alternatives = [{ raw: plain }, { contentType: 'text/html; charset=utf-8', content: html }]
    const { message } = await transport.sendMail({ from, to, subject, alternatives })
    mkdirSync(folder, { recursive: true })
    // Links in mails open accounts: nobody else on this machine may read them.
    writeFileSync(
      join(folder, `${new Date().toISOString().replaceAll(':', '-')} ${randomUUID().slice(0, 8)}.eml`),
      message as Buffer,
      { mode: 0o600 },
    )
  }
}
