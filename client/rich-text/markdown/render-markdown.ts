/** Markdown as HTML. Typesetter and highlighter come with the first text that holds a formula or a block of code. */
import type { Services } from '#client/core'
import { type CodeHighlightService, type Highlighter, makeCodeHighlighting } from '#shared/markdown/code'
import { makeMarkdownParser } from '#shared/markdown/flavored-markdown'
import type { TypesetMath } from '#shared/markdown/math'

let highlighter: Highlighter | undefined
let typesetMath: TypesetMath | undefined

export const codeHighlighting: CodeHighlightService = makeCodeHighlighting(() => highlighter)

export async function loadHighlighter(): Promise<void> {
  highlighter ??= (await import('./highlighter')).highlighter
}
async function loadTypesetter(): Promise<TypesetMath> {
  typesetMath ??= (await import('./typeset-math')).typesetMath
  return typesetMath
}

const hasMath = (markdown: string): boolean => markdown.includes('$$')
const hasCode = (markdown: string): boolean => /^[ >\-*+\d.)]*(```|~~~)/m.test(markdown)

/**
 * For whoever has to answer at once, many times over. What formulas and code need comes later: `onToolsLoaded` says when
 * to ask again.
 */
export function makeInstantMarkdown(
  { getAttributesForLink }: Pick<Services['TavrikUrlService'], 'getAttributesForLink'>,
  onToolsLoaded: () => void,
): (markdown: string) => string {
  const parser = makeMarkdownParser({ getAttributesForLink, getTypesetter: () => typesetMath, code: codeHighlighting })
  const fetching = new Set<() => Promise<unknown>>()
  function fetchOnce(tool: () => Promise<unknown>): void {
    if (fetching.has(tool)) return
    fetching.add(tool)
    tool().then(onToolsLoaded, () => fetching.delete(tool))
  }
  return markdown => {
    if (!typesetMath && hasMath(markdown)) fetchOnce(loadTypesetter)
    if (!highlighter && hasCode(markdown)) fetchOnce(loadHighlighter)
    return parser.render(markdown)
  }
}

export function makeRenderMarkdown({
  getAttributesForLink,
}: Pick<Services['TavrikUrlService'], 'getAttributesForLink'>) {
  const parser = makeMarkdownParser({ getAttributesForLink, getTypesetter: () => typesetMath, code: codeHighlighting })
  return async (markdown: string): Promise<string> => {
    await Promise.all([hasMath(markdown) && loadTypesetter(), hasCode(markdown) && loadHighlighter()])
    return parser.render(markdown)
  }
}
