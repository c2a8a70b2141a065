import { module } from '#client/core'
import type texts from '#localization/en/ui.select.json'

export default module('tavrik.ui')

declare module '#client/core' {
  interface Texts extends SelectTexts {}
}
type SelectTexts = typeof texts
