/**
 * Formatted text as plain text, for other programs and for fields that know no formats: one line a line, lists with their
 * signs, and the cells of a row with a tab between them.
 */

const blocks =
  'address,article,aside,blockquote,dd,details,div,dl,dt,fieldset,figcaption,figure,footer,h1,h2,h3,h4,h5,h6,header,hr,li,main,ol,p,pre,section,summary,table,tbody,thead,tfoot,tr,ul'
const isElement = (node: Node): node is HTMLElement => node.nodeType === Node.ELEMENT_NODE
const isBlock = (node: Node): boolean =>
  isElement(node) && (node.matches(blocks) || node.querySelector(blocks) !== null)
const inOneLine = (text: string): string =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .join(' ')

interface Part {
  text: string
  /** Lines follow each other closely. Lists, tables and headings stand apart. */
  isLine: boolean
}

function writePicture(picture: HTMLElement): string {
  const address = picture.getAttribute('src') ?? ''
  return /^data:/i.test(address) || !URL.canParse(address, location.href)
    ? (picture.getAttribute('alt') ?? '')
    : new URL(address, location.href).href
}

function writeWords(node: Node): string {
  // Line ends in the source are the layout of whoever wrote it. Spaces that stay side by side are stored as fixed ones.
  if (node.nodeType === Node.TEXT_NODE) return (node.nodeValue ?? '').replace(/(?<!\s)\s*[\n\r]\s*/g, ' ')
  if (!isElement(node) || node.matches('style, script, template')) return ''
  if (node.localName === 'br') return '\n'
  return node.localName === 'img' ? writePicture(node) : [...node.childNodes].map(writeWords).join('')
}

function partsOf(parent: ParentNode): Part[] {
  const parts: Part[] = []
  let words: string | undefined
  const endLine = () => {
    // Browsers show no line behind a break at the end, and no spaces between two blocks.
    if (words?.trim() || words?.includes('\n')) parts.push({ text: words.replace(/\n$/, ''), isLine: true })
    words = undefined
  }
  for (const node of parent.childNodes) {
    if (!isBlock(node)) {
      words = (words ?? '') + writeWords(node)
      continue
    }
    endLine()
    const element = node as HTMLElement
    parts.push({ text: writeBlock(element), isLine: !element.matches('ol, ul, table, pre, h1, h2, h3, h4, h5, h6') })
  }
  endLine()
  return parts
}

const writeInside = (parent: ParentNode): string =>
  partsOf(parent)
    .map(({ text }) => text)
    .join('\n')

function writeItem(item: HTMLElement): string {
  const list = item.parentElement
  const place = [...(list?.children ?? [])].indexOf(item)
  const sign = list instanceof HTMLOListElement ? `${list.start + place}. ` : '- '
  return sign + writeInside(item).replaceAll('\n', `\n${' '.repeat(sign.length)}`)
}

const writeRow = (row: HTMLElement): string => [...row.children].map(cell => inOneLine(writeInside(cell))).join('\t')

function writeBlock(block: HTMLElement): string {
  switch (block.localName) {
    case 'li':
      return writeItem(block)
    case 'tr':
      return writeRow(block)
    case 'pre':
      return (block.textContent ?? '').replace(/\n$/, '')
    case 'hr':
      return '---'
    default:
      return writeInside(block)
  }
}

export function writeLines(content: ParentNode): string {
  const parts = partsOf(content)
  const written = parts.map(({ text, isLine }, index) => {
    const above = parts[index - 1]
    if (!above) return text
    const isApart = !(isLine && above.isLine) && text !== '' && above.text !== ''
    return (isApart ? '\n\n' : '\n') + text
  })
  return written
    .join('')
    .replaceAll('\u00a0', ' ')
    .replace(/^\n+|\n+$/g, '')
}
