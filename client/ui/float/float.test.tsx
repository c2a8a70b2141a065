import '../styles/layers.css'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, setTexts } from '#client/core'
import { texts } from '../../catalogue/testing'
import { hand } from '../../core/pointer/testing'
import { pageServices, show } from '../../core/testing'
import { FloatableModal } from './floatable-modal'
import { fitted } from './geometry'

function open() {
  setTexts(texts)
  const width$ = ObservableValue(240)
  const page = show(
    <FloatableModal title="Call" width$={width$} height$={ObservableValue(200)}>
      Faces
    </FloatableModal>,
    applicationScope(pageServices()),
  )
  const find = (selector: string) => page.querySelector(selector) as HTMLElement
  const frame = () => {
    const { left, top, width, height } = find('section').getBoundingClientRect()
    return [left, top, width, height].map(size => Math.round(size / 10) * 10)
  }
  return { find, frame, width$ }
}

test.each(['mouse', 'finger'] as const)(
  'a %s moves it up to the edge and resizes it, never below its first size',
  async kind => {
    const { find, frame, width$ } = open()
    const pointer = hand(kind)
    await pointer.down(find('h2'))
    await pointer.move({ x: 2, y: 2 })
    await pointer.up()
    await expect.poll(frame).toEqual([0, 0, 240, 200])
    await pointer.down(find('[aria-label="Resize Call"]'))
    await pointer.moveBy({ x: 60, y: -60 })
    await pointer.up()
    await expect.poll(frame).toEqual([0, 0, 300, 200])
    expect(width$.getValue()).toBeCloseTo(300, -1)

    await pointer.tap(find('[aria-label="Full screen"]'))
    await expect.poll(() => find('section').offsetWidth).toBe(innerWidth)
    await pointer.tap(find('[aria-label="Leave full screen"]'))
    await expect.poll(frame).toEqual([0, 0, 300, 200])
    expect(find('[aria-label=Close]')).toBeNull()
  },
)

test('keys move it, and Escape takes that back', async () => {
  const { find, frame } = open()
  const [left = 0, top = 0] = frame()
  find('[aria-label="Move Call"]').focus()
  await userEvent.keyboard(' {ArrowLeft}{ArrowLeft}{ArrowUp} ')
  await userEvent.keyboard(' {ArrowLeft}{Escape}')
  await expect.poll(frame).toEqual([left - 40, top - 20, 240, 200])
})

test('a smaller browser window keeps all of it in sight', () => {
  expect(fitted({ left: 700, top: 300, width: 500, height: 400 }, { width: 450, height: 600 })).toEqual({
    left: 0,
    top: 200,
    width: 450,
    height: 400,
  })
})
