/** Firebase Cloud Messaging over its public HTTP API, version 1. It reaches phones of both systems. */
import { createSign } from 'node:crypto'
import { fetchOutside, type OutsideRequest } from '../links/fetch-outside'
import { defineService } from '../service'
import { pushSetup } from './settings'

/**
 * `gone`: no app has this token any more. `refused`: nothing in this message will ever arrive. `trouble`: it may work later.
 */
export type PushOutcome = 'sent' | 'gone' | 'refused' | 'trouble'

export interface PushMessage {
  title: string
  body: string
  /** All values are texts. */
  data: Readonly<Record<string, string>>
  /** A later message with the same one takes its place. */
  tag: string
  /** The number at the app's icon. */
  badge: number
}

const scope = 'https://www.googleapis.com/auth/firebase.messaging'
/** In seconds. */
const [tokenLifetime, spareTime] = [3600, 60]
const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')

export const pushService = defineService(runtime => {
  let access: { token: string; endsAt: number } | undefined

  async function ask(address: string, request: OutsideRequest): Promise<{ status: number; answer: unknown }> {
    const { status, body } = await fetchOutside(runtime, address, { ...request, method: 'POST', mostBytes: 100_000 })
    try {
      return { status, answer: JSON.parse(body.toString()) }
    } catch {
      return { status, answer: undefined }
    }
  }

  async function findAccess(): Promise<string | undefined> {
    const { key } = pushSetup(runtime) ?? {}
    const now = Math.floor(Date.now() / 1000)
    if (!key || (access && access.endsAt > now)) return access?.token
    const claims = { iss: key.client_email, scope, aud: key.token_uri, iat: now, exp: now + tokenLifetime }
    const signed = `${encode({ alg: 'RS256', typ: 'JWT' })}.${encode(claims)}`
    const signature = createSign('RSA-SHA256').update(signed).sign(key.private_key, 'base64url')
    const { answer } = await ask(key.token_uri, {
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: new URLSearchParams({
        grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer',
        assertion: `${signed}.${signature}`,
      }).toString(),
    })
    const { access_token: token, expires_in: lifetime = 0 } = (answer ?? {}) as Record<string, unknown>
    if (typeof token !== 'string') return undefined
    access = { token, endsAt: now + Number(lifetime) - spareTime }
    return token
  }

  async function send(deviceToken: string, { title, body, data, tag, badge }: PushMessage): Promise<PushOutcome> {
    const setup = pushSetup(runtime)
    if (!setup) return 'refused'
    const token = await findAccess()
    if (!token) return 'trouble'
    const message = {
      token: deviceToken,
      notification: { title, body },
      data,
      android: { priority: 'high', notification: { icon: 'ic_notification', tag, notification_count: badge } },
      apns: { payload: { aps: { sound: 'default', badge } } },
    }
    const { status, answer } = await ask(`${setup.address}/v1/projects/${setup.key.project_id}/messages:send`, {
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ message }),
    })
    if (status === 401) access = undefined
    return outcomeOf(status, answer)
  }

  return {
    send: (deviceToken: string, message: PushMessage): Promise<PushOutcome> =>
      send(deviceToken, message).catch((): PushOutcome => 'trouble'),
  }
})

/** Somebody may set the key right, or there is too much at once. */
const passing = [401, 403, 408, 429]

interface Failure {
  error?: { details?: { errorCode?: string; fieldViolations?: { field?: string }[] }[] }
}

function outcomeOf(status: number, answer: unknown): PushOutcome {
  if (status >= 200 && status < 300) return 'sent'
  const details = (answer as Failure | undefined)?.error?.details ?? []
  const codes = details.map(({ errorCode }) => errorCode)
  const isTokenWrong = details.some(({ fieldViolations }) =>
    fieldViolations?.some(({ field }) => field === 'message.token'),
  )
  if (isTokenWrong || codes.includes('UNREGISTERED') || codes.includes('SENDER_ID_MISMATCH')) return 'gone'
  return status >= 400 && status < 500 && !passing.includes(status) ? 'refused' : 'trouble'
}
