/** A page of a notebook on paper: its blocks as nested lists, with their headings, tables, code and pictures. */
import type { Content, ContentText, TableCell } from 'pdfmake/interfaces'
import { drawPdf } from '#client/files'
import { printable } from '#shared/text/paper'

export interface PrintedBlock {
  /** 0 for the page's own title. */
  depth: number
  /** Sanitized. */
  html: string
}

type Style = Partial<
  Pick<ContentText, 'bold' | 'italics' | 'decoration' | 'color' | 'background' | 'link' | 'fontSize'>
>

/** In points. */
const indentPerLevel = 15
const contentWidth = 475

const styleByTag: Readonly<Record<string, Style>> = {
  B: { bold: true },
  STRONG: { bold: true },
  I: { italics: true },
  EM: { italics: true },
  U: { decoration: 'underline' },
  INS: { decoration: 'underline' },
  S: { decoration: 'lineThrough' },
  DEL: { decoration: 'lineThrough' },
  MARK: { background: '#fff2c2' },
  CODE: { background: '#f1f2f3' },
  H1: { bold: true, fontSize: 16 },
  H2: { bold: true, fontSize: 14 },
  H3: { bold: true, fontSize: 12 },
}
const breaksLine = new Set(['P', 'DIV', 'H1', 'H2', 'H3', 'H4', 'H5', 'H6', 'BLOCKQUOTE', 'LI'])

/** The pictures have to be loaded before: the library takes no addresses. */
type Pictures = ReadonlyMap<string, string>

export function writeNodes(nodes: Iterable<Node>, style: Style, pictures: Pictures): Content[] {
  const content: Content[] = []
  let line: ContentText[] = []
  const endLine = () => {
    if (line.some(({ text }) => String(text).trim())) content.push({ text: line, margin: [0, 0, 0, 2] })
    line = []
  }
  function write(node: Node, own: Style): void {
    if (node instanceof Text) {
      line.push({ text: printable(node.data.replace(/\s+/g, ' ')), ...own })
      return
    }
    if (!(node instanceof HTMLElement)) return
    const inner = { ...own, ...styleByTag[node.tagName], ...linkOf(node), ...colorsOf(node) }
    const block = writeBlock(node, inner, pictures)
    if (block) {
      endLine()
      content.push(block)
    } else if (node.tagName === 'BR') endLine()
    // Letters alone would not say what is a fraction: the formula stands there as it was written.
    else if (node.classList.contains('tavrik-math')) line.push({ text: printable(node.title), ...own })
    else {
      if (breaksLine.has(node.tagName)) endLine()
      for (const child of node.childNodes) write(child, inner)
      if (breaksLine.has(node.tagName)) endLine()
    }
  }
  for (const node of nodes) write(node, style)
  endLine()
  return content
}

const linkOf = (node: HTMLElement): Style =>
  node instanceof HTMLAnchorElement && /^https?:/.test(node.href) ? { link: node.href, color: '#066e73' } : {}

/** The library knows names and "#rrggbb". */
function toPaperColor(color: string): string | undefined {
  const parts = /^rgba?\((\d+), (\d+), (\d+)/.exec(color)?.slice(1)
  if (parts) return `#${parts.map(part => Number(part).toString(16).padStart(2, '0')).join('')}`
  return /^[a-z]+$/.test(color) ? color : undefined
}
function colorsOf({ style }: HTMLElement): Style {
  const color = toPaperColor(style.color)
  const background = toPaperColor(style.backgroundColor)
  return { ...(color && { color }), ...(background && { background }) }
}

/** Nothing for what stands in a line. */
function writeBlock(node: HTMLElement, style: Style, pictures: Pictures): Content | undefined {
  const itemsOf = (list: HTMLElement) =>
    [...list.children].map(item => ({ stack: writeNodes(item.childNodes, style, pictures) }))
  if (node.tagName === 'UL') return { ul: itemsOf(node) }
  if (node.tagName === 'OL') return { ol: itemsOf(node) }
  if (node.tagName === 'PRE')
    return { text: printable(node.textContent ?? ''), preserveLeadingSpaces: true, background: '#f1f2f3', fontSize: 9 }
  if (node instanceof HTMLImageElement) {
    const image = pictures.get(node.src)
    return image ? { image, fit: [contentWidth / 2, 300], margin: [0, 4, 0, 4] } : { text: printable(node.alt) }
  }
  if (node instanceof HTMLTableElement) {
    const rows = [...node.rows].map(row =>
      [...row.cells].map(
        (cell): TableCell => ({
          stack: writeNodes(cell.childNodes, cell.tagName === 'TH' ? { ...style, bold: true } : style, pictures),
        }),
      ),
    )
    const width = Math.max(0, ...rows.map(row => row.length))
    const body = rows.map(row => [
      ...row,
      ...Array.from({ length: width - row.length }, (): TableCell => ({ text: '' })),
    ])
    return width ? { table: { body }, layout: 'lightHorizontalLines', margin: [0, 4, 0, 6] } : undefined
  }
  return undefined
}

/** As the library takes them, whatever form they have. One that can't be had is left out, and its name stands there. */
async function loadPictures(addresses: ReadonlySet<string>): Promise<Pictures> {
  const loaded = await Promise.allSettled(
    [...addresses].map(async address => {
      const response = await fetch(address)
      if (!response.ok) throw new Error(`There is no picture at ${address}`)
      const picture = await createImageBitmap(await response.blob())
      const canvas = document.createElement('canvas')
      Object.assign(canvas, { width: picture.width, height: picture.height })
      canvas.getContext('2d')?.drawImage(picture, 0, 0)
      return [address, canvas.toDataURL('image/png')] as const
    }),
  )
  return new Map(loaded.flatMap(each => (each.status === 'fulfilled' ? [each.value] : [])))
}

export async function writePdf(title: string, blocks: readonly PrintedBlock[]): Promise<Blob> {
  const parser = new DOMParser()
  // A document of its own loads and runs nothing.
  const parsed = blocks.map(({ depth, html }) => ({ depth, body: parser.parseFromString(html, 'text/html').body }))
  // Only our own: another site would learn what is printed here.
  const addresses = parsed
    .flatMap(({ body }) => [...body.querySelectorAll('img')].map(image => image.src))
    .filter(address => new URL(address).origin === location.origin)
  const pictures = await loadPictures(new Set(addresses))
  const content = parsed.map(({ depth, body }): Content => {
    const stack = writeNodes(body.childNodes, {}, pictures)
    if (!depth) return { stack, bold: true, fontSize: 24, margin: [0, 0, 0, 12] }
    return { ul: [{ stack: stack.length ? stack : [{ text: ' ' }] }], margin: [(depth - 1) * indentPerLevel, 0, 0, 3] }
  })
  return drawPdf({
    info: { title },
    pageSize: 'A4',
    pageMargins: [60, 60, 60, 60],
    defaultStyle: { fontSize: 11 },
    content,
  })
}
