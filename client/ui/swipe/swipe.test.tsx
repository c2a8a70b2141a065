import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { applicationScope } from '#client/core'
import { hand } from '../../core/pointer/testing'
import { pageServices, show } from '../../core/testing'
import { SwipeAction, SwipeMenu } from './swipe-menu'

/** Two rows with a panel of 130 px at the right. */
function rows(isEnabled = true) {
  const services = pageServices()
  const onRemove = vi.fn()
  const row = (id: string) => (
    <SwipeMenu isEnabled={isEnabled} right={<SwipeAction onPress={onRemove}>Remove</SwipeAction>}>
      <div id={id} style="height: 60px" />
    </SwipeMenu>
  )
  const page = show([row('first'), row('second')], applicationScope(services))
  const [first, second] = page.querySelectorAll('[id]') as unknown as [Element, Element]
  const shifts = () => [first, second].map(row => Math.round(row.getBoundingClientRect().left))
  const isAtRest = () => page.querySelector('button') === null
  return { page, first, second, shifts, isAtRest, onRemove, bus: services.get('ApplicationEventBus') }
}
async function swipe(row: Element, ...ways: { x?: number; y?: number }[]) {
  const finger = hand('finger')
  await finger.down(row)
  for (const way of ways) await finger.moveBy(way)
  await finger.up()
}

test.each([
  ['goes back from 63 % of the panel', [{ x: -82 }], 0],
  ['stays open from 69 %', [{ x: -90 }], -130],
  ['goes no further than its panel', [{ x: -180 }], -130],
  ['does not move to a side without one', [{ x: 100 }], 0],
  ['does not move once the finger scrolls', [{ y: 40 }, { x: -120 }], 0],
])('a swiped row %s', async (_, ways, shift) => {
  const { first, shifts, isAtRest } = rows()
  await swipe(first, ...ways)
  await expect.poll(() => [shifts(), isAtRest()]).toEqual([[shift, 0], shift === 0])
})

type Rows = ReturnType<typeof rows>

test.each([
  [
    'a press on its button, which counts',
    ({ page }: Rows) => hand('finger').tap(page.querySelector('button') as Element),
    1,
  ],
  ['a swipe on another row, which does not open', ({ second }: Rows) => swipe(second, { x: 60 }), 0],
  ['a drag that begins', ({ bus, first }: Rows) => bus.emit('tavrik-ui-drag-and-drop.drag', first as HTMLElement), 0],
])('an open row closes by %s', async (_, close, presses) => {
  const page = rows()
  await swipe(page.first, { x: -120 })
  await expect.poll(page.shifts).toEqual([-130, 0])
  await close(page)
  await expect.poll(page.isAtRest).toBe(true)
  expect(page.shifts()).toEqual([0, 0])
  expect(page.onRemove).toHaveBeenCalledTimes(presses)
})

test('on a desktop there are only the rows', () => expect(rows(false).page.querySelectorAll('*')).toHaveLength(2))
