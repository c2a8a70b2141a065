/** Galleries of files: that of a list, and what one over many lists is made of. */
import type texts from '#localization/en/viewModi.files.json'

export { groupingOptions } from './files-settings'
export { FilesTools } from './files-tools'
export { GenericFilesView } from './generic-files-view'
export { openFilesSettings, uploadToList } from './view-settings'

declare module '#client/core' {
  interface Texts extends FilesViewTexts {}
}
type FilesViewTexts = typeof texts
