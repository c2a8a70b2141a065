/*
 * Registers the sign-in service and the draft storage. When the application runs, it mirrors the
 * sign-in state in two classes on the body, and asks the browser to keep its storage once a change
 * worth keeping is queued. The texts of both language files join the shared type here.
 */
import { module } from '#client/core'
import type texts from '#localization/en/shell.identity.json'
import type signOutTexts from '#localization/en/sign-out.json'
import { authenticationNeeds, makeAuthenticationService } from './authentication-service'
import { makeDraftStorageService } from './draft-storage'

export default module('mobrin.authentication', { requires: ['tavgular'] })
  .factory('AuthenticationService', authenticationNeeds, makeAuthenticationService)
  .factory('DraftStorageService', ['SessionStorageService', 'AuthenticationService'], makeDraftStorageService)
  .run(['AuthenticationService', 'TavrikStore'], ({ AuthenticationService, TavrikStore }) => {
    AuthenticationService.isRegistered$.stream(isUser => {
      document.body.classList.toggle('tavrik-is-user', isUser)
      document.body.classList.toggle('tavrik-is-guest', !isUser)
    })
    // The browser may clear what it has not promised to keep.
    const stop = TavrikStore.onQueueChange(queue => {
      // True for an empty queue as well, so the request waits for the first change that would not
      // fail silently.
      if (queue.every(({ failSilently }) => failSilently)) return
      stop()
      navigator.storage?.persist?.().catch(() => {})
    })
  })

declare module '#client/core' {
  interface Texts extends IdentityTexts, SignOutTexts {}
}
type IdentityTexts = typeof texts
type SignOutTexts = typeof signOutTexts
