import { module } from '#client/core'

const longPause = 300_000

/** A device that slept may think that it is still connected, and have missed what the server told. */
export default module('tavrik.synchronization', { requires: ['mobrin.authentication'] }).run(
  ['TavrikStore', 'TavrikGlobalEventService', 'AuthenticationService', 'appConfig'],
  ({ TavrikStore, TavrikGlobalEventService, AuthenticationService, appConfig }) => {
    if (appConfig.get('offlineFirst') === false) return
    let askedAt = Date.now()
    TavrikGlobalEventService.documentIsVisible$.onChange(isVisible => {
      if (!isVisible || AuthenticationService.isGuest() || Date.now() - askedAt <= longPause) return
      askedAt = Date.now()
      // What fails now the store does by itself, when it has a connection again.
      void Promise.allSettled([TavrikStore.syncAllUserResources(), TavrikStore.triggerBackgroundSynchronization()])
    })
  },
)
