import { module } from '#client/core'
import type texts from '#localization/en/shell.routes.json'
import { makeSharedAppLogic } from '../configuration/shared-app-logic'
import { makeHistoryService } from '../history/history-service'
import { barParameterNeeds, makeBarParameters } from './bar-parameters'
import { makeTitleService } from './title-service'
import { makeUiVisibilityService } from './ui-visibility'

export default module('tavrik.routes', { requires: ['tavrik.store', 'mobrin.authentication', 'mobrin.utils'] })
  .factory('TavrikHistoryService', ['TavrikRouter'], makeHistoryService)
  .factory('TavrikTitleService', [], makeTitleService)
  .factory('UiVisibilityService', [], makeUiVisibilityService)
  .factory('NavigationBarParameterService', barParameterNeeds, makeBarParameters)
  .factory('SharedAppLogic', ['globals', 'appConfig', 'AuthenticationService'], makeSharedAppLogic)
  .run(['TavrikHistoryService', 'NavigationBarParameterService', 'TavrikRouter'], ({ TavrikHistoryService, NavigationBarParameterService, TavrikRouter }) => {
    TavrikHistoryService.init()
    // What was open goes with its screen, also where the next one has nothing to say.
    TavrikRouter.transitionService.onExit({ exiting: state => state?.parent?.name === '' }, () => void NavigationBarParameterService.setParams())
  })
  .run(['NavigationBarParameterService', 'Injector'], ({ NavigationBarParameterService, Injector }) => {
    NavigationBarParameterService.list$.onChange(list => Injector.get('BackgroundsService').showListBackground(list?.backgroundId ?? null))
  })

declare module '#client/core' {
  interface Texts extends RouteTexts {}
}
type RouteTexts = typeof texts
