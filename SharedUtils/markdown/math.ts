/** Formulas between "$$" and "$$". A single "$" stands before an amount of money. */
import type { MarkdownIt, StateBlock, StateInline } from 'markdown-it'

/** Makes HTML of a formula in TeX. */
export type TypesetMath = (formula: string) => string

interface MathOptions {
  /** One character, written twice around a formula. */
  delimiter?: string
  /** Asked for each time: the typesetter may come later than the parser. Without one a formula shows as it was written. */
  getTypesetter: () => TypesetMath | undefined
}

const collapseSpace = (formula: string): string => formula.replace(/[ \n]+/g, ' ').trim()

function countFrom(text: string, start: number, character: string): number {
  let end = start
  while (text[end] === character) end++
  return end - start
}

/** The end of the formula that begins at `start`, or why there is none. */
function findFormulaEnd(text: string, start: number, end: number, delimiter: string): number | 'unbalanced' | 'open' {
  let depth = 0
  for (let at = start; at < end; at++) {
    const character = text[at]
    const isEscaped = text[at - 1] === '\\'
    if (character === '{' && !isEscaped) depth++
    if (character === '}' && !isEscaped) depth--
    if (depth < 0) return 'unbalanced'
    if (character !== delimiter || depth > 0) continue
    const length = countFrom(text, at, delimiter)
    if (length === 2) return at
    at += length - 1
  }
  return 'open'
}

const parseInline =
  (delimiter: string) =>
  (state: StateInline, isSilent: boolean): boolean => {
    const { src, pos, posMax } = state
    if (src[pos] !== delimiter || src[pos - 1] === delimiter || countFrom(src, pos, delimiter) !== 2) return false
    const start = pos + 2
    const end = findFormulaEnd(src, start, posMax, delimiter)
    if (end === 'unbalanced') return false
    if (end === 'open') {
      if (!isSilent) state.pending += src.slice(pos, start)
      state.pos = start
      return true
    }
    if (!isSilent) state.push('math', 'span', 0).content = collapseSpace(src.slice(start, end))
    state.pos = end + 2
    return true
  }

const parseBlock =
  (delimiter: string) =>
  (state: StateBlock, startLine: number, endLine: number, isSilent: boolean): boolean => {
    const lineAt = (line: number) =>
      state.src.slice((state.bMarks[line] ?? 0) + (state.tShift[line] ?? 0), state.eMarks[line])
    const indentOf = (line: number) => state.sCount[line] ?? 0
    const first = lineAt(startLine)
    if (countFrom(first, 0, delimiter) !== 2) return false
    // A formula that ends in its first line stands in a sentence, which may go on behind it.
    if (first.indexOf(delimiter.repeat(2), 2) > 0) return false
    if (isSilent) return true

    let line = startLine + 1
    let isClosed = false
    for (; line < endLine; line++) {
      const text = lineAt(line)
      if (text.trim() && indentOf(line) < state.blkIndent) break
      const length = countFrom(text, 0, delimiter)
      isClosed = length >= 2 && indentOf(line) - state.blkIndent < 4 && !text.slice(length).trim()
      if (isClosed) break
    }
    const token = state.push('math', 'p', 0)
    token.block = true
    token.content = collapseSpace(state.getLines(startLine + 1, line, indentOf(startLine), true))
    token.map = [startLine, line]
    state.line = isClosed ? line + 1 : line
    return true
  }

export function MarkdownMathPlugin(parser: MarkdownIt, { delimiter = '$', getTypesetter }: MathOptions): void {
  if ([...delimiter].length !== 1) throw new Error('invalid delimiter')
  const { escapeHtml } = parser.utils
  parser.inline.ruler.push(
    'math',
    (state, isSilent) => getTypesetter() !== undefined && parseInline(delimiter)(state, isSilent),
  )
  // Before the rules that take every line. It has no part in ending a paragraph.
  parser.block.ruler.before(
    'lheading',
    'math',
    (state, ...given) => getTypesetter() !== undefined && parseBlock(delimiter)(state, ...given),
  )
  parser.renderer.rules.math = (tokens, index) => {
    const { content = '', block } = tokens[index] ?? {}
    // The formula goes along, so that the text can become markdown again.
    const html = `<span class="tavrik-math" title="${escapeHtml(content)}">${getTypesetter()?.(content) ?? escapeHtml(content)}</span>`
    return block ? `<p>${html}</p>\n` : html
  }
}
