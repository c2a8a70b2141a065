import { component, Html, ObservableValue } from '#client/core'
import { codeHighlighting, loadHighlighter } from '../markdown/render-markdown'

interface CodeBlockProps {
  code: string
  language?: string | null
}

/** Beyond it colouring would hold up the page: such a text stands there as it is. */
const maxColouredLength = 300_000

/** Code in the colours of its language, once the highlighter has come. */
export const CodeBlock = component<CodeBlockProps>('tavrikCodeBlock', ({ code$, language$ }) => {
  const isHighlighterThere$ = ObservableValue(false)
  void loadHighlighter().then(() => isHighlighterThere$.setValue(true))
  return () => {
    const code = code$.getValue()
    const language =
      isHighlighterThere$.getValue() && code.length <= maxColouredLength ? language$.getValue() : undefined
    const className = `tavrik-code-block tavrik-code-block--multiline ${codeHighlighting.getLanguageClassName({ language }) ?? ''}`
    return (
      <pre>
        <code class={className}>
          <Html isInline html={codeHighlighting.highlight({ code, language })} />
        </code>
      </pre>
    )
  }
})
