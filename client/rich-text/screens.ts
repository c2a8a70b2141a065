/** Comes with the first of them: the names of what each one needs would grow in the page's first script. */
export const screens = {
  MarkdownFilePreview: () => import('./previews/file-previews').then(file => file.MarkdownFilePreview),
  CodeFilePreview: () => import('./previews/file-previews').then(file => file.CodeFilePreview),
}
