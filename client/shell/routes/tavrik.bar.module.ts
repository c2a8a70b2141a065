/*
 * Keeps the navigation bar in step with the router: leaving a screen empties its parameters, and a
 * change of its list changes the background.
 */
import { module } from '#client/core'
import { barParameterNeeds, makeBarParameters } from './bar-parameters'
import { arrivalPriority } from './register'

export default module('tavrik.bar', { requires: ['tavrik.routes', 'tavrik.store'] })
  .factory('NavigationBarParameterService', barParameterNeeds, makeBarParameters)
  .run(
    ['NavigationBarParameterService', 'TavrikRouter', 'Injector'],
    ({ NavigationBarParameterService, TavrikRouter, Injector }) => {
      // What was open goes with its screen, also where the next one has nothing to say.
      const clear = () => void NavigationBarParameterService.setParams()
      // Matches states directly below the nameless root, so closing an entry beside a screen
      // clears nothing. The higher priority runs first, before hooks at `arrivalPriority`.
      TavrikRouter.transitionService.onSuccess({ exiting: state => state?.parent?.name === '' }, clear, {
        priority: arrivalPriority + 1,
      })
      NavigationBarParameterService.list$.onChange(list =>
        Injector.get('BackgroundsService').showListBackground(list?.backgroundId ?? null),
      )
    },
  )
