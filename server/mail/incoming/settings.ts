import { isIP } from 'node:net'
import { SetupError } from '../../log'
import { defineService } from '../../service'
import { defineSetup } from '../../setup'
import { installation } from '../installation'

export interface IncomingMailSettings {
  /**
   * TAVRIK_MAIL_PORT: where mails to lists arrive, as `2525`, for a mail server on this machine that hands them on, or with
   * the address to listen on, as `0.0.0.0:25`.
   */
  port: number
  host: string
  /** TAVRIK_MAIL_DOMAIN: what stands behind the @ of their addresses. The server's own name where nobody says so. */
  domain: string
}

const openSetup = defineSetup('mail_port', 'mail_domain')

/** Undefined where no mails are received. */
export const incomingMailSettings = defineService((runtime): IncomingMailSettings | undefined =>
  readSettings(runtime.folder, installation(runtime).address),
)

function readSettings(folder: string, address: string | undefined): IncomingMailSettings | undefined {
  const read = openSetup(folder)
  const written = read('mail_port')
  if (!written) return undefined
  const [, host = '127.0.0.1', port] = /^(?:(.+):)?(\d{1,5})$/.exec(written) ?? []
  if (!port || Number(port) > 65_535 || !isIP(host.replace(/^\[|\]$/g, '')))
    throw new SetupError('TAVRIK_MAIL_PORT, or "mail_port" in settings.json, is a port, as 2525 or 0.0.0.0:25')
  const domain = read('mail_domain') ?? (address ? new URL(address).hostname : 'localhost')
  return { port: Number(port), host: host.replace(/^\[|\]$/g, ''), domain: domain.toLowerCase() }
}
