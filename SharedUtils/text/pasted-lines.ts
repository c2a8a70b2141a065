/** Which cells a pasted text has, and which entries it makes. */

/** The clipboard, or what was kept of it. */
export interface PastedData {
  getData(type: string): string
}

export const normalizeLineEnds = (text: string): string => text.replaceAll('\r\n', '\n').replaceAll('\r', '\n')

// ---- Cells
/** What cells of ours hold. It stands beside their text. */
export const copiedValuesType = 'application/x-tavrik-values+json'

/** Spreadsheets put quotes around a cell that holds a line end or a tab, and double the quotes in there. */
export function splitPastedCells(pasted: string): string[][] {
  const rows: string[][] = [[]]
  const cells = normalizeLineEnds(pasted)
    .replace(/\n$/, '')
    .matchAll(/(?:"((?:[^"]|"")*)"|([^\t\n]*))(\t|\n|$)/g)
  for (const [, quoted, plain = '', end] of cells) {
    rows.at(-1)?.push(quoted?.replaceAll('""', '"') ?? plain)
    if (end === '\n') rows.push([])
    if (end === '') break
  }
  return rows
}

const needsQuotes = (shown: string): boolean => /[\t\n]|^"/.test(shown)
const writeCopiedCell = (shown: string): string => (needsQuotes(shown) ? `"${shown.replaceAll('"', '""')}"` : shown)
/** Cells of one column. An empty last one needs a line of its own. */
export const writeCopiedCells = (texts: readonly string[]): string =>
  texts.map(writeCopiedCell).join('\n') + (texts.at(-1) === '' ? '\n' : '')

/** Cells as people read them: each row a line, without the quotes of spreadsheets. */
export function writeCellsPlainly(pasted: string): string {
  const rows = splitPastedCells(pasted)
  if (!rows.flat().some(needsQuotes)) return normalizeLineEnds(pasted).replace(/\n$/, '')
  const inOneLine = (cell: string) => cell.split('\n').filter(Boolean).join(' ')
  return rows.map(cells => (cells.length > 1 ? cells.map(inOneLine) : cells).join('\t')).join('\n')
}

/** How many cells of ours were copied. Of a single one the text has no quotes. */
export function countCopiedCells(pasted: PastedData): number {
  try {
    const { values } = JSON.parse(pasted.getData(copiedValuesType))
    return Array.isArray(values) ? values.length : 0
  } catch {
    return 0
  }
}

/**
 * Whether several lines are cells. Where none were copied, as from a mail, they belong to one text, and would overwrite what
 * stands below it.
 */
export const holdsCells = (pasted: PastedData): boolean =>
  pasted.getData('text/plain').includes('\t') ||
  /<t(?:able|d)\b/i.test(pasted.getData('text/html')) ||
  pasted.getData(copiedValuesType) !== ''

// ---- Entries
/** As mails and word processors write them. Nobody types one as a part of a title. */
const bullet = /^[•◦‣▪●○·](?=\s|$)/
export const writeBulletsAsTyped = (text: string): string =>
  text
    .split('\n')
    .map(line => {
      const words = line.trimStart()
      return bullet.test(words) ? `${line.slice(0, -words.length)}-${words.slice(1)}` : line
    })
    .join('\n')
const listMarker = /^\s*[*+-](\s+|$)/

/**
 * Each line is an entry, and so is each row of cells, whatever lines these hold. In a text that begins as a list, lines
 * without a marker belong to the item before them. Empty ones are left out.
 */
export function splitPastedLines(pasted: PastedData): string[] {
  const text = pasted.getData('text/plain')
  const lines = holdsCells(pasted)
    ? splitPastedCells(text).map(cells => cells.join('\t'))
    : normalizeLineEnds(text).split('\n')
  const isList = listMarker.test(writeBulletsAsTyped(lines[0] ?? ''))
  const entries = isList
    ? lines.map(writeBulletsAsTyped).reduce<string[]>((items, line) => {
        if (listMarker.test(line)) items.push(line.replace(listMarker, ''))
        else items.push(`${items.pop() ?? ''}\n${line}`)
        return items
      }, [])
    : lines
  return entries.map(entry => entry.trim().replace(bullet, '').trimStart()).filter(Boolean)
}
