/** A mail server for tests: takes every mail, and gives what people would read. */
import { once } from 'node:events'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { onTestFinished, vi } from 'vitest'

export interface ReceivedMail {
  to: string
  subject: string
  text: string
  /** Where the mail leads. */
  link: URL
}

/** What it says to a line in the place of "250 fine". To whoever connects it says 220, asked with an empty line. */
export type Refuse = (line: string, connections: number) => string | undefined

/** Servers that start after this send their mails here. */
export async function receiveMails(refuse: Refuse = () => undefined) {
  const mails: ReceivedMail[] = []
  let connections = 0
  const server = createServer(socket => {
    connections++
    socket.on('close', () => connections--).on('error', () => {})
    converse(
      socket,
      mail => mails.push(read(mail)),
      line => refuse(line, connections),
    )
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  vi.stubEnv('TAVRIK_SMTP', `smtp://127.0.0.1:${(server.address() as AddressInfo).port}`)
  vi.stubEnv('TAVRIK_ADDRESS', 'https://tavrik.example.org')
  onTestFinished(() => void vi.unstubAllEnvs())
  return {
    mails,
    /** Waits for the next mail, whoever it is for. */
    next: () => vi.waitUntil(() => mails.shift(), { timeout: 60_000, interval: 10 }),
  }
}

function converse(socket: Socket, receive: (mail: string) => void, refuse: (line: string) => string | undefined): void {
  const say = (line: string) => socket.write(`${line}\r\n`)
  let heard = ''
  let end = '\r\n'
  const refusal = refuse('')
  if (refusal) {
    socket.end(`${refusal}\r\n`)
    return
  }
  say('220 ready')
  socket.setEncoding('utf8').on('data', (text: string) => {
    heard += text
    for (let at = heard.indexOf(end); at >= 0; at = heard.indexOf(end)) {
      const said = heard.slice(0, at)
      heard = heard.slice(at + end.length)
      // A line that begins with a full stop has one more on its way.
      const isMail = end !== '\r\n'
      if (isMail) receive(said.replaceAll('\r\n..', '\r\n.'))
      const isData = !isMail && said === 'DATA'
      end = isData ? '\r\n.\r\n' : '\r\n'
      say((!isMail && refuse(said)) || (isData ? '354 go on' : '250 fine'))
    }
  })
}

function read(mail: string): ReceivedMail {
  const words = mail.replace(/=\?UTF-8\?Q\?(.*?)\?=/g, (_, word: string) => word.replaceAll('_', ' '))
  const plain = words
    .replace(/=\r\n/g, '')
    .replace(/((?:=[0-9A-F]{2})+)/g, bytes => Buffer.from(bytes.replaceAll('=', ''), 'hex').toString())
  const header = (name: string) => new RegExp(`^${name}: (.*)$`, 'im').exec(plain)?.[1]?.trim() ?? ''
  return {
    to: header('to'),
    subject: header('subject'),
    text: plain,
    // Not every mail leads somewhere.
    get link() {
      return new URL(/https?:\/\/\S+/.exec(plain.slice(plain.indexOf('\r\n\r\n')))?.[0] ?? '')
    },
  }
}
