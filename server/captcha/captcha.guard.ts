/**
 * Finds out whether a guest's request bears a solved captcha, and refuses nothing: one that comes again needs none any
 * more.
 */
import { requestHeaders } from '#contract/socket'
import { countAsking } from '../links/count-asking'
import { fetchOutside } from '../links/fetch-outside'
import { outsideSettings } from '../links/settings'
import { type AnyCall, defineGuard } from '../routes'
import { trySolution } from './challenges'

declare module '../runtime' {
  interface Caller {
    captcha?: { kind: 'tavrik'; key: string } | { kind: 'recaptcha' }
  }
}

/** Where the provider grades its tokens, from 0 for a machine to 1. */
const minScore = 0.5

async function isTokenAccepted(call: AnyCall, response: string): Promise<boolean> {
  const provider = outsideSettings(call.runtime).captchaProvider
  if (!provider) return false
  countAsking(call, 'captcha')
  const { status, body } = await fetchOutside(call.runtime, provider.address, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ secret: provider.secret, response }).toString(),
  })
  const { success, score = 1 } = status === 200 ? JSON.parse(body.toString()) : { success: false }
  return success === true && score >= minScore
}

export default defineGuard(async call => {
  const { caller, database, request } = call
  if (caller.user) return
  const key = request.headers.get(requestHeaders.captchaKey)
  const solution = request.headers.get(requestHeaders.captchaSolution)
  if (!key || !solution) return
  if (key !== 'recaptcha')
    caller.captcha = trySolution(database, key, solution) === 'right' ? { kind: 'tavrik', key } : undefined
  else if (await isTokenAccepted(call, solution)) caller.captcha = { kind: key }
})
