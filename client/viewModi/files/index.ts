/** Galleries of files: that of a list, and what one over many lists is made of. */
import type texts from '#localization/en/viewModi.files.json'

declare module '#client/core' {
  interface Texts extends FilesViewTexts {}
}
type FilesViewTexts = typeof texts
