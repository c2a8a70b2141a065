/** What every state knows before it opens. */
import type { User } from '#contract/users'
import { after, defineResolves } from './states'

declare module '#client/shell' {
  interface StandardResolves {
    /** Holds a token; that may be for the password of one list only. */
    isAuthenticated: boolean
    authenticatedUser: User | null
  }
}

export default defineResolves({
  isAuthenticated: ({ service }) => service('AuthenticationService').checkAuthenticated(),
  authenticatedUser: after(['isAuthenticated'], ({ service }) => service('AuthenticationService').requestCurrentUser()),
  ensureAppIsInstalled: after(['authenticatedUser'], ({ service }, { authenticatedUser }) =>
    !authenticatedUser || service('AuthenticationService').isCurrentAppInstalled()
      ? null
      : service('SharedAppLogic').installApp(),
  ),
  /** Without a database nothing that people write could be kept. */
  forbidIfBrowserNotSupported({ transition }) {
    const isUnsupported = !globalThis.indexedDB
    if (isUnsupported) void transition.router.stateService.go('browserNotSupported', {}, { location: false })
    return isUnsupported
  },
  translateReady: ({ service }) => service('TavrikLanguageService').isReady(),
})
