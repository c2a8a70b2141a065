import { expect, test, vi } from 'vitest'
import { compileLuceneTree } from '#shared/search/lucene'
import { ClipboardService } from './clipboard'
import { TavrikCSVService } from './csv'
import { TavrikLuceneService } from './lucene'
import { readTable, writeTable } from './markdown-table'
import { parseQuery } from './query-parser'

type Node = ReturnType<typeof parseQuery>
function written({
  left,
  operator,
  right,
  field,
  term,
  term_min,
  term_max,
  inclusive_min,
  inclusive_max,
}: Node): string {
  if (operator) return `(${written(left ?? {})} ${operator.replace('<implicit>', '&')} ${written(right ?? {})})`
  if (left) return written(left)
  const value = term_min ? `${inclusive_min ? '[' : '{'}${term_min}..${term_max}${inclusive_max ? ']' : '}'}` : term
  return field ? `${field === '<implicit>' ? '' : `${field}=`}${value}` : ''
}

test('lines that end in different ways are rows of their own', async () => {
  const { data } = await TavrikCSVService.parse('a;b\r\n1;2\n3;4\r5;"6\r\n7"\r\n')
  expect(data).toEqual([
    ['a', 'b'],
    ['1', '2'],
    ['3', '4'],
    ['5', '6\n7'],
  ])
})

test.each([
  ['', ''],
  ['a b OR c AND d', '((a & b) OR (c AND d))'],
  ['a NOT b c', '((a NOT b) & c)'],
  ['a OR NOT b || c && d', '((a OR NOT b) OR (c AND d))'],
  ['NOT a', '( NOT a)'],
  ['ORDER ANDY NOTE', '((ORDER & ANDY) & NOTE)'],
  ['"Due date":>=2031-03-03T10:00 12:30', '(Due date=>=2031-03-03T10:00 & 12:30)'],
  ['stage:(open OR "on \\"hold\\"") x', '((stage=open OR stage=on "hold") & x)'],
  ['price:[-5 TO *} +a^2 -b~ -5', '(((price=[-5..*} & a) & b) & -5)'],
])('the search %s is read as %s', (query, tree) => {
  expect(written(parseQuery(query))).toBe(tree)
  expect(() => compileLuceneTree(parseQuery(query), { empty: 0, field: () => 0, join: () => 0 })).not.toThrow()
})

test.each(['(a', 'a)', '"a', 'a AND ', 'x:', 'x:[1 2]'])(
  '%s is no query, and is searched for as it stands',
  async query => {
    vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
    expect(await TavrikLuceneService.parseQueryString(query)).toEqual({ left: { field: '<implicit>', term: query } })
  },
)

test('terms are highlighted once each, without their stars', () => {
  expect(TavrikLuceneService.getHighlightTermsForQuery(parseQuery('*Foo (foo* OR x:Bar)'))).toEqual(['foo', 'bar'])
})

test('a large file comes back as it was written, and no cell becomes a formula', async () => {
  const rows = Array.from({ length: 60_000 }, (_, index) => [`Größe ${index}`, 'two\nlines; "quoted"'])
  const csv = await TavrikCSVService.stringify({ fields: ['Name', '=1+1'], data: rows }, { delimiter: ';' })
  const { data, errors } = await TavrikCSVService.parse(new File([TavrikCSVService.makeCSVBlob(csv)], 'all.csv'))
  expect([errors, data.length]).toEqual([[], rows.length + 1])
  expect(JSON.stringify(data) === JSON.stringify([['Name', "'=1+1"], ...rows])).toBe(true)
  expect(await TavrikCSVService.parse('')).toEqual({ data: [], errors: [] })
})

test.each([
  [
    '|A|B|\n|:---|---:|\n|1|2|',
    true,
    [
      ['A', 'B'],
      ['1', '2'],
    ],
    '| A | B |\n| :--- | ---: |\n| 1 | 2 |',
  ],
  [
    '| | |\n|:-:|-|\n|a\\|b|c<br />&#124;|',
    false,
    [['a|b', 'c\n|']],
    '|  |  |\n| :---: | --- |\n| a&#124;b | c<br>&#124; |',
  ],
])('the table %j is edited as people see it', (markdown, headerRow, rows, saved) => {
  expect(readTable(markdown)).toMatchObject({ headerRow, rows })
  expect(writeTable(readTable(markdown))).toBe(saved)
})

test.each([
  ['', undefined, false],
  ['no JSON', undefined, true],
  ['no JSON', 'markdown', false],
  ['{"mode":"markdown"}', 'markdown', true],
])('with the editor’s data %j, asked for %s: %s', (data, mode, answer) => {
  expect(ClipboardService.wasPastedFromVSCode({ clipboardData: { getData: () => data }, mode })).toBe(answer)
})

test.each([
  ['Europe/Berlin', 'en-US', ';'],
  ['America/Sao_Paulo', 'pt-BR', ';'],
  ['America/Mexico_City', 'es-MX', ','],
])('in %s, whoever reads %s gets files with %s between the columns', (timeZone, region, delimiter) => {
  expect(TavrikCSVService.getDefaultExportDelimiter(timeZone, region).delimiter).toBe(delimiter)
})
