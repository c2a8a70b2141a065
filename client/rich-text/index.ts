/** Texts with a form of their own: how they are read, converted and edited, and what their links show. */

export type { CaretPlace } from './editor/engine'
export {
  type ButtonInterface,
  RichTextEditor,
  type RichTextEditorProps,
  type TextApi,
} from './editor/rich-text-editor'
export type { EmbedRenderService } from './embeds/embed-service'
/** The parser comes with its first use. */
export const loadInstantMarkdown = () =>
  import('./markdown/render-markdown').then(({ makeInstantMarkdown }) => makeInstantMarkdown)
export type { MarkdownService } from './texts/markdown-service'
export { MultilineTextService, type SplittingStrategy, type TextLineEntry } from './texts/multiline-text'
export type { TextfieldControlService, TextType, TextTypeOption } from './texts/text-service'
export { EmbedRenderer, RichText } from './view/rich-text'
