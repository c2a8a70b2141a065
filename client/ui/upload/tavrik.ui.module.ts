import { module } from '#client/core'
import type texts from '#localization/en/ui.upload.json'
import { makeUploadService } from './upload-service'

// Here, and not with the first upload: without a connection its code could not come, and the file would be gone.
export default module('tavrik.ui').factory(
  'TavrikFileUploadService',
  ['TavrikStore', 'ToastService', 'HttpService'],
  makeUploadService,
)

declare module '#client/core' {
  interface Texts extends UploadTexts {}
}
type UploadTexts = typeof texts
