import { defineHttp } from '../routes'
import { signInWithKey } from './sign-in'

/** The address that `npm start` prints: signs in, once, and goes on to the app. The part behind the # is not sent to any server. */
export default defineHttp({
  'GET auth/login/:code': call => {
    const { token } = signInWithKey(call, String(call.path.code))
    return new Response(null, { status: 303, headers: { location: `/#token=${token}` } })
  },
})
