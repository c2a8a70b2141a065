import { TavrikError } from '#shared/errors/errors'
import { defineHttp } from '../routes'
import { signInWithKey } from './sign-in'

/** The address that `npm start` prints: signs in, once, with the token's cookie, and goes on to the app. */
export default defineHttp({
  'GET auth/login/:code': call => {
    try {
      signInWithKey(call, String(call.path.code))
    } catch (error) {
      if (!(error instanceof TavrikError)) throw error
      // Opened again, or late: whoever is in already gets on, and all others read there why they have to sign in.
      const location = call.user ? '/' : `/login?errorCode=${error.toRecord().code}`
      return new Response(null, { status: 303, headers: { location } })
    }
    return new Response(null, { status: 303, headers: { location: '/' } })
  },
})
