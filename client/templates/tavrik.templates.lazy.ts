import { module } from '#client/core'
import type texts from '#localization/en/templates.json'
import { makeTemplatesService, templatesNeeds } from './templates-service'

export default module('tavrik.templates').factory('TemplatesService', templatesNeeds, makeTemplatesService)

declare module '#client/core' {
  interface Texts extends TemplateTexts {}
}
type TemplateTexts = typeof texts
