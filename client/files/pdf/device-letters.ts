/**
 * The library's font has Latin, Greek and Cyrillic letters. A text with others, such as Chinese, Arabic or emojis, would
 * show boxes: it is drawn with the fonts of this device, each line as a picture.
 */
import type { TDocumentDefinitions } from 'pdfmake/interfaces'

/** All that the font has, and what is only a place to break. */
const letters =
  '\\s -~\u00a0-\u017f\u018f\u0192\u01a0\u01a1\u01af\u01b0\u01f0\u01fa-\u01ff\u0218-\u021b\u0237\u0259\u02bc\u02c6\u02c7\u02c9' +
  '\u02d8-\u02dd\u02f3\u0300\u0301\u0303\u0309\u030f\u0323\u0384-\u03ce\u03d1\u03d2\u03d6\u0400-\u0486\u0488-\u0513\u1e00\u1e01' +
  '\u1e3e\u1e3f\u1e80-\u1e85\u1e9e\u1ea0-\u1ef9\u1f4d\u2000-\u200b\u2010\u2011\u2013-\u2015\u2017-\u201e\u2020-\u2022\u2025-\u2027\u2030\u2032\u2033\u2039\u203a\u203c\u2044\u2070\u2074-\u208e' +
  '\u20a3\u20a4\u20a6-\u20ac\u20b1\u20b9\u20ba\u20bc\u20bd\u2105\u2113\u2116\u2122\u2126\u212e\u215b-\u215e\u2202\u2206\u220f\u2211\u2212\u221a\u221e\u222b\u2248\u2260' +
  '\u2264\u2265\u25a0\u25ca\u25cb\u25cf\ufb01-\ufb04'
const missing = new RegExp(`[^${letters}]`, 'u')
const rightToLeft =
  /^[^\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Han}]*[\u0590-\u08ff\ufb1d-\ufefc]/u

/** What these documents hold, as far as it says where a text stands and how it looks. */
interface Part {
  text?: string | Part | (string | Part)[]
  stack?: (string | Part)[]
  columns?: (string | Part)[]
  ul?: (string | Part)[]
  ol?: (string | Part)[]
  table?: { widths?: unknown[]; body: (string | Part)[][] }
  width?: unknown
  margin?: number | number[]
  fontSize?: number
  bold?: boolean
  color?: string
}
interface Look {
  /** In points, as the size. */
  width: number
  fontSize: number
  bold: boolean
  color: string
}

interface Picture {
  image: string
  width: number
  height: number
  direction: 'ltr' | 'rtl'
}

/** Pixels for each point: as sharp as a printer needs it. */
const scale = 3
const [lineHeight, baseline] = [1.35, 0.95]
const a4 = [595, 842] as const
const listIndent = 20

export async function drawMissingLetters(paper: TDocumentDefinitions): Promise<TDocumentDefinitions> {
  const context = globalThis.OffscreenCanvas && new OffscreenCanvas(1, 1).getContext('2d', { alpha: false })
  if (!context) return paper
  const pageWidth = a4[paper.pageOrientation === 'landscape' ? 1 : 0]
  const { fontSize = 12 } = paper.defaultStyle ?? {}
  const width = pageWidth - sidesOf(paper.pageMargins as Part['margin'], 40)
  const content = await convert(paper.content as Part, { width, fontSize, bold: false, color: '#000000' })
  return { ...paper, content: content as TDocumentDefinitions['content'] }

  async function convert(part: string | Part | (string | Part)[], around: Look): Promise<unknown> {
    if (typeof part === 'string') return missing.test(part) ? { stack: await draw(part, around) } : part
    if (Array.isArray(part)) return convertAll(part, around)
    const look = {
      width: (typeof part.width === 'number' ? part.width : around.width) - sidesOf(part.margin),
      fontSize: part.fontSize ?? around.fontSize,
      bold: part.bold ?? around.bold,
      color: part.color ?? around.color,
    }
    const { text, stack, columns, ul, ol, table } = part
    if (text !== undefined) {
      const whole = textOf(text)
      if (!missing.test(whole)) return part
      const { text: _, ...rest } = part
      const [first] = [text].flat()
      return { ...rest, stack: await draw(whole, { ...look, ...(typeof first === 'object' && pickLook(first)) }) }
    }
    if (stack) return { ...part, stack: await convertAll(stack, look) }
    if (ul) return { ...part, ul: await convertAll(ul, { ...look, width: look.width - listIndent }) }
    if (ol) return { ...part, ol: await convertAll(ol, { ...look, width: look.width - listIndent }) }
    if (columns) {
      const fixed = columns.map(column => (typeof column === 'object' && Number(column.width)) || 0)
      const left = look.width - fixed.reduce((sum, each) => sum + each, 0)
      const width = left / Math.max(1, fixed.filter(each => !each).length)
      return { ...part, columns: await convertAll(columns, { ...look, width }) }
    }
    if (!table) return part
    const body = []
    for (const row of table.body) {
      const cells = []
      for (const [place, cell] of row.entries()) {
        const width = Number(table.widths?.[place]) || look.width / row.length - 10
        cells.push(await convert(cell, { ...look, width }))
      }
      body.push(cells)
    }
    return { ...part, table: { ...table, body } }
  }

  async function convertAll(parts: readonly (string | Part)[], look: Look): Promise<unknown[]> {
    const converted = []
    for (const part of parts) converted.push(await convert(part, look))
    return converted
  }

  async function draw(text: string, look: Look): Promise<unknown[]> {
    const pictures: Picture[] = []
    /** Where lines from right to left begin. */
    let edge = 0
    for (const paragraph of text.replaceAll('\u200b', '').split('\n')) {
      const direction = rightToLeft.test(paragraph) ? 'rtl' : 'ltr'
      for (const line of breakLines(paragraph, look)) {
        const picture = await drawLine(line, direction, look)
        pictures.push(picture)
        if (direction === 'rtl') edge = Math.max(edge, picture.width)
      }
    }
    return pictures.map(({ direction, ...picture }) => ({
      ...picture,
      margin: [direction === 'rtl' ? edge - picture.width : 0, 0, 0, 0],
    }))
  }

  function breakLines(paragraph: string, { width, fontSize, bold }: Look): string[] {
    if (!context) return []
    context.font = fontOf(fontSize, bold)
    const fits = (line: string) => context.measureText(line.trimEnd()).width <= width
    const lines: string[] = []
    let line = ''
    for (const word of wordsOf(paragraph)) {
      for (const piece of fits(word) ? [word] : word) {
        if (line && !fits(line + piece)) {
          lines.push(line)
          line = ''
        }
        line += piece
      }
    }
    return [...lines, line]
  }
}

async function drawLine(
  line: string,
  direction: Picture['direction'],
  { width, fontSize, bold, color }: Look,
): Promise<Picture> {
  const height = fontSize * lineHeight
  const font = fontOf(fontSize, bold)
  const canvas = new OffscreenCanvas(1, Math.ceil(height * scale))
  const context = canvas.getContext('2d', {
    alpha: false,
    willReadFrequently: true,
  }) as OffscreenCanvasRenderingContext2D
  context.font = font
  const own = Math.min(width, Math.ceil(context.measureText(line.trimEnd()).width) + 1)
  canvas.width = Math.ceil(own * scale)
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.scale(scale, scale)
  context.font = font
  context.fillStyle = color
  context.textAlign = 'left'
  context.direction = direction
  context.fillText(line.trimEnd(), 0, fontSize * baseline)
  const image = new FileReaderSync().readAsDataURL(await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }))
  return { image, width: own, height, direction }
}

const fontOf = (size: number, isBold: boolean) => `${isBold ? 'bold ' : ''}${size}px Roboto, Arial, sans-serif`

/** Marks such as a comma stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)) {
    if (isWordLike || !words.length) words.push(segment)
    else words.push((words.pop() ?? '') + segment)
  }
  return words
}

function textOf(text: string | Part | (string | Part)[] = ''): string {
  if (typeof text === 'string') return text
  return Array.isArray(text) ? text.map(textOf).join('') : textOf(text.text)
}

const pickLook = ({ fontSize, bold, color }: Part) => ({
  ...(fontSize && { fontSize }),
  ...(bold && { bold }),
  ...(color && { color }),
})

/** Left and right together. */
function sidesOf(margin: Part['margin'], usual = 0): number {
  if (margin === undefined) return 2 * usual
  if (typeof margin === 'number') return 2 * margin
  const [left = 0, , right = left] = margin
  return left + right
}
