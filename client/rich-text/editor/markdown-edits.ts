/** How buttons and keys change markdown source: which part is replaced, and what is selected then. Knows no field and no page. */
import type { Format } from './engine'

export interface MarkdownSelection {
  text: string
  start: number
  end: number
}
export interface Edit {
  from: number
  to: number
  insert: string
  select: readonly [start: number, end: number]
}

const signs: Partial<Record<Format, string>> = { bold: '**', italic: '_', strike: '~~', highlight: '^^', code: '`' }
const starts: Partial<Record<Format, string>> = {
  heading1: '# ',
  heading2: '## ',
  heading3: '### ',
  bulletList: '- ',
  orderedList: '1. ',
  quote: '> ',
}
/** What a line can begin with; of these it has one at a time. */
const lineStart = /^(\s*)(#{1,6} |[-*+] (?:\[[ x]\] )?|\d+[.)] |> )?/

/** Around the selection; taken away when it is there already. */
function toggleSigns({ text, start, end }: MarkdownSelection, sign: string): Edit {
  const { length } = sign
  const selected = text.slice(start, end)
  if (text.slice(start - length, start) === sign && text.slice(end, end + length) === sign) {
    return { from: start - length, to: end + length, insert: selected, select: [start - length, end - length] }
  }
  if (selected.length >= 2 * length && selected.startsWith(sign) && selected.endsWith(sign)) {
    const insert = selected.slice(length, -length)
    return { from: start, to: end, insert, select: [start, start + insert.length] }
  }
  return { from: start, to: end, insert: sign + selected + sign, select: [start + length, end + length] }
}

const lineAround = ({ text, start, end }: MarkdownSelection) => {
  const lineEnd = text.indexOf('\n', end)
  return { from: text.lastIndexOf('\n', start - 1) + 1, to: lineEnd < 0 ? text.length : lineEnd }
}

/** Before every line that the selection touches. */
function toggleStarts(selection: MarkdownSelection, start: string): Edit {
  const { from, to } = lineAround(selection)
  const lines = selection.text.slice(from, to).split('\n')
  const isNumbered = start === '1. '
  const hasStart = (line: string) => (isNumbered ? /^\s*\d+[.)] /.test(line) : lineStart.exec(line)?.[2] === start)
  const isOn = lines.every(hasStart)
  const insert = lines
    .map((line, index) => line.replace(lineStart, `$1${isOn ? '' : isNumbered ? `${index + 1}. ` : start}`))
    .join('\n')
  const caret = Math.max(from, selection.end + insert.length - (to - from))
  return { from, to, insert, select: selection.start === selection.end ? [caret, caret] : [from, from + insert.length] }
}

/** On lines of its own. */
export function insertBlock(
  { text, start, end }: MarkdownSelection,
  block: string,
  selected: readonly [number, number] = [block.length, block.length],
): Edit {
  const before = start === 0 || text.slice(0, start).endsWith('\n\n') ? '' : text[start - 1] === '\n' ? '\n' : '\n\n'
  const after = text.slice(end).startsWith('\n') ? '\n' : '\n\n'
  const at = start + before.length
  return { from: start, to: end, insert: before + block + after, select: [at + selected[0], at + selected[1]] }
}

export function toggleFormat(selection: MarkdownSelection, format: Format): Edit {
  const sign = signs[format]
  if (sign) return toggleSigns(selection, sign)
  const start = starts[format]
  if (start) return toggleStarts(selection, start)
  if (format === 'divider') return insertBlock(selection, '---')
  const code = selection.text.slice(selection.start, selection.end)
  return insertBlock(selection, `\`\`\`\n${code}\n\`\`\``, [4, 4 + code.length])
}

/** What the line of the caret is. Signs around words are not looked for: they may belong to words elsewhere. */
export function activeFormats(selection: MarkdownSelection): ReadonlySet<Format> {
  const { from, to } = lineAround({ ...selection, end: selection.start })
  const [, , found = ''] = lineStart.exec(selection.text.slice(from, to)) ?? []
  const active = Object.entries(starts).find(([, start]) => (start === '1. ' ? /^\d/.test(found) : start === found))
  return new Set(active ? [active[0] as Format] : [])
}

/** Enter inside a list begins its next item, and ends the list where the item is empty. */
export function breakLine({ text, start, end }: MarkdownSelection): Edit | undefined {
  const from = text.lastIndexOf('\n', start - 1) + 1
  const line = text.slice(from, start)
  const [whole = '', indent = '', marker = ''] = /^(\s*)([-*+] (?:\[[ x]\] )?|\d+[.)] |> )/.exec(line) ?? []
  if (!marker || start !== end) return undefined
  if (line === whole) return { from, to: start, insert: '', select: [from, from] }
  const number = Number.parseInt(marker, 10)
  const next = Number.isNaN(number)
    ? marker.replace('[x]', '[ ]')
    : `${number + 1}${marker.slice(String(number).length)}`
  const insert = `\n${indent}${next}`
  return { from: start, to: end, insert, select: [start + insert.length, start + insert.length] }
}

/** Moves items of a list a level in or out. Elsewhere the key leaves the field. */
export function indentItems(selection: MarkdownSelection, isOut: boolean): Edit | undefined {
  const { from, to } = lineAround(selection)
  const lines = selection.text.slice(from, to).split('\n')
  if (!lines.every(line => /^\s*([-*+]|\d+[.)]) /.test(line))) return undefined
  const insert = lines.map(line => (isOut ? line.replace(/^(\t| {1,4})/, '') : `    ${line}`)).join('\n')
  const moved = insert.length - (to - from)
  const isCaret = selection.start === selection.end
  return {
    from,
    to,
    insert,
    select: isCaret
      ? [Math.max(from, selection.end + moved), Math.max(from, selection.end + moved)]
      : [from, from + insert.length],
  }
}

/** The table around the caret. */
export function findTable({ text, start }: MarkdownSelection): { from: number; to: number } | undefined {
  const lines = text.split('\n')
  let at = 0
  const places = lines.map(line => {
    const place = { from: at, to: at + line.length, isRow: line.includes('|') }
    at += line.length + 1
    return place
  })
  const own = places.findIndex(({ from, to }) => from <= start && start <= to)
  if (!places[own]?.isRow) return undefined
  let [first, last] = [own, own]
  while (places[first - 1]?.isRow) first--
  while (places[last + 1]?.isRow) last++
  const isTable = /^\s*[|:-][|: -]*$/.test(lines[first + 1] ?? '')
  return isTable ? { from: places[first]?.from ?? 0, to: places[last]?.to ?? 0 } : undefined
}
