/**
 * Sends what the server writes to people. Without an SMTP server each mail becomes a file, which any mail program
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

export interface Mail extends Letter {
  to: string
}

export interface Mailer {
  /** Mails arrive at their readers. While they don't, nobody can be asked to click a link in one. */
  reachesPeople: boolean
  /** Resolves when the mail was taken over for delivery. */
  send(mail: Mail): Promise<void>
  /**
   * Writes and sends after the answer is out: how long that takes, and whether there is a mail at all, tells nobody
   * anything.
   */
  sendLater(write: () => Mail | undefined): void
}

export const mailer = defineService((runtime): Mailer => {
  const { smtp, sender } = installation(runtime)
  const deliver = smtp ? overNetwork(smtp) : intoFolder(join(runtime.folder, 'mails'))
  const waiting = new Set<NodeJS.Timeout>()
  runtime.own(() => waiting.forEach(clearTimeout))

  const send = ({ to, subject, text, html }: Mail) => deliver({ from: sender, to, subject, text, html })
  return {
    reachesPeople: smtp !== undefined,
    send,
    sendLater(write) {
      const timer = setTimeout(async () => {
        waiting.delete(timer)
        try {
          const mail = write()
          if (mail) await send(mail)
        } catch (error) {
          log('A mail', error)
        }
      }, 50)
      waiting.add(timer)
    },
  }
})

/** Begins with the server, so that wrong settings are told at once. */
export default mailer

type Deliver = (mail: { from: string; to: string; subject: string; text: string; html: string }) => Promise<void>

function overNetwork(smtp: string): Deliver {
  const transport = createTransport(smtp)
  return async mail => void (await transport.sendMail(mail))
}

function intoFolder(folder: string): Deliver {
  const transport = createTransport({ streamTransport: true, buffer: true })
  return async mail => {
    const { message } = await transport.sendMail(mail)
    mkdirSync(folder, { recursive: true })
    // Links in mails open accounts: nobody else on this machine may read them.
    writeFileSync(
      join(folder, `${new Date().toISOString().replaceAll(':', '-')} ${randomUUID().slice(0, 8)}.eml`),
      message as Buffer,
      { mode: 0o600 },
    )
  }
}
