/** A server, and somebody to register there, for the tests of accounts. */
import { vi } from 'vitest'
import { startServer } from '../testing'

// Passwords are slow on purpose.
vi.setConfig({ testTimeout: 30_000 })

export const anja = { fullname: 'Anja Berg', email: 'anja@example.org', password: 'green7kettle' }

export async function openServer(settings: Parameters<typeof startServer>[0] = {}) {
  const server = await startServer(settings)
  const guest = server.signIn('')
  return {
    ...server,
    database: server.runtime.database,
    guest,
    async enter(emailOrUsername: string, password = anja.password) {
      const { token, user, error } = await guest('POST auth/login', { emailOrUsername, password })
      if (error) throw new Error(error.code)
      return { token, user, ask: server.signIn(token) }
    },
  }
}
