import { module } from '#client/core'
import { makeShowSpinnerForListImport } from './import/import-progress'
import { makeListImporters } from './import/importers'

export default module('tavrik.exchange', { requires: ['tavrik.ui'] })
  .factory('TavrikListImporters', ['appConfig', 'globals'], makeListImporters)
  .factory(
    'showSpinnerForListImport',
    ['HttpService', 'ToastService', 'ApplicationEventBus', 'WorkspacesAndListsLiveCache'],
    makeShowSpinnerForListImport,
  )
