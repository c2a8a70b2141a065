import type { IncomingMessage } from 'node:http'
import type { ServerSettings } from '../runtime'

/** A proxy adds the address as the last one; what stands before it came from outside. Without a proxy nobody is believed. */
export function addressOf({ headers, socket }: IncomingMessage, { isBehindProxy }: ServerSettings): string {
  const forwarded = isBehindProxy && headers['x-forwarded-for']?.toString().split(',').at(-1)?.trim()
  return forwarded || (socket.remoteAddress ?? '')
}
