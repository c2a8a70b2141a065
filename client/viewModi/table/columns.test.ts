/*
 * Checks the arithmetic of the columns with small, fixed widths: their order and size, the sharing
 * of free room, how many stand still, and which cell or border lies under a point. The cases for
 * layout call the functions of columns.ts directly. Those for points go through makeTable, which
 * puts the same columns into a real scroller that is already scrolled both ways.
 */
import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { rowsOf, VirtualScrollerLogic } from '#client/ui'
import { aField } from '#shared/entries/testing'
import { buildColumns, columnsThatFit, countFrozenColumns, orderWithMoved, shareRoom } from './columns'
import { getColumnDataFromPoint, getColumnIndexWithHoveredBorder, getRowDataFromPoint } from './hit-testing'
import { makeFrameRow, type TableViewRow } from './rows'

const elements = [aField('Textfield', 'a', { isPrimary: true }), aField('Number', 'b'), aField('Number', 'c')]
/**
 * Field b is missing from elementOrder and so comes last, and its 12px lie below the minimum of
 * 40.
 */
const settings = {
  elementOrder: ['a', 'c'],
  rowNumberColumnWidth: 50,
  a: { width: '100px' },
  b: { width: '12px' },
  c: { width: '200px' },
}

test('columns stand in the order of the view, new fields last, none narrower than can be grabbed', () => {
  const columns = buildColumns(1, elements, settings, false)
  expect(columns.map(({ key, width }) => [key, width])).toEqual([
    ['row-number', 50],
    ['a', 100],
    ['c', 200],
    ['b', 40],
  ])
  expect(buildColumns(1, elements, { ...settings, c: { isHidden: true } }, true).map(({ key }) => key)).toEqual([
    'a',
    'b',
  ])
  // The uuid that no field has any more drops out, and b lands right behind its anchor a.
  expect(orderWithMoved(elements, { ...settings, elementOrder: ['gone', 'a', 'c'] }, 'b', 'a')).toEqual(['a', 'b', 'c'])
})

test.each([
  ['none to those that show all', 900, {}, {}],
  ['what each lacks, and the rest to the longest', 900, { a: 340, d: 480 }, { a: 56, d: 222 }],
  ['even shares where it is scarce', 722, { a: 480, d: 480 }, { a: 50, d: 50 }],
  ['nothing where there is no room', 500, { a: 340, d: 480 }, { a: 0, d: 0 }],
  ['nothing to a column that somebody has sized', 900, { a: 340, c: 400 }, { a: 56 }],
])('free room beside the columns goes to texts that are cut: %s', (_case, room, wholeWidths, shares) => {
  // The columns take 48 + 284 + 70 + 220 = 622. A room of 900 leaves 278: a lacks 56 and gets it
  // all, d lacks 260 and gets the remaining 222. A room of 722 leaves 100, less than either lacks,
  // so each gets 50.
  const sized = { c: { width: '70px' }, wholeWidths }
  const fields = [...elements.filter(({ uuid }) => uuid !== 'b'), aField('Textfield', 'd')]
  expect(shareRoom(buildColumns(1, fields, sized, false), sized, room)).toEqual(shares)
})

test.each([
  [{}, 1000, 2],
  [{ frozenColumnCount: 3 }, 1000, 3],
  [{ frozenColumnCount: 3 }, 400, 2],
  [{}, 100, 1],
])('with %o and %i px there stand still: %i', (more, width, expected) => {
  // At 400 px the frozen part may take 260: three columns need 350, two need 150. At 100 px it may
  // take 65, which holds just the 50 of the row numbers.
  expect(countFrozenColumns(buildColumns(1, elements, settings, false), { ...settings, ...more }, width)).toBe(expected)
})

const entryRow = (key: string, type = 'entryRow') => ({ ...makeFrameRow('headerRow', 34), key, type }) as TableViewRow

function makeTable() {
  const columns = buildColumns(1, elements, settings, false)
  const rows = rowsOf(
    [entryRow('header', 'headerRow'), ...Array.from({ length: 100 }, (_, index) => entryRow(`${index}`))],
    'key',
  )
  const scroller = VirtualScrollerLogic({
    viewportWidth$: ObservableValue(300),
    viewportHeight$: ObservableValue(200),
    columnWidth$: ObservableValue<number | undefined>(100),
    columnWidths$: ObservableValue(columns.map(({ width }) => width)),
    columnCount$: ObservableValue(columns.length),
    rowHeight$: ObservableValue<number | undefined>(34),
    rowCount$: ObservableValue(rows.length),
  })
  // Ten rows of 34 are scrolled away. A point at y 40 thus lies at 380 in the content, in row 11,
  // with the header counted as row 0.
  scroller.scrollTop$.setValue(340)
  scroller.scrollLeft$.setValue(60)
  // The row numbers and a are the frozen ones, 50 + 100.
  return { columns, rows, scroller, headerRowHeight: 34, totalWidthOfFrozenColumns: 150 }
}

test.each([
  ['not measured yet', 0, { 'row-number': 50, a: 284, c: 200, b: 40 }],
  ['a laptop', 900, { 'row-number': 50, a: 284, c: 200, b: 40 }],
  ['a narrow window', 520, { 'row-number': 50, a: 284 }],
  ['beside an entry on an upright tablet', 306, { a: 178 }],
])('beside a timeline stand the columns that leave it room: %s', (_case, viewportWidth, expected) => {
  // Without a stored width the title takes 284. At 520 px the limit is 338, and c would bring the
  // sum to 534. At 306 px the row numbers go and the title shrinks to 306 - 128 = 178.
  const columns = buildColumns(1, elements, { ...settings, a: undefined }, false)
  expect(Object.fromEntries(columnsThatFit(columns, viewportWidth).map(({ key, width }) => [key, width]))).toEqual(
    expected,
  )
})

test.each([
  ['the header, which does not scroll', { x: 10, y: 30 }, [0, 0]],
  ['a frozen column', { x: 140, y: 40 }, [11, 1]],
  ['a column that scrolls', { x: 290, y: 40 }, [11, 3]],
  ['nothing', { x: 10, y: 201 }, [undefined, 0]],
  ['nothing beside it', { x: -1, y: 10 }, [0, undefined]],
])('a point on %s', (_case, point, [row, column]) => {
  // At x 290 the 60 scrolled pixels count too: 350 is where the fourth column begins. At x 140
  // they don't, because the first 150 pixels are frozen.
  const table = makeTable()
  expect([getRowDataFromPoint(point, table)?.rowIndex, getColumnDataFromPoint(point, table)?.columnIndex]).toEqual([
    row,
    column,
  ])
})

// The borders here lie at 50 and 150, and each belongs to the column on its left. The outer left
// edge has no such column, hence null.
test.each([
  ['the first edge of all', 5, null],
  ['before the first border', 45, 0],
  ['behind it', 58, 0],
  ['the middle', 100, null],
  ['before the next one', 141, 1],
])('a border can be grabbed from both sides: %s', (_case, x, expected) =>
  expect(getColumnIndexWithHoveredBorder({ x, y: 5 }, makeTable())).toBe(expected),
)
