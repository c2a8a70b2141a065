import { module } from '#client/core'
import type texts from '#localization/en/ui.upload.json'
import type { FileUploadService } from './upload-service'

export default module('tavrik.ui').factory(
  'TavrikFileUploadService',
  ['TavrikStore', 'ToastService', 'HttpService', 'TavrikGlobalEventService'],
  needed => {
    // Its code comes with the first upload. Until then the page alone has the files.
    const later = (name: keyof FileUploadService) => async (given: never) => {
      const stopAsking = needed.TavrikGlobalEventService.confirmUnsavedChangesBeforeUnload()
      try {
        const { makeUploadService } = await import('./upload-service')
        return makeUploadService(needed)[name](given)
      } finally {
        stopAsking()
      }
    }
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
