/*
 * Runs the whole scroller in a real page, because its promises concern measured boxes: rows whose
 * heights differ from the stated one must join without gaps, hold still while data changes, and
 * come into view on request. A shared helper mounts a list of 200 by 200 pixels with dragging and
 * returns probes that read the page from outside. Tests scroll, replace the rows or send pointer
 * events, wait for several paints, and then compare what lies at given heights. Printing is
 * covered too, where far more rows have to be present than on screen.
 */
import { expect, test } from 'vitest'
import { applicationScope, component, ObservableValue, peek } from '#client/core'
import { makeRandom } from '#shared/utils/random'
import { pageServices, painted, show } from '../../core/testing'
import '../styles/layers.css'
import { makeVirtualScroller, type VirtualScrollerModel } from './make-virtual-scroller'
import { type RowDrop, rowDrags } from './row-drags'
import { rowsOf } from './row-source'
import { VirtualScroller } from './virtual-scroller'

interface Row {
  name: string
  /**
   * Each line is 20 pixels high, so only rows of one line match the row height that the scroller
   * is told.
   */
  lines: number
}
/**
 * Shared by the tests, so the heights a test gets depend on which lists were made before it.
 */
const random = makeRandom(7)
const makeRows = (count: number): Row[] =>
  Array.from({ length: count }, (_, index) => ({ name: `row ${index}`, lines: 1 + random.below(5) }))

/**
 * Mounts the list, waits for its first paint, and returns it with the probes. The rows stay in an
 * observable, so a test can replace them while the list is shown.
 */
async function open(rows: readonly Row[]) {
  const rows$ = ObservableValue(rowsOf(rows, 'name'))
  const drops: RowDrop<Row, undefined>[] = []
  // Assigned while the component is set up, so it can be used once show has run below.
  let scroller!: VirtualScrollerModel<Row>
  const List = component('list', (_, scope) => {
    scroller = makeVirtualScroller(scope, { rows$, rowHeight: 20 })
    const drags = rowDrags<Row>({
      canDrag: () => true,
      onDrop(drop) {
        drops.push(drop)
        // Plays the part of the owner of the data: takes the dropped row out by name and puts it
        // back at drop.index. That index counts the rows without the dropped one: from a, b, c, d,
        // dropping a at 1 gives b, a, c, d.
        const others = Array.from({ length: peek(rows$).length }, (_, index) => peek(rows$).at(index) as Row)
        const left = others.filter(({ name }) => name !== drop.row.name)
        rows$.setValue(rowsOf(left.toSpliced(drop.index, 0, drop.row), 'name'))
      },
    })
    const directives = [drags.join(scope, scroller, undefined)]
    return () => (
      <div style={{ display: 'flex', width: '200px', height: '200px' }}>
        <VirtualScroller scroller={scroller} directives={directives}>
          {(row$, placed) => (
            <div ref={placed} tabIndex={0} class="ui-virtual-rows__row ui-virtual-rows__row--measured">
              <div aria-label={row$.getValue().name} style={{ height: `${row$.getValue().lines * 20}px` }} />
            </div>
          )}
        </VirtualScroller>
      </div>
    )
  })
  const place = show(<List />, applicationScope(pageServices()))
  await painted()
  const element = place.querySelector('.ui-virtual-scroller') as HTMLElement
  const box = element.getBoundingClientRect()
  /** What lies at this distance from the upper edge, and where exactly it begins. */
  const at = (y: number) => {
    const row = document.elementFromPoint(box.left + 10, box.top + y)
    // Name and offset in one string, such as "row 1 at 0", so a comparison notices another row as
    // well as the same row in another place.
    return `${row?.getAttribute('aria-label')} at ${Math.round((row?.getBoundingClientRect().top ?? 0) - box.top)}`
  }
  /** Elements that wait for their next row keep the last one, out of sight. */
  const rendered = () =>
    [...element.querySelectorAll('[aria-label]')].filter(row => row.checkVisibility({ visibilityProperty: true }))
  // Undefined when the row isn't rendered, which callers have to expect in a list that shows a few
  // of its rows.
  const boxOf = (name: string) =>
    rendered()
      .find(row => row.ariaLabel === name)
      ?.getBoundingClientRect()
  const press = (type: string, y: number) => {
    const clientX = box.left + 20
    const clientY = box.top + y
    // Nothing is found outside the browser's window, as in a drag far below the list; the event
    // then goes to the scroller itself.
    const target = document.elementFromPoint(clientX, clientY) ?? element
    const pointer = { pointerId: 1, pointerType: 'mouse', isPrimary: true, button: 0, bubbles: true, cancelable: true }
    target.dispatchEvent(new PointerEvent(type, { ...pointer, clientX, clientY }))
  }
  // Waits for several paints, since rows are measured after they are rendered, and their true
  // heights can shift things once more.
  const settled = async () => {
    for (let frame = 0; frame < 4; frame++) await painted()
  }
  return { rows$, element, box, at, rendered, boxOf, scroller, drops, press, settled }
}

test('rows of any height lie right below each other, wherever the list is scrolled', async () => {
  const rows = makeRows(12_000)
  const { element, box, rendered, settled } = await open(rows)
  // Far jumps both ways, a short one back, and the return to the start, so that measured and
  // unmeasured stretches get mixed.
  for (const top of [0, 100_000, 99_000, 250_000, 0]) {
    element.scrollTop = top
    await settled()
    const shown = rendered()
      .map(row => ({ name: row.ariaLabel, ...row.getBoundingClientRect().toJSON() }))
      .filter(({ top, bottom }) => bottom > box.top && top < box.bottom)
      .sort((one, other) => one.top - other.top)
    // The names in sight must be an unbroken run of the data from here on, which reveals a row
    // that is missing, doubled or out of order.
    const first = rows.findIndex(({ name }) => name === shown[0]?.name)
    expect(shown.map(({ name }) => name)).toEqual(rows.slice(first, first + shown.length).map(({ name }) => name))
    // The index starts at 0 for the second row shown, so shown[index] is the row right above the
    // one compared.
    for (const [index, { top }] of shown.slice(1).entries())
      expect(Math.round(top)).toBe(Math.round(shown[index]?.bottom))
  }
})

test('what is in sight stays put while rows above it come, go and grow, and one of those in sight is moved away', async () => {
  const rows = makeRows(12_000)
  const { element, at, rows$, settled } = await open(rows)
  element.scrollTop = 140_000
  await settled()
  // Three places in sight, noted before the change. The row at the upper edge is left out, because
  // that one is moved away.
  const seen = [60, 120, 180].map(at)
  const first = Number(seen[0]?.match(/\d+/)?.[0])
  // 300 rows of 60 pixels put 18,000 pixels above what is in sight.
  const added = Array.from({ length: 300 }, (_, index) => ({ name: `new ${index}`, lines: 3 }))
  const longer = rows.map((row, index) => (index === first - 5 ? { ...row, lines: 9 } : row))
  const cut = Number(at(0).match(/\d+/)?.[0])
  // All changes come at once: new rows in front, the first 20 gone, a row five above the first
  // noted one grown to 180 pixels, and the row at the upper edge sent to the end. After the slice
  // an index is 20 short of the row's number, hence the addition.
  const next = [...added, ...longer.slice(20).filter((_, index) => index + 20 !== cut), longer[cut] as Row]
  rows$.setValue(rowsOf(next, 'name'))
  await settled()
  expect([60, 120, 180].map(at)).toEqual(seen)
})

test('a row that goes far away by a press on it, as a task that is ticked off, takes nobody along', async () => {
  const [first, ...others] = Array.from({ length: 200 }, (_, index) => ({ name: `row ${index}`, lines: 2 })) as [
    Row,
    ...Row[],
  ]
  const { element, at, rows$, settled } = await open([first, ...others])
  // Focus goes to the element around row 0, as a press on it would do. A list that kept the
  // focused row in place would scroll along with it.
  element.querySelector<HTMLElement>('[tabindex]:has([aria-label="row 0"])')?.focus()
  rows$.setValue(rowsOf([...others.slice(0, 20), first, ...others.slice(20)], 'name'))
  await settled()
  // Row 0 now follows row 20, and row 1 has moved up to the edge without any scrolling.
  expect([at(0), element.scrollTop]).toEqual(['row 1 at 0', 0])
})

test('a row that was asked for is in sight, although none of those above it was ever measured', async () => {
  const { scroller, element, boxOf, settled } = await open(makeRows(12_000))
  // A far jump into rows of unknown height, a short way back up, the very last row, and the first.
  for (const rowIndex of [7000, 6990, 11_999, 0]) {
    await scroller.scrollTo({ rowIndex, minimalMovement: true })
    await settled()
    const row = boxOf(`row ${rowIndex}`)
    const { top, bottom } = element.getBoundingClientRect()
    // One pixel of tolerance for rounding. A row that isn't rendered gives undefined and fails
    // too, and the index tells which target it was.
    expect([rowIndex, row && row.top >= top - 1, row && row.bottom <= bottom + 1]).toEqual([rowIndex, true, true])
  }
})

test('a row held at the edge until hundreds have passed lands where its place was', async () => {
  const { element, box, boxOf, drops, press, settled, at } = await open(makeRows(1000))
  const held = at(10).split(' at')[0]
  press('pointerdown', 10)
  press('pointermove', 30)
  // Far below the list, which is 200 high, so it scrolls by itself for as long as the pointer
  // stays there.
  press('pointermove', 1200)
  await expect.poll(() => element.scrollTop).toBeGreaterThan(12_000)
  press('pointermove', 100)
  await settled()
  // The slot marks where the row would land. Its offset is noted before the release and compared
  // with the row's own place once the slot is gone.
  const slot = element.querySelector('[data-drag-slot]')
  expect(slot?.firstElementChild?.getAttribute('aria-label')).toBe(held)
  const offset = Math.round((slot?.getBoundingClientRect().top ?? 0) - box.top)
  press('pointerup', 100)
  await expect.poll(() => element.querySelector('[data-drag-slot]')).toBeNull()
  const landed = boxOf(held as string)?.top ?? 0
  expect([drops.length, Math.round(landed - box.top)]).toEqual([1, offset])
  // Counted in rows of three lines, 60 pixels each, 12,000 pixels are 200 rows.
  expect(drops[0]?.index).toBeGreaterThan(200)
})

test('the next row can be dragged while the last one still lands', async () => {
  const { drops, press, settled } = await open(['a', 'b', 'c', 'd'].map(name => ({ name, lines: 2 })))
  // Rows are 40 pixels high. The first drag takes a from 10 to 60; d still begins at 120
  // afterwards, so 130 picks it up. Nothing waits between the two releases, so the second drag
  // begins without knowing whether the first has landed.
  for (const [from, to] of [
    [10, 60],
    [130, 20],
  ] as const) {
    press('pointerdown', from)
    // A small movement first, so that the drag is under way before the row is taken to its target.
    press('pointermove', from + 9)
    await settled()
    press('pointermove', to)
    press('pointerup', to)
  }
  await expect.poll(() => drops.map(({ row }) => row.name)).toEqual(['a', 'd'])
})

/**
 * Reads the CSS order from the parent, since the label sits on an element inside the row.
 */
const orderOf = (row: Element) => Number(getComputedStyle(row.parentElement as Element).order)
// Each case gives the number of rows and the most that may be in the page for printing. The short
// list fits entirely, the long one is cut off.
test.each([
  ['all rows of a list', 300, 300],
  // With an empty page for each that isn't, people would print hundreds of them.
  ['the first rows of an endless list', 20_000, 5100],
])('%s are in the page while it is printed, and people find their place again', async (_case, count, most) => {
  const { element, at, rendered, settled } = await open(makeRows(count))
  element.scrollTop = 2000
  await settled()
  const before = at(0)
  dispatchEvent(new Event('beforeprint'))
  // The browser waits for no frame.
  await Promise.resolve()
  const [canvas, rows] = [element.firstElementChild as HTMLElement, rendered()]
  // Paper has them in this order, also while one that has the focus keeps the others where they are in the page.
  const printed = rows.toSorted((one, other) => orderOf(one) - orderOf(other))
  expect(printed.map(row => row.getAttribute('aria-label'))).toEqual(rows.map((_, index) => `row ${index}`))
  // The lower bound rules out a page that still holds just the rows in sight: more than 150 of
  // 300, or more than 2550 in the long list.
  expect(rows.length).toBeGreaterThan(most / 2)
  expect(rows.length).toBeLessThanOrEqual(most)
  const end = Math.max(...rows.map(row => row.getBoundingClientRect().bottom))
  // The canvas must end no lower than the last printed row; a canvas as tall as all 20,000 rows
  // would add blank pages.
  expect(canvas.getBoundingClientRect().bottom).toBeLessThanOrEqual(end)
  dispatchEvent(new Event('afterprint'))
  await settled()
  expect(at(0)).toBe(before)
  // The additional rows have to leave the page again once printing is over.
  expect(rendered().length).toBeLessThan(50)
})
