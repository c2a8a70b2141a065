/** How files of markdown and code are looked at. The preview of files shows these by their names. */
import { component, type Observable, type Scope } from '#client/core'
import { readFileAsText } from '#client/files'
import { Spinner } from '#client/ui'
import { codeHighlighting } from '../markdown/render-markdown'
import { CodeBlock } from '../view/code-block'
import { RichText } from '../view/rich-text'

/** Nothing while it is read. */
const readText = (scope: Scope, blob$: Observable<Blob>) =>
  scope.AsyncComputedObservableValue([blob$], readFileAsText, undefined as string | undefined)

export const MarkdownFilePreview = component<{ blob: Blob }>('tavrikMarkdownFilePreview', ({ blob$ }, scope) => {
  const text$ = readText(scope, blob$)
  return () => {
    const markdown = text$.getValue()
    return markdown === undefined ? (
      <Spinner />
    ) : (
      <RichText class="tavrik-text-preview" text={markdown} textType="markdown" />
    )
  }
})

export const CodeFilePreview = component<{ blob: Blob; fileName?: string }>(
  'tavrikCodeFilePreview',
  ({ blob$, fileName$ }, scope) => {
    const text$ = readText(scope, blob$)
    const { getFileExtension } = scope.service('TavrikFileService')
    return () => {
      const code = text$.getValue()
      const language =
        codeHighlighting.getLanguageForMimeType(blob$.getValue().type) ??
        getFileExtension({ fileName: fileName$.getValue() })
      return code === undefined ? <Spinner /> : <CodeBlock code={code} language={language} />
    }
  },
)
