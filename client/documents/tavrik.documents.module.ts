import { module } from '#client/core'
import type texts from '#localization/en/documents.json'

declare module '#client/core' {
  interface Texts extends DocumentTexts {}
  interface ApplicationEvents {
    /** What was written here was refused and dropped: the open document holds more than there is. */
    [name: `tavrik-document-reset-${number}`]: []
  }
}
type DocumentTexts = typeof texts

export default module('tavrik.documents', { requires: ['tavrik.ui'] })
