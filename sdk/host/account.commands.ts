/**
 * Signing in and out, and what else changes who somebody is to the server.
 * Always true, in memory and on the device: a person is stored with a token of their own only, and the queue that is
 * sent is theirs.
 */
import { delay, isEqual } from 'es-toolkit'
import { accountRequests, type PasswordAccess } from '#contract/accounts'
import { type AnswerOf, commands, string, type } from '#contract/define'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { type Collaborators, defineCommands } from '../interfaces'
import { askUntilCurrent } from '../storage/overtaken'
import { isUnknownToken } from '../transport/tavrik-fetch'
import { noteEntrance } from './just-entered'
import { ownerOf } from './owner'

const secret = { type: 'string', isSecret: true } as const

export const accountCommands = commands({
  login: { params: accountRequests['POST auth/login'].body, result: type<User>() },
  loginWithTokenExchangeCode: { params: accountRequests['POST auth/login/code'].body, result: type<User>() },
  loginViaToken: { params: { token: secret }, result: type<User>() },
  /** For whoever has asked the server themselves. */
  loginLocally: { params: { user: { type: 'object' }, token: secret }, result: type<null>() },
  /** Drops what is not sent yet: whoever calls it has asked. */
  logout: { result: type<null>() },
  logoutOtherDevices: { result: type<null>() },
  /** Forgets the person here, and tells the server nothing. What they have not sent waits for their return. */
  internalLogout: { result: type<null>() },
  register: { params: accountRequests['POST auth/register'].body, result: type<AnswerOf<'POST auth/register'>>() },
  verifyEmail: {
    params: { emailAllId: { type: ['string', 'number'] }, ...accountRequests['PUT emails/:emailAllId/verify'].body },
    result: type<AnswerOf<'PUT emails/:emailAllId/verify'>>(),
  },
  /** Every other device has to sign in anew; this one goes on with a new token. */
  changePassword: { params: accountRequests['PUT users/me/password'].body, result: type<User>() },
  /** Whoever is signed in stays so; a guest then holds a token, and is still nobody. */
  authenticatePasswordProtectedAccess: {
    params: { accessAllId: { type: ['string', 'number'] }, password: secret },
    result: type<PasswordAccess>(),
  },
  beginPasswordReset: { params: accountRequests['POST auth/passwordreset/init'].body, result: type<null>() },
  completePasswordReset: { params: accountRequests['POST auth/passwordreset/finish'].body, result: type<null>() },
  finish2FASetup: {
    params: { token: secret, password: secret },
    result: type<AnswerOf<'PUT users/me/twofactor/setup'>>(),
  },
  setEmailToPrimary: {
    params: { emailId: { type: ['number', 'string'] }, password: secret },
    result: type<{ user: User }>(),
  },
  changeTimezone: { params: { timezone: string }, result: type<User>() },
  syncCurrentUser: { result: type<User>() },
})

declare module '#contract/define' {
  interface Commands extends AccountCommands {}
}
type AccountCommands = typeof accountCommands

/** On a line that has died without a word, nobody is kept from leaving for longer. */
const maxFarewellMs = 3000

/** After these the server does not know the token any more, or has nobody for it. */
const isRefused = (error: unknown) => error instanceof TavrikError && [401, 403].includes(error.toRecord().statusCode)

/** By store, since entrance and areas each make these commands. */
const lastTurns = new WeakMap<Collaborators, Promise<unknown>>()

export default defineCommands(collaborators => {
  const { settings, inMemoryDb, optimisticState, tavrikFetch, emitEvent } = collaborators
  const stored = () => ({
    token: inMemoryDb.getData().get('ACCESS_TOKEN', {}),
    user: inMemoryDb.getData().get('CURRENT_USER', {}),
  })

  /** People come and go one after the other, although several pages may ask at once. */
  function inTurn<T>(run: () => Promise<T>): Promise<T> {
    const done = Promise.resolve(lastTurns.get(collaborators)).then(run, run)
    lastTurns.set(collaborators, done)
    return done
  }

  const keepUser = async (user: User) => {
    if (!isEqual(user, stored().user)) await inMemoryDb.update(step => step.set('CURRENT_USER', {}, user))
    return user
  }

  /** From now on this person is the one who works here. What the one before has not sent waits for their return. */
  async function enter({ token, user }: { token: string; user: User }): Promise<User> {
    await collaborators.loadAreas()
    const before = stored().user
    await optimisticState.setOwner(null)
    try {
      await Promise.all([
        // No page is to think for a moment that nobody is signed in. Nor is there time to ask for anything under the
        // old token.
        before && before.uuid !== user.uuid && inMemoryDb.clear({ stayLoggedIn: true }),
        inMemoryDb.update(step => {
          step.set('ACCESS_TOKEN', {}, token)
          step.set('CURRENT_USER', {}, user)
        }),
      ])
      noteEntrance(collaborators)
    } finally {
      // Where the device could not keep them, the one before may still be here.
      const present = stored().user
      await optimisticState.setOwner(present ? ownerOf(present, settings) : null)
      beginSocketAnew(collaborators)
    }
    return user
  }
  const enterInTurn = (session: Parameters<typeof enter>[0]) => inTurn(() => enter(session))

  async function loginViaToken(token: string): Promise<User> {
    const before = stored()
    // Each page that opens comes with the token of its browser.
    if (before.token === token && before.user) return before.user
    const user = await tavrikFetch
      .withToken(token)('GET auth/currentuser')
      .catch(async error => {
        // Whose it is turns out when the server answers again.
        if (!before.user && !isRefused(error)) await inMemoryDb.update(step => step.set('ACCESS_TOKEN', {}, token))
        throw error
      })
    return enter({ token, user })
  }

  /** For the same person. */
  async function replaceToken(token: string): Promise<void> {
    await inMemoryDb.update(step => step.set('ACCESS_TOKEN', {}, token))
    beginSocketAnew(collaborators)
  }

  async function internalLogout(): Promise<null> {
    await optimisticState.setOwner(null)
    const cleared = inMemoryDb.clear()
    // At once: what they are told while the device is emptied would stay for the next one.
    beginSocketAnew(collaborators)
    await Promise.all([cleared, optimisticState.forgetChanges()])
    emitEvent({ name: 'legacyEvent', args: ['tavrik-user-logged-out'] })
    return null
  }

  return {
    login: async params => enterInTurn(await tavrikFetch('POST auth/login', params)),
    loginWithTokenExchangeCode: async params => enterInTurn(await tavrikFetch('POST auth/login/code', params)),
    async loginLocally({ user, token }) {
      await enterInTurn({ user: user as User, token })
      return null
    },
    loginViaToken: ({ token }) => inTurn(() => loginViaToken(token)),
    logout: () =>
      inTurn(async () => {
        // Whoever is offline signs out here at least. The server ends the session when nobody uses it.
        await Promise.race([tavrikFetch('POST auth/logout').catch(() => {}), delay(maxFarewellMs)])
        await optimisticState.clearQueue()
        return internalLogout()
      }),
    async logoutOtherDevices() {
      await tavrikFetch('POST auth/logout/others')
      return null
    },
    internalLogout: () => inTurn(internalLogout),
    register: params => tavrikFetch('POST auth/register', params),
    async verifyEmail({ emailAllId, timestamp, hash }) {
      const answer = await tavrikFetch('PUT emails/:emailAllId/verify', { timestamp, hash }, { emailAllId })
      if (stored().user?.id === answer.user.id) await keepUser(answer.user)
      return answer
    },
    async changePassword(params) {
      await tavrikFetch.renewToken(async ask => replaceToken((await ask('PUT users/me/password', params)).token))
      return keepUser(await tavrikFetch('GET auth/currentuser'))
    },
    async authenticatePasswordProtectedAccess({ accessAllId, password }) {
      const { token, access } = await tavrikFetch(
        'PUT auth/accesses/:accessAllId/password',
        { password },
        { accessAllId },
      )
      await replaceToken(token)
      await collaborators.command('syncAccesses', { skipSynchronizationOfResourcesForAccesses: true })
      // The list is opened next, and looked for among theirs.
      await collaborators.command('syncAllUserResources', undefined)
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
        const answer = await askUntilCurrent(inMemoryDb, ['CURRENT_USER'], () => tavrikFetch('GET auth/currentuser'))
        if (!token || !isStillHis()) return answer
        // With a token alone nobody has entered yet: their changes would be taken for a guest's.
        return await (user
          ? keepUser(answer)
          : inTurn(async () => (isStillHis() && !stored().user ? enter({ token, user: answer }) : answer)))
      } catch (error) {
        // Also somebody who only reads hears that their session has ended.
        if (user && isStillHis() && isUnknownToken(error))
          emitEvent({ name: 'legacyEvent', args: ['tavrik-session-expired'] })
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
