/** Signing in and out, and what else changes who somebody is to the server. */
import { delay, isEqual } from 'es-toolkit'
import { accountRequests, type PasswordAccess } from '#contract/accounts'
import { type AnswerOf, commands, string, type } from '#contract/define'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors'
import { type Collaborators, defineCommands } from '../interfaces'
import { ownerOf } from './owner'

const secret = { type: 'string', isSecret: true } as const

export const accountCommands = commands({
  login: { params: accountRequests['POST auth/login'].body, result: type<User>() },
  loginWithTokenExchangeCode: { params: accountRequests['POST auth/login/code'].body, result: type<User>() },
  loginViaToken: { params: { token: secret }, result: type<User>() },
  /** For whoever has asked the server himself. */
  loginLocally: { params: { user: { type: 'object' }, token: secret }, result: type<null>() },
  /** Drops what is not sent yet: whoever calls it has asked. */
  logout: { result: type<null>() },
  logoutOtherDevices: { result: type<null>() },
  /** Forgets the person here, and tells the server nothing. What he has not sent waits for his return. */
  internalLogout: { result: type<null>() },
  register: { params: accountRequests['POST auth/register'].body, result: type<AnswerOf<'POST auth/register'>>() },
  verifyEmail: {
    params: { emailAllId: { type: ['string', 'number'] }, ...accountRequests['PUT emails/:emailAllId/verify'].body },
    result: type<AnswerOf<'PUT emails/:emailAllId/verify'>>(),
  },
  /** Every other device has to sign in anew; this one goes on with a new token. */
  changePassword: { params: accountRequests['PUT users/me/password'].body, result: type<User>() },
  /** Whoever is signed in stays so; a guest then holds a token, and is still nobody. */
  authenticatePasswordProtectedAccess: { params: { accessAllId: { type: ['string', 'number'] }, password: secret }, result: type<PasswordAccess>() },
  beginPasswordReset: { params: accountRequests['POST auth/passwordreset/init'].body, result: type<null>() },
  completePasswordReset: { params: accountRequests['POST auth/passwordreset/finish'].body, result: type<null>() },
  finish2FASetup: { params: { token: secret, password: secret }, result: type<AnswerOf<'PUT users/me/twofactor/setup'>>() },
  setEmailToPrimary: { params: { emailId: { type: ['number', 'string'] }, password: secret }, result: type<{ user: User }>() },
  changeTimezone: { params: { timezone: string }, result: type<User>() },
  syncCurrentUser: { result: type<User>() },
})

declare module '#contract/define' {
  interface Commands extends AccountCommands {}
}
type AccountCommands = typeof accountCommands

/** On a line that has died without a word, nobody is kept from leaving for longer. */
const longestFarewell = 3000

/** After these the server does not know the token any more, or has nobody for it. */
const isRefused = (error: unknown) => error instanceof TavrikError && [401, 403].includes(error.toRecord().statusCode)
const isUnknownToken = (error: unknown) => ['SESSION_EXPIRED', 'UNAUTHENTICATED'].includes(TavrikError.from(error).key)

export default defineCommands(collaborators => {
  const { settings, inMemoryDb, optimisticState, tavrikFetch, emitEvent } = collaborators
  const stored = () => ({ token: inMemoryDb.getData().get('ACCESS_TOKEN', {}), user: inMemoryDb.getData().get('CURRENT_USER', {}) })

  /** The old token is refused a moment before the new one is here. */
  let isRenewingToken = false

  const keepUser = async (user: User) => {
    if (!isEqual(user, stored().user)) await inMemoryDb.update(step => step.set('CURRENT_USER', {}, user))
    return user
  }

  /** From now on this person is the one who works here. What the one before has not sent waits for his return. */
  async function enter({ token, user }: { token: string; user: User }): Promise<User> {
    await collaborators.loadAreas()
    const before = stored().user
    await optimisticState.setOwner(null)
    // No page is to think for a moment that nobody is signed in.
    if (before && before.uuid !== user.uuid) await inMemoryDb.clear({ stayLoggedIn: true })
    await inMemoryDb.update(step => {
      step.set('ACCESS_TOKEN', {}, token)
      step.set('CURRENT_USER', {}, user)
    })
    await optimisticState.setOwner(ownerOf(user, settings))
    beginSocketAnew(collaborators)
    return user
  }

  /** For the same person. */
  async function replaceToken(token: string): Promise<void> {
    await inMemoryDb.update(step => step.set('ACCESS_TOKEN', {}, token))
    beginSocketAnew(collaborators)
  }

  async function internalLogout(): Promise<null> {
    await optimisticState.setOwner(null)
    await Promise.all([inMemoryDb.clear(), optimisticState.forgetChanges()])
    beginSocketAnew(collaborators)
    emitEvent({ name: 'legacyEvent', args: ['tavrik-user-logged-out'] })
    return null
  }

  return {
    login: async params => enter(await tavrikFetch('POST auth/login', params)),
    loginWithTokenExchangeCode: async params => enter(await tavrikFetch('POST auth/login/code', params)),
    async loginLocally({ user, token }) {
      await enter({ user: user as User, token })
      return null
    },
    async loginViaToken({ token }) {
      const before = stored()
      // Each page that opens comes with the token of its browser.
      if (before.token === token && before.user) return before.user
      // Until it is known whose token it is, nothing of anybody is sent under it.
      await optimisticState.setOwner(null)
      await inMemoryDb.update(step => step.set('ACCESS_TOKEN', {}, token))
      try {
        return await enter({ token, user: await tavrikFetch('GET auth/currentuser') })
      } catch (error) {
        if (before.user || isRefused(error)) {
          await inMemoryDb.update(step => step.set('ACCESS_TOKEN', {}, before.token ?? null))
          await optimisticState.setOwner(before.user ? ownerOf(before.user, settings) : null)
        }
        throw error
      }
    },
    async logout() {
      // Whoever is offline signs out here at least. The server ends the session when nobody uses it.
      await Promise.race([tavrikFetch('POST auth/logout').catch(() => {}), delay(longestFarewell)])
      await optimisticState.clearQueue()
      return internalLogout()
    },
    async logoutOtherDevices() {
      await tavrikFetch('POST auth/logout/others')
      return null
    },
    internalLogout,
    register: params => tavrikFetch('POST auth/register', params),
    async verifyEmail({ emailAllId, timestamp, hash }) {
      const answer = await tavrikFetch('PUT emails/:emailAllId/verify', { timestamp, hash }, { emailAllId })
      if (stored().user?.id === answer.user.id) await keepUser(answer.user)
      return answer
    },
    async changePassword(params) {
      isRenewingToken = true
      try {
        const { token } = await tavrikFetch('PUT users/me/password', params)
        await replaceToken(token)
        return await keepUser(await tavrikFetch('GET auth/currentuser'))
      } finally {
        isRenewingToken = false
      }
    },
    async authenticatePasswordProtectedAccess({ accessAllId, password }) {
      const { token, access } = await tavrikFetch('PUT auth/accesses/:accessAllId/password', { password }, { accessAllId })
      await replaceToken(token)
      await collaborators.command('syncAccesses', {})
      return access
    },
    async beginPasswordReset(params) {
      await tavrikFetch('POST auth/passwordreset/init', params)
      return null
    },
    async completePasswordReset(params) {
      await tavrikFetch('POST auth/passwordreset/finish', params)
      return null
    },
    async finish2FASetup(params) {
      const answer = await tavrikFetch('PUT users/me/twofactor/setup', params)
      await keepUser(answer.user)
      return answer
    },
    async setEmailToPrimary({ emailId, password }) {
      const answer = await tavrikFetch('PUT emails/:emailAllId/setToPrimary', { password }, { emailAllId: emailId })
      await keepUser(answer.user)
      return answer
    },
    changeTimezone: async params => keepUser(await tavrikFetch('PUT users/me/timezone', params)),
    async syncCurrentUser() {
      const { token, user } = stored()
      const isStillHis = () => stored().token === token
      try {
        const answer = await tavrikFetch('GET auth/currentuser')
        return isStillHis() ? await keepUser(answer) : answer
      } catch (error) {
        // Also somebody who only reads hears that his session has ended.
        if (user && isStillHis() && !isRenewingToken && isUnknownToken(error)) emitEvent({ name: 'legacyEvent', args: ['tavrik-session-expired'] })
        throw error
      }
    },
  }
})

/** The server goes on telling a connection what its person may know, also when nobody of that name is here any more. */
function beginSocketAnew({ SocketService }: Pick<Collaborators, 'SocketService'>): void {
  SocketService.close()
  SocketService.startup()
}
