/**
 * The service at which meetings take place. Whoever runs this server sets it up, in the environment or in
 * `settings.json`:
 * TAVRIK_MEETING_DOMAIN ("meeting_domain"), its host name; and where it asks for tokens TAVRIK_MEETING_APP_ID and
 * TAVRIK_MEETING_SECRET.
 */
import { createHmac } from 'node:crypto'
import type { JoinedMeeting } from '#contract/meetings'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import type { Runtime } from '../runtime'
import { defineSetup } from '../setup'

const openSetup = defineSetup('meeting_domain', 'meeting_app_id', 'meeting_secret', 'meeting_script')

/** In seconds. It is shown once, at the door. */
const tokenLife = 3600

const encoded = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')

/** Gives somebody what they need to enter a room. */
export type Admit = (user: User, roomName: string, now: string) => Omit<JoinedMeeting, 'meeting'>

/** TAVRIK_MEETING_SCRIPT ("meeting_script") names it where it lies elsewhere than usual. */
export function findScriptUrl({ folder }: Runtime): string | undefined {
  const read = openSetup(folder)
  const domain = read('meeting_domain')
  return domain && (read('meeting_script') ?? `https://${domain}/external_api.js`)
}

export function getVideoService({ folder }: Runtime): Admit {
  const read = openSetup(folder)
  const domain = read('meeting_domain')
  const appId = read('meeting_app_id') ?? 'tavrik'
  const secret = read('meeting_secret')
  if (!domain)
    throw new TavrikError(
      'FEATURE_NOT_SUPPORTED_BY_APP',
      'This server has no video service: set TAVRIK_MEETING_DOMAIN, or "meeting_domain" in settings.json',
    )

  return (user, roomName, now) => {
    if (!secret) return { domain, roomName }
    const exp = Math.floor(Date.parse(now) / 1000) + tokenLife
    const claims = {
      iss: appId,
      aud: appId,
      sub: domain,
      room: roomName,
      exp,
      context: { user: { id: String(user.id), name: user.displayname } },
    }
    const signed = `${encoded({ alg: 'HS256', typ: 'JWT' })}.${encoded(claims)}`
    return { domain, roomName, jwt: `${signed}.${createHmac('sha256', secret).update(signed).digest('base64url')}` }
  }
}
