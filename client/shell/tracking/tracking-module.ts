/** What is reported elsewhere. The start fetches this file only where the server names such services. */
import { module } from '#client/core'
import { reportErrors } from './error-tracking'
import { makeUserTrackingService } from './user-tracking-service'

export default module('tavrik.tracking', { requires: ['tavgular', 'mobrin.authentication'] })
  .factory('TavrikUserTrackingService', ['globals', 'TavrikUrlService'], makeUserTrackingService)
  .run(['globals', 'AuthenticationService', 'TavrikUrlService', 'TavrikUserTrackingService'], needed => {
    const { globals, TavrikUrlService, TavrikUserTrackingService: tracking } = needed
    const errors = globals.services.tracking?.errors
    // Nobody misses it where it does not come.
    if (errors && tracking.isErrorTrackingEnabled()) reportErrors(errors, needed).catch(() => {})
    TavrikUrlService.state$.stream(({ name }) => name === 'register' && tracking.startStatCounter())
  })
