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

/** Servers that start after this send their mails here. */
export async function receiveMails() {
  const mails: ReceivedMail[] = []
  const server = createServer(socket => converse(socket, mail => mails.push(read(mail))))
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

function converse(socket: Socket, receive: (mail: string) => void): void {
  const say = (line: string) => socket.write(`${line}\r\n`)
  let heard = ''
  let end = '\r\n'
  say('220 ready')
  socket.setEncoding('utf8').on('data', (text: string) => {
    heard += text
    for (let at = heard.indexOf(end); at >= 0; at = heard.indexOf(end)) {
      const said = heard.slice(0, at)
      heard = heard.slice(at + end.length)
      // A line that begins with a full stop has one more on its way.
      if (end !== '\r\n') receive(said.replaceAll('\r\n..', '\r\n.'))
      const isData = end === '\r\n' && said === 'DATA'
      end = isData ? '\r\n.\r\n' : '\r\n'
      say(isData ? '354 go on' : '250 fine')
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
      return new URL(/https?:\/\/\S+/.exec(plain)?.[0] ?? '')
    },
  }
}
