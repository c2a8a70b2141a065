/*
 * Registers the services for history, window title, visible parts and app logic, with the names
 * that their factories need, and starts the history when the module runs.
 */
import { module } from '#client/core'
import type appTexts from '#localization/en/shell.apps.json'
import type texts from '#localization/en/shell.routes.json'
import { makeSharedAppLogic } from '../configuration/shared-app-logic'
import { makeHistoryService } from '../history/history-service'
import { makeTitleService } from './title-service'
import { makeUiVisibilityService } from './ui-visibility'

export default module('tavrik.routes', { requires: ['tavrik.store', 'mobrin.authentication', 'mobrin.utils'] })
  .factory('TavrikHistoryService', ['TavrikRouter'], makeHistoryService)
  .factory('TavrikTitleService', [], makeTitleService)
  .factory('UiVisibilityService', [], makeUiVisibilityService)
  .factory('SharedAppLogic', ['globals', 'appConfig', 'AuthenticationService'], makeSharedAppLogic)
  .run(['TavrikHistoryService'], ({ TavrikHistoryService }) => TavrikHistoryService.init())

declare module '#client/core' {
  interface Texts extends RouteTexts {}
}
/**
 * An interface can extend an intersection only through a name, so the keys of both text files are
 * joined here first.
 */
type RouteTexts = typeof texts & typeof appTexts
