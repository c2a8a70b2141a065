import { module } from '#client/core'
import type texts from '#localization/en/ui.upload.json'
import type { FileUploadService } from './upload-service'

export default module('tavrik.ui').factory(
  'TavrikFileUploadService',
  ['TavrikStore', 'ToastService', 'HttpService'],
  needed => {
    // Its code comes with the first upload.
    const later = (name: keyof FileUploadService) => async (given: never) =>
      (await import('./upload-service')).makeUploadService(needed)[name](given)
    return {
      uploadUserFile: later('uploadUserFile'),
      uploadFilesForEntry: later('uploadFilesForEntry'),
      uploadFilesForWorkspace: later('uploadFilesForWorkspace'),
    } as FileUploadService
  },
)

declare module '#client/core' {
  interface Texts extends UploadTexts {}
}
type UploadTexts = typeof texts
