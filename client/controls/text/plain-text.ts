/** Texts with a form of their own, as the one line that a cell has room for. */
import { memoize } from 'es-toolkit'
import type { EntryValueTypes } from '#contract/entries'
import { unescapeHtml } from '#shared/text/escape'
import { writeTablesPlainly } from '#shared/text/markdown-tables'

/** Parsing is dear, and the same cells are drawn again and again while people scroll. */
const remembered = 500
const cache = new Map<string, string>()
const recent = {
  get: (text: string) => cache.get(text),
  has: (text: string) => cache.has(text),
  set(text: string, plain: string) {
    if (cache.size >= remembered) cache.clear()
    cache.set(text, plain)
  },
  delete: (text: string) => cache.delete(text),
  clear: () => cache.clear(),
  get size() {
    return cache.size
  },
}

const inOneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/** The parser runs no script and loads nothing. Blocks that follow each other are not one word. */
const ofHtml = memoize(
  (html: string) => {
    const { body } = new DOMParser().parseFromString(
      html.replace(/<(?=\/?(?:p|div|li|h\d|br|td|th|tr|blockquote|pre)\b)/gi, ' <'),
      'text/html',
    )
    // Lists keep their numbers: some of them are days.
    for (const list of body.querySelectorAll('ol')) {
      const items = [...list.children].filter(({ localName }) => localName === 'li')
      for (const [index, item] of items.entries()) item.prepend(`${list.start + index}. `)
    }
    return inOneLine(body.textContent ?? '')
  },
  { cache: recent },
)

/** Nothing here looks far ahead: strangers write such texts too, and the page would stand still for minutes. */
const ofMarkdown = (markdown: string) =>
  inOneLine(
    unescapeHtml(
      writeTablesPlainly(markdown)
        .replace(/^[ \t]*(?:#{1,6}|>|[-*+])\s+(?:\[[ x]\]\s+)?/gm, '')
        .replace(/!?\[([^[\]]*)\]\([^()]*(?:\([^()]*\)[^()]*)*\)/g, '$1')
        .replace(/(\*\*|__|~~|`{1,3})(.{1,500}?)\1/g, '$2')
        .replace(/(^|[\s(])([*_])(\S.{0,500}?)\2(?=[\s).,:;!?]|$)/g, '$1$3')
        // What only looks like markup was written so, as formulas do with the values of other fields.
        .replace(/\\([!-/:-@[-`{-~])/g, '$1'),
    ),
  )

export function toPlainText(text: string, type: EntryValueTypes['textType'] | undefined): string {
  if (!type || type === 'plain') return text
  return type === 'html' ? ofHtml(text) : ofMarkdown(text)
}
