/**
 * Receives mails to lists. Only those with an address that a list has given out come further than their envelope; whoever
 * sends another one learns why it was refused.
 */
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { SMTPServer, type SMTPServerDataStream } from 'smtp-server'
import { TavrikError } from '#shared/errors/errors'
import { limits } from '../../limits/limits'
import { log } from '../../log'
import { defineService } from '../../service'
import { addEntryOfMail } from './add-entry'
import { readMailApart } from './mail-reader'
import { getRecipient } from './recipients'
import { incomingMailSettings } from './settings'

/** With its attachments, as they are written in mails: a third larger than the files. */
const maxMailBytes = 25 * 1024 * 1024
const maxRefused = 10

/** What goes wrong here, and what comes too often, is no fault of the mail: its sender's server tries again for days. */
function toReply(error: unknown): Error & { responseCode: number } {
  const isKnown = error instanceof TavrikError && error.key !== 'UNKNOWN_ERROR'
  const isFinal = isKnown && error.key !== 'API_LIMIT_EXCEEDED'
  if (!isKnown) log('A mail to a list', error)
  const reply = new Error(isKnown ? error.description : 'This server is in trouble, please try again later')
  return Object.assign(reply, { responseCode: isFinal ? 550 : 451 })
}

async function readAll(stream: SMTPServerDataStream): Promise<Buffer> {
  const pieces: Buffer[] = []
  // Read to its end, else nobody hears the answer.
  for await (const piece of stream) if (!stream.sizeExceeded) pieces.push(piece)
  if (stream.sizeExceeded) {
    const why = `This mail is too large: at most ${maxMailBytes / 1024 / 1024} MB fit, with its attachments`
    throw Object.assign(new TavrikError('BAD_REQUEST', why, why))
  }
  return Buffer.concat(pieces)
}

/** Undefined where no mails are received. */
export const mailReceiver = defineService(runtime => {
  const settings = incomingMailSettings(runtime)
  if (!settings) return undefined
  const {
    database,
    settings: { secure },
  } = runtime
  const { domain } = settings
  const refused = new Map<string, number>()

  const server = new SMTPServer({
    name: domain,
    banner: 'Mails to lists',
    // A certificate that everybody has protects nothing.
    ...(secure ? { cert: readFileSync(secure.cert), key: readFileSync(secure.key) } : { hideSTARTTLS: true }),
    disabledCommands: secure ? ['AUTH'] : ['AUTH', 'STARTTLS'],
    authOptional: true,
    disableReverseLookup: true,
    size: maxMailBytes,
    maxClients: 20,
    maxRecipients: 20,
    socketTimeout: 60_000,
    closeTimeout: 1000,
    onRcptTo({ address }, session, answer) {
      try {
        const { list } = getRecipient(database, address, domain)
        limits(runtime).count('mailToList', `${list.id}`)
        answer()
      } catch (error) {
        const count = (refused.get(session.id) ?? 0) + 1
        refused.set(session.id, count)
        answer(
          count > maxRefused
            ? Object.assign(new Error('Too many wrong addresses'), { responseCode: 421 })
            : toReply(error),
        )
      }
    },
    onData(stream, { envelope }, answer) {
      readAll(stream)
        .then(bytes => readMailApart(bytes))
        .then(async mail => {
          // Somebody may have changed the address while the mail was on its way.
          for (const { address } of envelope.rcptTo)
            await addEntryOfMail(runtime, getRecipient(database, address, domain), mail)
        })
        .then(
          () => answer(null, 'The entry is in the list'),
          error => answer(toReply(error)),
        )
    },
    onClose: ({ id }) => void refused.delete(id),
  })
  // Senders that hang up in the middle are nobody's fault.
  server.on('error', (error: NodeJS.ErrnoException) => {
    if (error.syscall === 'listen') log(`Mails can't be received at port ${settings.port}`, error)
  })
  server.listen(settings.port, settings.host)
  runtime.own(() => new Promise<void>(resolve => server.close(resolve)))
  return {
    domain,
    async getPort(): Promise<number> {
      if (!server.server.listening) await once(server.server, 'listening')
      return (server.server.address() as AddressInfo).port
    },
  }
})
export default mailReceiver
