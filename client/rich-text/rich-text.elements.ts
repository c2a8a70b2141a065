import { defineElements } from '#client/shell'

const richTextElements = defineElements({
  'tavrik-markdown-file-preview': () => import('./previews/file-previews').then(file => file.MarkdownFilePreview),
  'tavrik-code-file-preview': () => import('./previews/file-previews').then(file => file.CodeFilePreview),
})
export default richTextElements

declare module '#client/shell' {
  interface Elements extends RichTextElements {}
}
type RichTextElements = typeof richTextElements
