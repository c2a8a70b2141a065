/** A table on paper. Where it is wider than a page, it goes on with its first column on further pages. */
import { sumBy } from 'es-toolkit'
import type { Content } from 'pdfmake/interfaces'
import { printable } from '#shared/text/paper'
import type { PdfDefinition } from './draw-pdf'
import { cellPadding } from './layouts'

export interface PdfColumn {
  name: string
  widthMm: number
  /** Stands at the end of its column, so that amounts can be compared and added up. */
  isNumber?: boolean
}
export interface PdfTable {
  title: string
  /** The first one stands on every page. */
  columns: readonly PdfColumn[]
  rows: readonly (readonly string[])[]
}

const pointsPerMm = 72 / 25.4
/** A4 on its side, without its margins: an id, a text and six other columns stand beside each other. */
const [pageWidthMm, marginMm] = [297, 8]
const innerWidthMm = pageWidthMm - 2 * marginMm

/** One column alone on a second page helps nobody: all of them give a little of their width. */
const maxWantedMm = innerWidthMm * 1.25
export function squeeze(columns: readonly PdfColumn[]): readonly PdfColumn[] {
  const wanted = sumBy(columns, ({ widthMm }) => widthMm)
  if (wanted <= innerWidthMm || wanted > maxWantedMm) return columns
  return columns.map(column => ({ ...column, widthMm: Math.floor((column.widthMm * innerWidthMm) / wanted) }))
}

/** The places of the columns that stand beside each other, without the first. */
export function breakColumns(columns: readonly PdfColumn[]): number[][] {
  const room = innerWidthMm - (columns[0]?.widthMm ?? 0)
  const groups: number[][] = [[]]
  let used = 0
  for (const [place, { widthMm }] of columns.entries()) {
    if (place === 0) continue
    if (used + widthMm > room && used > 0) {
      groups.push([])
      used = 0
    }
    groups.at(-1)?.push(place)
    used += widthMm
  }
  return groups
}

/** A column holds no longer ones. */
const maxWordLength = 40

export function describeTable({ title, columns: wanted, rows }: PdfTable): PdfDefinition {
  const columns = squeeze(wanted)
  const tables = breakColumns(columns).map((places, group): Content => {
    const shown = [0, ...places]
    const write = (place: number, text: string) => ({
      text: printable(text, maxWordLength),
      alignment: columns[place]?.isNumber ? ('right' as const) : ('left' as const),
    })
    return {
      ...(group > 0 && { pageBreak: 'before' }),
      layout: 'quiet',
      table: {
        headerRows: 1,
        dontBreakRows: true,
        widths: shown.map(place => (columns[place]?.widthMm ?? 0) * pointsPerMm - 2 * cellPadding),
        body: [
          shown.map(place => ({ ...write(place, columns[place]?.name ?? ''), bold: true })),
          ...rows.map(row => shown.map(place => write(place, row[place] ?? ''))),
        ],
      },
    }
  })
  return {
    info: { title },
    pageSize: 'A4',
    pageOrientation: 'landscape',
    pageMargins: marginMm * pointsPerMm,
    defaultStyle: { fontSize: 8.5, lineHeight: 1.15 },
    content: [{ text: printable(title), bold: true, fontSize: 15, margin: [0, 0, 0, 8] }, ...tables],
  }
}
