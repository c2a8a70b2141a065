/** A server, and somebody to register there, for the tests of accounts. */
import { askedFor } from '#contract/define'
import { type AskAs, startServer } from '../testing'

export const anja = { fullname: 'Anja Berg', email: 'anja@example.org', password: 'green7kettle' }

/** Anja has an account, and has used the app before: no setup waits for her. */
export async function registerAnja(
  { signIn }: Pick<Awaited<ReturnType<typeof startServer>>, 'signIn'>,
  language = 'en',
): Promise<{ token: string; ask: AskAs }> {
  const guest = signIn('')
  await guest('POST auth/register', { ...anja, language })
  const { token } = await guest('POST auth/login', { emailOrUsername: anja.email, password: anja.password })
  const ask = signIn(token)
  await ask('POST users/me/apps', { appType: 'base' })
  return { token, ask }
}

export async function openServer(settings: Parameters<typeof startServer>[0] = {}) {
  const server = await startServer(settings)
  const guest = server.signIn('')
  return {
    ...server,
    database: server.runtime.database,
    guest,
    /** A browser in which nobody is signed in. It keeps its cookies. */
    openBrowser(): AskAs {
      const cookies = new Map<string, string>()
      return async (request, ...asked) => {
        const { method, address, body } = askedFor(request, asked)
        const response = await fetch(`${server.url}/api/v1/${address}`, {
          method,
          headers: {
            'content-type': 'application/json',
            cookie: [...cookies].map(([name, value]) => `${name}=${value}`).join('; '),
          },
          body: JSON.stringify(body),
        })
        for (const cookie of response.headers.getSetCookie()) {
          const [name = '', value = ''] = cookie.split(/[=;]/)
          cookies.set(name, value)
        }
        return response.status === 204 ? undefined : response.json()
      }
    },
    async enter(emailOrUsername: string, password = anja.password) {
      const { token, user, error } = await guest('POST auth/login', { emailOrUsername, password })
      if (error) throw new Error(error.code)
      return { token, user, ask: server.signIn(token) }
    },
  }
}
