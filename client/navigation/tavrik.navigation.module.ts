/*
 * Registers the factories of the two navigation services with the names of what they depend on,
 * and has the collapse service made at the start.
 */
import { module } from '#client/core'
import type texts from '#localization/en/navigation.json'
import { makeCollapseService } from './collapse-service'
import { makeNavigationDialogService } from './navigation-dialog-service'

export default module('tavrik.navigation', { requires: ['tavrik.ui'] })
  .factory('NavigationCollapseService', ['ApplicationEventBus'], makeCollapseService)
  .factory('NavigationDialogService', ['TavrikUiDialogService', 'DimensionsService'], makeNavigationDialogService)
  // It has to hear of a sign-out on screens without a tree, too.
  .run(['NavigationCollapseService'], () => {})

/**
 * Only the type of the English texts is imported, so this merge costs nothing at run time.
 */
declare module '#client/core' {
  interface Texts extends NavigationTexts {}
}
type NavigationTexts = typeof texts
