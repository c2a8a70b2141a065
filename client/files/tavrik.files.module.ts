import { module } from '#client/core'
import type texts from '#localization/en/files.json'
import { makeFileService } from './file-service'
import { makeShareService } from './share-service'

declare module '#client/core' {
  interface Texts extends FileTexts {}
}
type FileTexts = typeof texts

export default module('tavrik.files', { requires: ['tavrik.ui'] })
  .factory(
    'TavrikFileService',
    [
      'TavrikUrlService',
      'HttpService',
      'DesktopShell',
      'DeviceShell',
      'Injector',
      'FormatService',
      'globals',
      'TavrikUiDialogService',
      'TavrikConfirmService',
      'ToastService',
    ],
    makeFileService,
  )
  .factory('TavrikShareService', ['DeviceShell', 'ToastService'], makeShareService)
