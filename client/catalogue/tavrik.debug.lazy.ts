import { module } from '#client/core'
import type texts from '#localization/en/catalogue.json'

export default module('tavrik.debug')

declare module '#client/core' {
  interface Texts extends CatalogueTexts {}
}
type CatalogueTexts = typeof texts
