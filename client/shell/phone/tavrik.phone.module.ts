/*
 * Registers the service that tells whether a phone screen is moving and, on mobile phones only,
 * loads the code that moves the screens through a dynamic import, logging a failed load.
 */
import { module, tavrikIsOnMobilePhone } from '#client/core'
import { makeTransitionService } from './transition-service'

export default module('tavrik.phone', { requires: ['tavrik.ui'] })
  .factory('MobileStateTransitionService', ['ApplicationEventBus'], makeTransitionService)
  .run(
    ['TavrikRouter', 'MobileStateTransitionService', 'appConfig', 'TavrikUiDialogService', 'TavrikGlobalEventService'],
    needed => {
      // Without it screens change at once.
      if (tavrikIsOnMobilePhone)
        import('./phone-motion').then(({ movePhoneScreens }) => movePhoneScreens(needed)).catch(console.error)
    },
  )
