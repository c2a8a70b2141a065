/**
 * `TavrikFlavoredMarkdown`: the one dialect in which markdown is read, by page and server alike.
 * On top of the parser's own: formulas, marked and inserted words, styles in the titles of pictures and links, numbered code.
 * What comes out may hold raw HTML of whoever wrote it: it enters a page through the sanitizer only.
 */
import Parser, { type MarkdownIt, type RendererRule } from 'markdown-it'
import { type CodeHighlightService, makeCodeHighlighting } from './code'
import { MarkdownMathPlugin, type TypesetMath } from './math'
import { MarkdownHighlightPlugin, MarkdownInsertPlugin } from './pairs'
import { MarkdownTablePlugin } from './table'

/** What a host adds. A server has none of it. */
export interface MarkdownTools {
  getAttributesForLink?: (link: { url: string }) => { href?: string; target?: string }
  getTypesetter?: () => TypesetMath | undefined
  code?: CodeHighlightService
}

const refusedSchemes = ['vbscript', 'javascript', 'file']

/** `A caption [width: 200px]`: the last brackets of a title hold styles. */
function readTitle(title: unknown): { title: string; styles: string } {
  if (typeof title !== 'string') return { title: '', styles: '' }
  for (let place = title.lastIndexOf(']'); place >= 0; place--) {
    const end = title[place] === '[' ? title.indexOf(']', place) : 0
    if (end > place + 1)
      return { title: title.slice(0, place) + title.slice(end + 1), styles: title.slice(place + 1, end) }
  }
  return { title, styles: '' }
}

export function TavrikFlavoredMarkdown(
  parser: MarkdownIt,
  { getAttributesForLink, getTypesetter = () => undefined, code }: MarkdownTools = {},
): void {
  const { escapeHtml, unescapeAll } = parser.utils
  const { highlight, getLanguageClassName } = code ?? makeCodeHighlighting(() => undefined)
  MarkdownMathPlugin(parser, { getTypesetter })
  MarkdownHighlightPlugin(parser)
  MarkdownInsertPlugin(parser)
  parser.set({ linkify: true })
  MarkdownTablePlugin(parser)

  parser.validateLink = url => {
    const address = unescapeAll(url.trim().toLowerCase())
    if (!address.includes(':')) return true
    const scheme = address.slice(0, address.indexOf(':'))
    return !refusedSchemes.includes(scheme) && (scheme !== 'data' || address.startsWith('data:image/'))
  }

  const write = (tag: string, attributes: Record<string, string | undefined>) =>
    `<${tag}${Object.entries(attributes)
      .map(([name, value]) => (value === undefined ? '' : ` ${name}="${escapeHtml(value)}"`))
      .join('')}`

  const writeImage: RendererRule = (tokens, index, options, env, renderer) => {
    const token = tokens[index]
    const alt = renderer.renderInlineAsText(token?.children ?? [], options, env)
    const { title, styles } = readTitle(token?.attrGet('title'))
    return `${write('img', { src: String(token?.attrGet('src') ?? ''), alt, title: title || alt, style: styles || undefined })}>`
  }
  const openLink: RendererRule = (tokens, index) => {
    const token = tokens[index]
    const url = String(token?.attrGet('href') ?? '')
    const { title, styles } = readTitle(token?.attrGet('title'))
    const { href, target } = getAttributesForLink?.({ url }) ?? { href: url }
    return `${write('a', { href, title, rel: 'noreferrer', target, style: styles || undefined })}>`
  }
  const writeFence: RendererRule = (tokens, index) => {
    const { content = '', info = '' } = tokens[index] ?? {}
    const words = unescapeAll(info).trim().split(/\s+/)
    const language = words[0]
    const isNumbered = words.includes('line-numbers')
    const classNames = [
      'tavrik-code-block',
      'tavrik-code-block--multiline',
      getLanguageClassName({ language }),
      isNumbered && 'tavrik-code-block--line-numbers',
    ]
    const lines = content.replace(/\n$/, '').split('\n')
    const numbers = content ? lines.map((_, line) => `<span>${line + 1}</span>`).join('') : ''
    const gutter = isNumbered
      ? `<span aria-hidden="true" class="tavrik-code-block__line-numbers unselectable">${numbers}</span>`
      : ''
    return `<pre><code class="${classNames.filter(Boolean).join(' ')}">${highlight({ language, code: content })}${gutter}</code></pre>\n`
  }
  Object.assign(parser.renderer.rules, {
    image: writeImage,
    link_open: openLink,
    fence: writeFence,
    code_block: (tokens, index) =>
      `<pre><code class="tavrik-code-block tavrik-code-block--multiline">${escapeHtml(tokens[index]?.content ?? '')}</code></pre>\n`,
    code_inline: (tokens, index) =>
      `<code class="tavrik-code-block tavrik-code-block--singleline">${escapeHtml(tokens[index]?.content ?? '')}</code>`,
    ordered_list_open: (tokens, index) => `<ol start="${tokens[index]?.attrGet('start') ?? 1}">\n`,
    softbreak: (_tokens, _index, { breaks, xhtmlOut }) => (breaks ? (xhtmlOut ? '<br />' : '<br>') : '\n'),
  } satisfies Record<string, RendererRule>)
}

/** Raw HTML goes through, and every line break is one. */
export function makeMarkdownParser(tools?: MarkdownTools): MarkdownIt {
  const parser = new Parser({ html: true, breaks: true })
  TavrikFlavoredMarkdown(parser, tools)
  return parser
}
