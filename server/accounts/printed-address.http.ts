import { TavrikError } from '#shared/errors/errors'
import { defineHttp } from '../routes'
import { findKey, takeKey } from './keys'
import { readNextPath } from './links'
import { signInWithKey } from './sign-in'

/**
 * The address that `npm start` prints, and the way from one app to another: signs in, once, with the token's cookie, and
 * goes on to the app.
 */
export default defineHttp({
  'GET auth/login/:code': call => {
    const { database, path, user } = call
    const code = String(path.code)
    try {
      // Whoever comes back to an app has a session there already.
      if (user && findKey(database, 'session', code) === user.id) takeKey(database, 'session', code)
      else signInWithKey(call, code)
    } catch (error) {
      if (!(error instanceof TavrikError)) throw error
      // Opened again: whoever is in already gets on, and all others read there why they have to sign in.
      return new Response(null, { status: 303, headers: { location: `/login?errorCode=${error.toRecord().code}` } })
    }
    return new Response(null, { status: 303, headers: { location: readNextPath(call) } })
  },
})
