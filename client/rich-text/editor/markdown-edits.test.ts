import { expect, test } from 'vitest'
import type { Format } from './engine'
import { breakLine, type Edit, findTable, indentItems, type MarkdownSelection, toggleFormat } from './markdown-edits'

/** "a [b] c": the brackets are the selection, "|" is a caret. */
function read(marked: string): MarkdownSelection {
  const start = marked.search(/[|[]/)
  const end = marked.includes(']') ? marked.indexOf(']') - 1 : start
  return { text: marked.replace(/[|[\]]/g, ''), start, end }
}
function write({ text }: MarkdownSelection, edit: Edit | undefined): string | undefined {
  if (!edit) return undefined
  const changed = text.slice(0, edit.from) + edit.insert + text.slice(edit.to)
  const [start, end] = edit.select
  return start === end
    ? `${changed.slice(0, start)}|${changed.slice(start)}`
    : `${changed.slice(0, start)}[${changed.slice(start, end)}]${changed.slice(end)}`
}

test.each<[Format, string, string]>([
  ['bold', 'a [b] c', 'a **[b]** c'],
  ['bold', 'a **[b]** c', 'a [b] c'],
  ['bold', 'a [**b**] c', 'a [b] c'],
  ['code', 'a |', 'a `|`'],
  ['heading2', 'x\n# a|', 'x\n## a|'],
  ['heading2', '## a|', 'a|'],
  ['bulletList', '[a\n2. b]', '[- a\n- b]'],
  ['orderedList', '[a\nb]\nc', '[1. a\n2. b]\nc'],
  ['codeBlock', 'x[a]', 'x\n\n```\n[a]\n```\n\n'],
])('%s makes of %j %j', (format, before, after) => {
  const selection = read(before)
  expect(write(selection, toggleFormat(selection, format))).toBe(after)
})

test.each([
  ['the next item', '- a|b', '- a\n- |b'],
  ['the next number', '  9. a|', '  9. a\n  10. |'],
  ['the end of a list', '- a\n- |', '- a\n|'],
  ['an open box', '- [x] a|', undefined],
  ['no list', 'a|', undefined],
])('Enter: %s', (_case, before, after) => {
  const selection = before.includes('[x]') ? { text: '- [x] a', start: 7, end: 7 } : read(before)
  const expected = before.includes('[x]') ? '- [x] a\n- [ ] |' : after
  expect(write(selection, breakLine(selection))).toBe(expected)
})

test('Tab moves items only, and a table is found from any of its cells', () => {
  const item = read('- a|')
  expect(write(item, indentItems(item, false))).toBe('    - a|')
  expect(indentItems(read('a|'), false)).toBeUndefined()
  const text = 'x | y\n\na|b\n-|-\n1|2\nend'
  expect(findTable({ text, start: text.indexOf('2'), end: 0 })).toEqual({ from: 7, to: 18 })
  expect(findTable({ text, start: 0, end: 0 })).toBeUndefined()
})
