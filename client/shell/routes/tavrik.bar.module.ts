import { module } from '#client/core'
import { barParameterNeeds, makeBarParameters } from './bar-parameters'

export default module('tavrik.bar', { requires: ['tavrik.routes', 'tavrik.store'] })
  .factory('NavigationBarParameterService', barParameterNeeds, makeBarParameters)
  .run(['NavigationBarParameterService', 'TavrikRouter', 'Injector'], ({ NavigationBarParameterService, TavrikRouter, Injector }) => {
    // What was open goes with its screen, also where the next one has nothing to say.
    TavrikRouter.transitionService.onExit({ exiting: state => state?.parent?.name === '' }, () => void NavigationBarParameterService.setParams())
    NavigationBarParameterService.list$.onChange(list => Injector.get('BackgroundsService').showListBackground(list?.backgroundId ?? null))
  })
