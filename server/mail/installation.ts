/** Where people reach this server, and how it sends mails: see `setup.ts`. Nothing in here has a built-in secret. */
import { SetupError } from '../log'
import { defineService } from '../service'
import { defineSetup } from '../setup'

export interface Installation {
  /** TAVRIK_ADDRESS: where people reach the server, as `https://tavrik.example.org`. Links in mails begin with it. */
  address?: string
  /**
   * TAVRIK_SMTP: the server that sends mails, as `smtps://name:password@mail.example.org`. Without it they lie as files
   * in the data folder.
   */
  smtp?: string
  /** TAVRIK_SENDER: from whom mails come, as `Tavrik <tavrik@example.org>`. */
  sender: string
  /** TAVRIK_STORAGE: how many gigabytes of files one person may bring. 20 where nobody says so. */
  maxBytesPerPerson: number
}

const openSetup = defineSetup('address', 'smtp', 'sender', 'storage')

export const installation = defineService(({ folder }): Installation => readInstallation(folder))

export function readInstallation(...where: Parameters<typeof openSetup>): Installation {
  const read = openSetup(...where)
  const address = read('address')?.replace(/(?<!\/)\/+$/, '')
  const smtp = read('smtp')
  // A link built from the request would lead wherever the sender of the request likes.
  if (smtp && !address)
    throw new SetupError(
      'Mails hold links: tell where people reach this server, too (TAVRIK_ADDRESS or "address" in settings.json)',
    )
  if (smtp) checkSmtp(smtp)
  // Of "tavrik.example.org:443" the host would count as the protocol.
  if (address && !(/^https?:\/\//i.test(address) && URL.canParse(address)))
    throw new SetupError('TAVRIK_ADDRESS, or "address" in settings.json, is an address like https://tavrik.example.org')
  const gigabytes = Number(read('storage') ?? 20)
  if (!(gigabytes >= 0)) throw new SetupError('TAVRIK_STORAGE, or "storage" in settings.json, is a number of gigabytes')
  return {
    address,
    smtp,
    maxBytesPerPerson: gigabytes * 1024 ** 3,
    sender: read('sender') ?? `Tavrik <tavrik@${address ? new URL(address).hostname : 'localhost'}>`,
  }
}

/** A password with `#`, `/` or `?` in it ends the address too early, and part of it would be taken for the host. */
function checkSmtp(smtp: string): void {
  const url = URL.canParse(smtp) ? new URL(smtp) : undefined
  const isWhole = url && /^smtps?:$/.test(url.protocol) && !/@/.test(url.pathname + url.search + url.hash)
  if (!isWhole || !isDecodable(url.username) || !isDecodable(url.password))
    throw new SetupError(
      'TAVRIK_SMTP, or "smtp" in settings.json, is an address like smtps://name:password@mail.example.org. In the name and the password write # as %23, / as %2F, ? as %3F, @ as %40 and % as %25',
    )
}

function isDecodable(text: string): boolean {
  try {
    decodeURIComponent(text)
    return true
  } catch {
    return false
  }
}
