import { expect, test } from 'vitest'
import { component, directive, ObservableValue, peek } from '#client/core'
import { drawn, painted, show } from '../../core/testing'
import '../styles/layers.css'
import { nativeScrolling } from './native-scrolling'
import { rowsOf } from './row-source'
import { VirtualRows } from './virtual-rows'
import { VirtualScrollerLogic } from './virtual-scroller-logic'

const make = (count: number) => Array.from({ length: count }, (_, index) => ({ name: `row ${index}` }))

async function open(count = 100_000, direction: 'ltr' | 'rtl' = 'ltr') {
  const rows$ = ObservableValue(rowsOf(make(count), 'name'))
  const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
  const scroller = VirtualScrollerLogic({
    ...viewport,
    columnWidth$: ObservableValue<number | undefined>(500),
    columnCount$: ObservableValue(1),
    rowHeight$: ObservableValue<number | undefined>(20),
    rowCount$: ObservableValue(count),
    preRenderRows: 1,
  })
  const List = component('list', (_, scope) => {
    const scrolls = directive(nativeScrolling(scope, scroller, viewport))
    return () => (
      <div
        ref={scrolls}
        dir={direction}
        style={{ width: '200px', height: '100px', overflow: 'auto', scrollbarWidth: 'none' }}
      >
        <div>
          <VirtualRows scroller={scroller} rows$={rows$}>
            {(row$, placed) => (
              <div class="ui-virtual-rows__row" ref={placed}>
                <input aria-label={row$.getValue().name} />
              </div>
            )}
          </VirtualRows>
        </div>
      </div>
    )
  })
  const place = show(<List />)
  await painted()
  const element = place.firstElementChild as HTMLElement
  const scrollTo = async (top: number) => {
    element.scrollTop = top
    await painted()
    await painted()
  }
  const box = element.getBoundingClientRect()
  /** As people see them, from the upper edge on. */
  const seen = () =>
    [0, 1, 2, 3, 4].map(index => {
      const row = document.elementFromPoint(box.left + 10, box.top + 10 + index * 20)
      return row?.getAttribute('aria-label')?.replace('row ', '')
    })
  return {
    place,
    element,
    scroller,
    rows$,
    scrollTo,
    seen,
    rowCount: () => place.querySelectorAll('.ui-virtual-rows__row').length,
  }
}

test('wherever people scroll they see the rows that belong there, drawn by the same few elements', async () => {
  const { element, scrollTo, seen, rowCount, scroller } = await open()
  expect(seen()).toEqual(['0', '1', '2', '3', '4'])
  await scrollTo(1_000_000)
  expect(seen()).toEqual(['50000', '50001', '50002', '50003', '50004'])
  await scrollTo(1_000_040)
  expect(seen()[0]).toBe('50002')
  await scrollTo(Number.MAX_SAFE_INTEGER)
  await expect.poll(() => seen()[4]).toBe('99999')
  expect([element.scrollHeight, rowCount() <= 9]).toEqual([2_000_000, true])
  scroller.scrollTop$.setValue(400)
  expect(element.scrollTop).toBe(400)
  await expect.poll(() => seen()[0]).toBe('20')
})

test('a row that holds the focus keeps its element and what was typed, scrolled away and moved', async () => {
  const { place, rows$, scrollTo } = await open()
  const input = place.querySelector<HTMLInputElement>('[aria-label="row 2"]')
  input?.focus()
  if (input) input.value = 'half a sen'
  await scrollTo(500_000)
  rows$.setValue(rowsOf(make(100_000).reverse(), 'name'))
  await drawn()
  await scrollTo(99_997 * 20)
  const found = place.querySelector<HTMLInputElement>('[aria-label="row 2"]')
  expect([found === input, found?.value, document.activeElement === input]).toEqual([true, 'half a sen', true])
})

test('at rest the rows stand on the page in their order', async () => {
  const { place, scroller, scrollTo } = await open()
  await scrollTo(70)
  await scrollTo(130)
  await expect.poll(() => peek(scroller.scrolling$)).toBe(false)
  await drawn()
  const shown = [...place.querySelectorAll<HTMLElement>('.ui-virtual-rows__row')].filter(
    ({ style }) => style.visibility !== 'hidden',
  )
  const numbers = shown.map(row => Number(row.querySelector('input')?.getAttribute('aria-label')?.slice(4)))
  expect(numbers).toEqual(numbers.toSorted((one, other) => one - other))
})

test('both ways at once, and from right to left, where the position counts from the right', async () => {
  const { element, scroller } = await open(100, 'rtl')
  element.scrollTo({ left: -120, top: 300 })
  await expect.poll(() => [peek(scroller.scrollLeft$), peek(scroller.scrollTop$)]).toEqual([120, 300])
  expect([element.scrollLeft, element.scrollTop]).toEqual([-120, 300])
  scroller.scrollLeft$.setValue(30)
  expect(element.scrollLeft).toBe(-30)
})
