import './rich-text.css'
import { component, Html, type Scope } from '#client/core'
import { classes } from '#client/ui'
import { textTypes } from '#shared/constants/data-model/fields'
import { copySelected } from '../clipboard'
import type { TextType } from '../texts/text-service'

interface EmbedRendererProps {
  /** Is sanitized here. */
  html: string
  class?: string
}

/** Formulas of HTML are stored as they are written: their picture is made here. */
async function typesetFormulas(markup: HTMLElement): Promise<void> {
  const formulas = [...markup.querySelectorAll<HTMLElement>('.tavrik-math[title]')].filter(
    formula => !formula.querySelector('.katex'),
  )
  if (!formulas.length) return
  const { typesetInPlace } = await import('../markdown/typeset-math')
  for (const formula of formulas) typesetInPlace(formula)
}

/** HTML that people wrote, with what its marked links lead to. Nothing in it gets beyond its edges. */
export const EmbedRenderer = component<EmbedRendererProps>('tavrikEmbedRenderer', ({ html$, class$ }, scope) => {
  const enliven = (markup: HTMLElement, life: Scope) => {
    void typesetFormulas(markup)
    scope.service('TavrikEmbedRenderService').renderHtmlContent({ element: markup, scope: life })
    life.listen<ClipboardEvent>(markup, 'copy', event => copySelected(markup, event))
  }
  return () => (
    <Html class={classes('tavrik-rich-text ui-prose', class$.getValue())} html={html$.getValue()} enliven={enliven} />
  )
})

interface RichTextProps {
  text: string | null | undefined
  /** Without one it is plain. */
  textType?: TextType | null
  class?: string
}

/** A text as people read it, whatever its type. */
export const RichText = component<RichTextProps>('tavrikRichText', ({ text$, textType$, class$ }, scope) => {
  const texts = scope.service('TextfieldControlService')
  const html$ = scope.AsyncComputedObservableValue(
    [text$, textType$],
    (text, textType) => texts.renderTextAsHTML({ text, textType }),
    '',
  )
  return () => {
    const textType = textType$.getValue() ?? textTypes.PLAIN
    return <EmbedRenderer html={html$.getValue()} class={classes(`tavrik-rich-text--${textType}`, class$.getValue())} />
  }
})
