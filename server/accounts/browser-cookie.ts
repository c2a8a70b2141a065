import { randomBytes } from 'node:crypto'
import type { AnyCall } from '../routes'
import { ifSecure } from './sessions'

/** Knows a browser again that is on its way through other pages: what opens something there opens it in no other. */
export function browserCookie(name: string, lastsMs: number) {
  const read = ({ request }: AnyCall): string | undefined =>
    new RegExp(`(?:^|; )${name}=([\\w-]{20,100})`).exec(request.headers.get('cookie') ?? '')?.[1]
  return {
    read,
    /** The same for all tabs that are on their way. */
    give(call: AnyCall): string {
      const browser = read(call) ?? randomBytes(24).toString('base64url')
      call.headers.append(
        'set-cookie',
        `${name}=${browser}; Path=/api; HttpOnly; SameSite=Lax; Max-Age=${lastsMs / 1000}${ifSecure(call)}`,
      )
      return browser
    },
  }
}
