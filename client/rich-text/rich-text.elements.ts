import { defineElements } from '#client/shell'

const richTextElements = defineElements({
  'tavrik-markdown-file-preview': () => import('./screens').then(file => file.screens.MarkdownFilePreview()),
  'tavrik-code-file-preview': () => import('./screens').then(file => file.screens.CodeFilePreview()),
})
export default richTextElements

declare module '#client/shell' {
  interface Elements extends RichTextElements {}
}
type RichTextElements = typeof richTextElements
