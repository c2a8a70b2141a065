/*
 * Drives the zoom container and the bare pinch with real or dispatched browser events and measures
 * the result on the screen. `picture` mounts a square of 20 pixels in a container, and its
 * measured width tells the scale. What a timer or a drawing has to bring about is polled, while
 * the wheel's effect is read at once, since the container writes its style synchronously.
 */
import '../styles/layers.css'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { directive, ObservableValue, Scope } from '#client/core'
import { hand, middleOf, touch } from '../../core/pointer/testing'
import { show } from '../../core/testing'
import { pinchToZoom } from './pinch'
import { ZoomContainer } from './zoom-container'

function picture() {
  const page = show(
    <div style="width: 300px; height: 300px">
      <ZoomContainer label="Plan">
        <div id="spot" style="position: absolute; left: 90px; top: 90px; width: 20px; height: 20px" />
      </ZoomContainer>
    </div>,
  )
  const [container, spot] = [page.querySelector('[role=group]'), page.querySelector('#spot')] as [
    HTMLElement,
    HTMLElement,
  ]
  const wheel = (deltaY: number, { x, y }: { x: number; y: number }, times = 1) => {
    for (let turn = 0; turn < times; turn++)
      container.dispatchEvent(new WheelEvent('wheel', { deltaY, ctrlKey: true, clientX: x, clientY: y }))
  }
  // The box on the screen includes the transformation: 36 pixels wide means a scale of 1.8.
  return { container, spot, wheel, scale: () => spot.getBoundingClientRect().width / 20 }
}
const spread = async (around: Element, from: number, to: number) => {
  // Both fingers lie on a level line, half the distance to each side of the middle, so the point
  // between them does not move.
  const fingers = (distance: number) => [middleOf(around, { x: -distance / 2 }), middleOf(around, { x: distance / 2 })]
  await touch('touchStart', ...fingers(from))
  await touch('touchMove', ...fingers(to))
  await touch('touchEnd')
}

test('the wheel keeps what lies under the pointer there, up to 30 times; smaller than at first it springs back', async () => {
  const { spot, wheel, scale } = picture()
  wheel(-1, { x: 250, y: 30 }, 5)
  expect(scale()).toBeCloseTo((18 / 17) ** 5)
  const before = middleOf(spot)
  wheel(-1, before, 5)
  expect(Math.hypot(middleOf(spot).x - before.x, middleOf(spot).y - before.y)).toBeLessThan(1)
  // Unlimited, these turns would lead far beyond 30, and the 200 back far below 0.1.
  wheel(-1, before, 100)
  expect(scale()).toBeCloseTo(30)
  wheel(1, before, 200)
  expect(scale()).toBeCloseTo(0.1)
  // The spring back waits until the wheel has rested, which is why 0.1 could still be read above.
  await expect.poll(scale).toBe(1)
})

test.each(['mouse', 'finger'] as const)('a %s moves it only while it is magnified', async kind => {
  const { container, spot, wheel } = picture()
  const pointer = hand(kind)
  async function moveAside(): Promise<number> {
    const before = middleOf(spot).x
    await pointer.down(container)
    await pointer.moveBy({ x: 90 }, 20)
    await pointer.up()
    return middleOf(spot).x - before
  }
  expect(await moveAside()).toBe(0)
  wheel(-1, middleOf(spot), 5)
  // A precision of -1 allows just under 5 pixels of difference.
  expect(await moveAside()).toBeCloseTo(90, -1)
})

test('two fingers magnify, a double tap resets, and keys do the same', async () => {
  const { container, scale } = picture()
  await spread(container, 100, 200)
  // 100 pixels apart make 15 steps, and 1 + 15/17 is about 1.88.
  expect(scale()).toBeGreaterThan(1.8)
  const finger = new Touch({ identifier: 0, target: container })
  // An empty list is sent as `touchend`, one finger as `touchstart`. The two starts follow at
  // once, well within the time of a double tap.
  for (const touches of [[], [finger], [], [finger], []])
    container.dispatchEvent(new TouchEvent(touches.length ? 'touchstart' : 'touchend', { touches }))
  await expect.poll(scale).toBe(1)
  container.focus()
  await userEvent.keyboard('++')
  // One press is four steps, so two multiply the scale by 21/17 twice.
  await expect.poll(scale).toBeCloseTo((21 / 17) ** 2)
  await userEvent.keyboard('0')
  await expect.poll(scale).toBe(1)
})

test('a pinch alone changes its factor as the fingers part', async () => {
  const factor$ = ObservableValue(2)
  const scope = new Scope('test')
  const page = show(<div ref={directive(pinchToZoom(scope, factor$))} style="height: 200px" />, scope)
  await spread(page, 100, 150)
  // The factor follows the ratio of the distances: 2 × 150 / 100 is 3.
  expect(factor$.getValue()).toBeCloseTo(3, 1)
})
