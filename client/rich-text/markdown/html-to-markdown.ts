/** HTML as markdown of our dialect. What markdown has no way for stays HTML inside it, so that nothing is lost. */
import TurndownService from 'turndown'
import { sanitizeHtml } from '#client/core'
import { convertTable } from './html-table'

const inOneLine = (text: string): string => text.replace(/\s*\n\s*/g, ' ').trim()
/** An empty line would end the HTML. */
const asBlock = (element: Element): string => `\n\n${element.outerHTML.replace(/\n\s*\n/g, '\n')}\n\n`
const asAddress = (address: string): string =>
  /[\s()<>]/.test(address) ? `<${address.replace(/[<>\n]/g, encodeURIComponent)}>` : address

/** Cells that hold more than words would lose it. */
const isRichTable = (table: Element): boolean =>
  table.querySelector('img, a, ul, ol, table, pre, video, audio, svg, [colspan], [rowspan]') !== null

function writeTable(table: Element): string {
  const converted = isRichTable(table) ? undefined : convertTable(table)
  return converted && 'markdown' in converted ? `\n\n${converted.markdown}\n\n` : asBlock(table)
}

function writeImage(image: HTMLElement): string {
  const address = image.getAttribute('src')
  if (!address) return ''
  const alt = inOneLine(image.getAttribute('alt') ?? '')
  const sizes = ['width', 'height'].flatMap(side =>
    /^\d+$/.test(image.getAttribute(side) ?? '') ? `${side}: ${image.getAttribute(side)}px` : [],
  )
  const styles = [...sizes, image.getAttribute('style')].filter(Boolean).join('; ')
  const title = inOneLine(image.title === alt ? '' : image.title) + (styles ? `[${styles}]` : '')
  return `![${escapeMarkdown(alt)}](${asAddress(address)}${title ? ` "${title.replaceAll('"', '&quot;')}"` : ''})`
}

function writeCode(block: HTMLElement): string {
  const code = (block.querySelector('code') ?? block).cloneNode(true) as HTMLElement
  const numbers = code.querySelector('.tavrik-code-block__line-numbers')
  numbers?.remove()
  const text = (code.textContent ?? '').replace(/\n$/, '')
  const fence = '`'.repeat(Math.max(3, ...(text.match(/`{3,}/g) ?? []).map(({ length }) => length + 1)))
  const language = /(?:^|\s)language-(\S+)/.exec(code.className)?.[1] ?? ''
  return `\n\n${fence}${language}${numbers ? ' line-numbers' : ''}\n${text}\n${fence}\n\n`
}

/** What stands around words in our dialect, and tags that it lacks. */
const marks: Readonly<Record<string, readonly [string, string]>> = {
  MARK: ['^^', '^^'],
  INS: ['++', '++'],
  DEL: ['~~', '~~'],
  S: ['~~', '~~'],
  STRIKE: ['~~', '~~'],
  ...Object.fromEntries(
    ['U', 'SUB', 'SUP', 'SMALL', 'BIG'].map(tag => [tag, [`<${tag.toLowerCase()}>`, `</${tag.toLowerCase()}>`]]),
  ),
}
const media = ['svg', 'video', 'audio', 'details']
/** Documents show the address of a link as its title. */
const isAddressOf = (title: string, address: string): boolean =>
  URL.canParse(title) && URL.canParse(address) && new URL(title).href === new URL(address).href
const isMath = (element: Element): boolean => element.classList.contains('tavrik-math')

/** As people write it: one blank behind the sign, and no empty line between items of one paragraph each. */
function writeItem(content: string, item: HTMLElement): string {
  const list = item.parentElement
  const number = Number(list?.getAttribute('start') ?? 1) + [...(list?.children ?? [])].indexOf(item)
  const marker = list?.nodeName === 'OL' ? `${number}. ` : '- '
  const lines = content.trim().replace(/\n(?=[^\n])/g, `\n${' '.repeat(marker.length)}`)
  return marker + lines + (item.nextElementSibling ? '\n' : '')
}

const converter = new TurndownService({
  headingStyle: 'atx',
  codeBlockStyle: 'fenced',
  bulletListMarker: '-',
  emDelimiter: '*',
  br: '',
  blankReplacement: (_content, node) => {
    if (media.includes(node.nodeName.toLowerCase()) || node.querySelector('svg')) return node.outerHTML
    return (node as HTMLElement & { isBlock?: boolean }).isBlock ? '\n\n' : ''
  },
})
const escapeUsual = converter.escape.bind(converter)
/** Besides the library's own: what would begin markup of our dialect, or HTML. */
const escapeMarkdown = (text: string): string =>
  escapeUsual(text)
    .replace(/<(?=[a-z/!?])/gi, '\\<')
    .replace(/&(?=#?\w+;)/g, '\\&')
    .replace(/(\^|\+|\$)(?=\1)/g, '\\$1')
    .replace(/~(?=~)/g, '\\~')
converter.escape = escapeMarkdown

converter
  .addRule('marks', {
    filter: node => node.nodeName in marks,
    replacement(content, node) {
      const [before, after] = marks[node.nodeName] ?? ['', '']
      return content.trim() ? before + content + after : content
    },
  })
  .addRule('media', {
    filter: node => media.includes(node.nodeName.toLowerCase()),
    replacement: (_content, node) => asBlock(node),
  })
  .addRule('image', { filter: 'img', replacement: (_content, node) => writeImage(node) })
  .addRule('code', { filter: 'pre', replacement: (_content, node) => writeCode(node) })
  .addRule('math', { filter: isMath, replacement: (_content, node) => `$$${node.title}$$` })
  .addRule('link', {
    filter: 'a',
    replacement(content, node) {
      const address = node.getAttribute('href')
      if (node.hasAttribute('tavrik-inline')) return node.outerHTML
      if (!address) return content
      const title = isAddressOf(node.title, address) ? '' : inOneLine(node.title)
      return `[${inOneLine(content)}${title && ` | ${title}`}](${asAddress(address)})`
    },
  })
  .addRule('heading', {
    filter: ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'],
    replacement: (content, node) => `\n\n${'#'.repeat(Number(node.nodeName[1]))} ${inOneLine(content)}\n`,
  })
  .addRule('item', { filter: 'li', replacement: writeItem })
  .addRule('table', { filter: 'table', replacement: (_content, node) => writeTable(node) })

const withoutPrograms = (html: string): string => html.replace(/<(script|style)\b[^>]*>[\s\S]*?<\/\1\s*>/gi, '')

/** Spreadsheets copy whole documents. The sanitizer would write the tags around their content as words. */
const contentOf = (html: string): string =>
  /<(html|body)\b/i.test(html) ? new DOMParser().parseFromString(html, 'text/html').body.innerHTML : html

export async function convertHtmlToMarkdown(html: string): Promise<string> {
  return converter.turndown(await sanitizeHtml(contentOf(withoutPrograms(html))))
}
