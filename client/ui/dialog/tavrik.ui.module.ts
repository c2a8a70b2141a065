import { module } from '#client/core'
import type texts from '#localization/en/ui.dialog.json'
import { makeDialogService } from './dialog-service'
import { makeDimensionsService } from './dimensions'

export default module('tavrik.ui', { requires: ['tavgular'] })
  .factory('DimensionsService', ['ApplicationEventBus'], makeDimensionsService)
  .factory(
    'TavrikUiDialogService',
    ['Injector', 'TavrikGlobalEventService', 'DimensionsService', 'LocalStorageService'],
    makeDialogService,
  )

declare module '#client/core' {
  interface Texts extends DialogTexts {}
}
type DialogTexts = typeof texts
