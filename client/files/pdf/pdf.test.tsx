import { expect, test } from 'vitest'
import { drawBox, printable } from '#shared/text/paper'
import { drawPdf } from './draw-pdf'
import { breakColumns, squeeze } from './pdf-table'

test('a table that is wider than the page goes on with its first column', () => {
  const columns = [20, 50, 100, 100, 100, 300, 10].map(widthMm => ({ name: '', widthMm }))
  expect(breakColumns(columns)).toEqual([[1, 2, 3], [4], [5], [6]])
  const ofSales = [20, 50, 35, 35, 35, 35, 35, 35].map(widthMm => ({ name: '', widthMm }))
  expect(breakColumns(ofSales)).toHaveLength(1)
  // One more is squeezed in, and two more have a page of their own.
  const ofTakings = [...ofSales, { name: '', widthMm: 35 }]
  expect([ofTakings, [...ofTakings, ...ofSales.slice(-2)]].map(all => breakColumns(squeeze(all)).length)).toEqual([
    1, 2,
  ])
})

test.each([
  ['a table', { title: 'Plan', columns: [{ name: 'Task', widthMm: 60 }], rows: [['Roof'], ['x'.repeat(5000)]] }],
  ['a text with boxes', { content: [{ columns: [{ canvas: drawBox(true, 2) }, printable('y'.repeat(5000))] }] }],
])('%s becomes a document in another thread', async (_case, paper) => {
  const pdf = await drawPdf(paper)
  expect(await pdf.slice(0, 5).text()).toBe('%PDF-')
})

test.each([
  ['Ángel, “Δέλτα”, Пётр – 5 €', false],
  ['聯絡供應商', true],
  ['Done 🎉', true],
  ['اتصل بالمورد', true],
])('letters that the font lacks are drawn: %s', async (text, isDrawn) => {
  const papers = [
    { title: '', columns: [{ name: '', widthMm: 60 }], rows: [[text]] },
    { content: [{ columns: [{ width: 15, text: '' }, { stack: [{ text: ['', { text, bold: true }] }] }] }] },
  ]
  for (const paper of papers) {
    const pdf = await drawPdf(paper)
    expect((await pdf.text()).includes('/Subtype /Image')).toBe(isDrawn)
  }
})

test('a document that nobody wants any more is given up', async () => {
  const wish = new AbortController()
  const drawn = drawPdf({ content: 'Plan' }, wish.signal)
  wish.abort(new Error('closed'))
  await expect(drawn).rejects.toThrow('closed')
})
