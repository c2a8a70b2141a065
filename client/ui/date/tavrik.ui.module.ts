/*
 * Declares the module 'tavrik.ui' and merges the date texts into Texts.
 */
import { module } from '#client/core'
import type texts from '#localization/en/ui.date.json'

export default module('tavrik.ui')

declare module '#client/core' {
  interface Texts extends DateTexts {}
}
type DateTexts = typeof texts
