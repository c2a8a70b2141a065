import { module } from '#client/core'
import type texts from '#localization/en/rich-text.json'
import { makeEmbedRenderService } from './embeds/embed-service'
import { makeMarkdownService } from './texts/markdown-service'
import { makeTextfieldControlService } from './texts/text-service'

declare module '#client/core' {
  interface Texts extends RichTextTexts {}
}
type RichTextTexts = typeof texts

export default module('mobrin.ui.controls', { requires: ['tavrik.files'] })
  .factory('TextfieldControlService', ['TavrikUrlService'], makeTextfieldControlService)
  .factory('TavrikEmbedRenderService', ['TavrikUrlService', 'globals'], makeEmbedRenderService)
  .factory(
    'MarkdownService',
    ['TavrikUrlService', 'TavrikFileService', 'TextfieldControlService', 'TavrikEmbedRenderService'],
    makeMarkdownService,
  )
