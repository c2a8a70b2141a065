import { TavrikError } from '#shared/errors/errors'
import { defineHttp } from '../routes'
import { signInWithKey } from './sign-in'

/** The address that `npm start` prints: signs in, once, with the token's cookie, and goes on to the app. */
export default defineHttp({
  'GET auth/login/:code': call => {
    try {
      signInWithKey(call, String(call.path.code))
    } catch (error) {
      // Opened again: whoever did so is in already, or can sign in there.
      if (!(error instanceof TavrikError)) throw error
    }
    return new Response(null, { status: 303, headers: { location: '/' } })
  },
})
