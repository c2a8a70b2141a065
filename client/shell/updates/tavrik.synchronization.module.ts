import { throttle } from 'es-toolkit'
import { module } from '#client/core'
import { retryPictures } from '#client/ui'

const longPause = 300_000
const minPauseMs = 1000

export default module('tavrik.synchronization', { requires: ['mobrin.authentication'] }).run(
  ['TavrikStore', 'TavrikGlobalEventService', 'AuthenticationService', 'appConfig', 'PageScope'],
  ({ TavrikStore, TavrikGlobalEventService, AuthenticationService, appConfig, PageScope }) => {
    // The store asks seldom after a while without a connection. Somebody who works here need not wait for that.
    const lookForServer = throttle(() => void TavrikStore.checkConnection().catch(() => {}), minPauseMs, {
      edges: ['leading'],
    })
    const lookWhenOffline = () => {
      if (!TavrikStore.isOnline()) lookForServer()
    }
    for (const type of ['pointerdown', 'keydown'] as const)
      PageScope.listen(window, type, lookWhenOffline, { capture: true, passive: true })
    TavrikGlobalEventService.documentIsVisible$.onChange(isVisible => isVisible && lookWhenOffline())

    PageScope.own(TavrikStore.isOnline$.onChange(isOnline => isOnline && retryPictures()))

    // A device that slept may think that it is still connected, and have missed what the server told.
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
