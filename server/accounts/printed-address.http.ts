import { TavrikError } from '#shared/errors'
import { defineHttp } from '../routes'
import { signInWithKey } from './sign-in'

/** The address that `npm start` prints: signs in, once, and goes on to the app. What stands behind the # is sent to no server. */
export default defineHttp({
  'GET auth/login/:code': call => {
    const goTo = (location: string) => new Response(null, { status: 303, headers: { location } })
    try {
      return goTo(`/#token=${signInWithKey(call, String(call.path.code)).token}`)
    } catch (error) {
      if (!(error instanceof TavrikError)) throw error
      // Opened again: whoever did so is in already, or can sign in there.
      return goTo('/')
    }
  },
})
