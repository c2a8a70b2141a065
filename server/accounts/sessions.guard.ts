import { TavrikError } from '#shared/errors/errors'
import { defineGuard } from '../routes'
import { isCookieOld, tokenCookie } from './sessions'

/** By these one gets in, or out, whatever token is left over. Directories and applications have a secret of their own. */
const isDoor = (name: string) =>
  /^\w+ (auth\/(?!currentuser)|emails\/:emailAllId\/verify|\/api\/scim\/|oauth\/(authorize|token)$)/.test(name)

/**
 * Whoever names a session that has ended is told so, and not answered as a guest: a store would take the refusal for a
 * final one, and drop what its person has written.
 */
export default defineGuard(call => {
  const { name, caller, request, headers } = call
  const token = request.headers.get('authorization')?.replace(/^Bearer\s*/i, '')
  if (!token) return
  if (!caller.sessionId && !isDoor(name)) throw new TavrikError('UNAUTHENTICATED')
  if (name !== 'GET auth/currentuser') return
  const asksForCookie = new URL(request.url).searchParams.get('setCookie') === 'true'
  if (asksForCookie || isCookieOld(call, token)) headers.append('set-cookie', tokenCookie(token, call))
})
