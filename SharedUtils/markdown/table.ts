/** Tables that know which lines of the source they stand in, so that an editor can replace just these. */
import type { MarkdownIt, StateBlock } from 'markdown-it'
import { splitCellsForMarkdownRow } from '#shared/text/markdown-table'

type Alignment = 'left' | 'center' | 'right' | ''

function alignmentOf(dashes: string): Alignment {
  const isLeft = dashes.startsWith(':')
  const isRight = dashes.endsWith(':')
  if (isLeft && isRight) return 'center'
  if (isRight) return 'right'
  return isLeft ? 'left' : ''
}

/** The columns that the line below the head describes; nothing when it is no such line. */
function readColumns(line: string): Alignment[] | undefined {
  if (!/^[|:-][|: -]*$/.test(line)) return undefined
  const pieces = line.split('|').map(piece => piece.trim())
  const columns = pieces.filter((piece, index) => piece !== '' || (index > 0 && index < pieces.length - 1))
  return columns.length && columns.every(piece => /^:?-+:?$/.test(piece)) ? columns.map(alignmentOf) : undefined
}

/**
 * A short line can announce thousands of columns, and each short row below it would get as many cells: a text of a few
 * pages would fill all memory. So many are added in one text.
 */
const maxFilled = 50_000
const filledIn = new WeakMap<StateBlock, number>()

function parseTable(state: StateBlock, startLine: number, endLine: number, isSilent: boolean): boolean {
  const lineAt = (line: number) =>
    state.src.slice((state.bMarks[line] ?? 0) + (state.tShift[line] ?? 0), state.eMarks[line]).trim()
  const indentOf = (line: number) => (state.sCount[line] ?? 0) - state.blkIndent
  const isRow = (line: number) => line < endLine && indentOf(line) >= 0 && lineAt(line).includes('|')
  if (startLine + 2 > endLine || indentOf(startLine) >= 4 || indentOf(startLine + 1) < 0 || !isRow(startLine))
    return false
  const columns = readColumns(lineAt(startLine + 1))
  const isFull = () => (filledIn.get(state) ?? 0) > maxFilled
  if (!columns || isFull()) return false
  if (isSilent) return true

  const writeRow = (line: number, tag: 'th' | 'td') => {
    const cells = splitCellsForMarkdownRow(lineAt(line))
    filledIn.set(state, (filledIn.get(state) ?? 0) + Math.max(0, columns.length - cells.length))
    state.push('tr_open', 'tr', 1)
    for (const index of columns.keys()) {
      const open = state.push(`${tag}_open`, tag, 1)
      if (columns[index]) open.attrSet('style', `text-align:${columns[index]}`)
      const content = state.push('inline', '', 0)
      content.content = cells[index] ?? ''
      content.children = []
      state.push(`${tag}_close`, tag, -1)
    }
    state.push('tr_close', 'tr', -1)
  }
  const table = state.push('table_open', 'table', 1)
  state.push('thead_open', 'thead', 1)
  writeRow(startLine, 'th')
  state.push('thead_close', 'thead', -1)
  state.push('tbody_open', 'tbody', 1)
  let line = startLine + 2
  for (; isRow(line) && !isFull(); line++) writeRow(line, 'td')
  state.push('tbody_close', 'tbody', -1)
  state.push('table_close', 'table', -1)
  table.map = [startLine, line]
  state.line = line
  return true
}

export function MarkdownTablePlugin(parser: MarkdownIt): void {
  parser.block.ruler.at('table', parseTable, { alt: ['paragraph', 'reference'] })
  parser.renderer.rules.table_open = (tokens, index) => {
    const [start, end] = tokens[index]?.map ?? []
    return `<table class="tavrik-markdown-table" data-start-line="${start}" data-end-line="${end}">\n`
  }
}
