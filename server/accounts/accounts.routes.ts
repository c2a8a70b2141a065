/*
 * Maps the account requests to the functions that answer them, from signing in and registering to
 * leaving for good. Most handlers only pick what they need out of the call. Changes to a person's
 * record go through changeAccount or through an action handed to act. Where confirmPassword guards
 * a change it is awaited first, so a wrong password ends the request before anything is written.
 */
import { defineRoutes } from '../routes'
import { addAddress, findOwnAddress, makePrimary, proveAddress, sendAddressLink } from './addresses'
import { attempt } from './attempts'
import { changeAccount } from './change'
import { inviteAgain } from './invitations'
import { countReason } from './leaving-reasons'
import { changePassword, resetPassword, sendResetLink } from './new-password'
import { unlockAccess } from './password-accesses'
import { forgetPerson, keepApps } from './people'
import { completeRegistration, readRegistration, register } from './registration'
import { acceptSecret, offerSecret, removeSecondFactor, takeCode } from './second-factor'
import { endSession, endSessionsOf, tokenCookie } from './sessions'
import { confirmPassword, letIn, signIn, signInWithKey } from './sign-in'

/**
 * Each key is a method and a path; a part such as :emailAllId reaches the handler as
 * call.path.emailAllId.
 */
export default defineRoutes({
  'POST auth/login': call => signIn(call, call.body),
  'POST auth/login/code': call => signInWithKey(call, call.body.code, call.body.appSecret),
  'POST auth/logout': call => {
    // Without a session the count is 0. Only a count above 1 sends the sync, so ending a session
    // that changed a single row stays quiet.
    const { database, caller, tell } = call
    const ended = caller.sessionId ? endSession(database, caller.sessionId).changes : 0
    // The page of another app asks who is there, and so learns that nobody is signed in any more.
    if (caller.user && ended > 1) tell.user(caller.user.id, { messagetype: 'sync', modelName: 'me' })
    // A form of another site names nobody: it must not take the cookie of whoever is signed in here.
    if (call.request.headers.has('authorization')) call.headers.append('set-cookie', tokenCookie('', call))
  },
  // As a change of the account, so that the other devices are told, and notice.
  'POST auth/logout/others': async call =>
    void (await changeAccount(call, call.user.id, () =>
      endSessionsOf(call.database, call.user.id, call.caller.sessionId),
    )),
  'POST auth/register': call => register(call, call.body),
  'POST auth/passwordreset/init': call => sendResetLink(call, call.body.email),
  'POST auth/passwordreset/finish': call => resetPassword(call, call.body),
  'PUT auth/accesses/:accessAllId/password': call =>
    unlockAccess(call, String(call.path.accessAllId), call.body.password),
  'GET auth/ip': ({ address }) => ({ ip: address }),

  'PUT emails/:emailAllId/verify': async call => {
    // The same path serves two cases. A registration that still waits under this short id is
    // completed below; otherwise the id is left to proveAddress, which answers with the account
    // but signs nobody in.
    const { database, path, body, user } = call
    if (!readRegistration(database, 'shortId', path.emailAllId))
      return { user: await proveAddress(call, path.emailAllId, body.hash) }
    // The id in the path only chose the branch: what completes the registration is the hash.
    const newcomer = await completeRegistration(call, body.hash)
    // Whoever is signed in here stays who they are.
    return user ? { user: newcomer } : letIn(call, newcomer)
  },
  'PUT emails/:emailAllId/setToPrimary': async call => {
    await confirmPassword(call, call.body.password)
    return { user: await makePrimary(call, findOwnAddress(call.user, call.path.emailAllId)) }
  },
  'POST emails/:emailAllId/verification': call =>
    sendAddressLink(call, findOwnAddress(call.user, call.path.emailAllId)),
  'POST users/:userAllId/invitation': call => inviteAgain(call, call.path.userAllId),

  'POST users/me/emails': async call => {
    await confirmPassword(call, call.body.password)
    return addAddress(call, call.body.email)
  },
  'DELETE users/me/emails/:emailAllId': ({ act, user, path: { emailAllId } }) =>
    // By its number it is known also when this comes again, and the address is gone.
    act(
      'DEPRECATE_EMAIL',
      {},
      { emailId: typeof emailAllId === 'number' ? emailAllId : findOwnAddress(user, emailAllId).id },
    ),

  'PUT users/me/profile': ({ act, body }) => act('UPDATE_CURRENT_USER_PROFILE', {}, body),
  'PUT users/me/settings': ({ act, body }) => act('UPDATE_CURRENT_USER_SETTINGS', {}, body),
  'PUT users/me/timezone': call => {
    // The statement only writes; the answer is the account that changeAccount hands back, with the
    // new timezone in it.
    const { database, user, body } = call
    return changeAccount(call, user.id, () =>
      database.prepare('UPDATE users SET timezone = ? WHERE id = ?').run(body.timezone, user.id),
    )
  },
  'PUT users/me/password': call => changePassword(call, call.body),
  'POST users/me/password/check': call => confirmPassword(call, call.body.password),

  'GET users/me/twofactor/setup': ({ database, user }) => offerSecret(database, user),
  'PUT users/me/twofactor/setup': async call => {
    const { database, user, body } = call
    await confirmPassword(call, body.password)
    // changeAccount returns the account, so the codes leave the callback through this variable. It
    // is filled by the time the await is over.
    let backupCodes: string[] = []
    const changed = await changeAccount(call, user.id, () => {
      backupCodes = acceptSecret(database, user.id, body.token)
    })
    return { user: changed, backupCodes }
  },
  'DELETE users/me/twofactor/setup': async call => {
    // takeCode stands before removeSecondFactor and its result is not used: only by throwing can
    // it keep the factor in place.
    const { database, user, body } = call
    await confirmPassword(call, body.password)
    return attempt(call, `#${user.id}`, async forgive => {
      const changed = await changeAccount(call, user.id, () => {
        takeCode(database, user.id, body.token)
        removeSecondFactor(database, user.id)
      })
      // Reached only when the change went through; after a failure the attempt is not forgiven.
      forgive()
      return changed
    })
  },

  'POST users/me/apps': ({ act, body }) => act('INSTALL_APP', {}, body),
  'DELETE users/me/apps/:appType': async call => {
    // keepApps takes the apps that stay, not the one that goes: from base and chat, without base,
    // left is ['chat'].
    const { database, user, path, body } = call
    await confirmPassword(call, body.password)
    const left = (user.appInstances ?? []).map(({ appType }) => appType).filter(appType => appType !== path.appType)
    return changeAccount(call, user.id, () => keepApps(database, user.id, left))
  },
  'DELETE users/me': async call => {
    // Both steps share one change and one time. The reason is counted without the person's id.
    const { database, user, body, headers } = call
    await confirmPassword(call, body.password)
    await changeAccount(call, user.id, now => {
      forgetPerson(database, user.id, now)
      countReason(database, body.reason, now)
    })
    // An empty token makes a cookie with Max-Age=0, which the browser drops.
    headers.append('set-cookie', tokenCookie('', call))
  },
})
