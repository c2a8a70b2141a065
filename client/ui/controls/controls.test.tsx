import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { component, ObservableValue } from '#client/core'
import { drawn, show } from '../../core/testing'
import { Checkbox, Switch } from './box'
import { Radio, Radios } from './radio'
import { Range } from './range'
import { Slider } from './slider'

const inputsOf = (place: Element) => [...place.querySelectorAll('input')]

test.each([
  ['accepted', () => true, true],
  ['refused', () => false, false],
  ['refused later', async () => false, false],
])('a change that is %s', async (_case, answer, expected) => {
  const place = show(<Switch label="Open" value={false} onChange={answer} />)
  const [input] = inputsOf(place)
  await userEvent.click(input as Element)
  await drawn()
  expect(input?.checked).toBe(expected)
})

test('a read-only box shows its value, and lets the row around it decide', async () => {
  const value$ = ObservableValue(false)
  const place = show(
    <button type="button" onClick={() => value$.setValue(!value$.getValue())}>
      <Checkbox label="Open" value$={value$} isReadOnly />
    </button>,
  )
  await userEvent.click(place.querySelector('button') as Element)
  await drawn()
  expect([value$.getValue(), inputsOf(place)[0]?.checked]).toEqual([true, true])
})

test('radio buttons of two groups don’t know of each other, and follow the arrow keys', async () => {
  const one$ = ObservableValue('a')
  const other$ = ObservableValue('a')
  const Groups = component(
    'groups',
    () => () =>
      [one$, other$].map((value$, index) => (
        <Radios key={index} label="Group" value$={value$}>
          <Radio of="a">A</Radio>
          <Radio of="b">B</Radio>
        </Radios>
      )),
  )
  const place = show(<Groups />)
  await userEvent.click(inputsOf(place)[0] as Element)
  await userEvent.keyboard('{ArrowDown}')
  expect([one$.getValue(), other$.getValue()]).toEqual(['b', 'a'])
  expect(inputsOf(place).map(({ checked }) => checked)).toEqual([false, true, true, false])
})

test('a slider goes by keys within its ends, and tells the last value once when it is let go', async () => {
  const value$ = ObservableValue(9)
  const onRelease = vi.fn()
  const place = show(<Slider label="Size" value$={value$} max={10} isInteger onRelease={onRelease} />)
  const slider = inputsOf(place)[0] as HTMLInputElement
  slider.focus()
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  expect([value$.getValue(), onRelease.mock.calls]).toEqual([10, []])
  await userEvent.click(slider, { position: { x: slider.clientWidth / 2, y: 5 } })
  expect([value$.getValue(), onRelease.mock.calls]).toEqual([5, [[5]]])
})

test('a range is moved by mouse and keys, from right to left too', async () => {
  const lower$ = ObservableValue(20)
  const upper$ = ObservableValue(80)
  const place = show(
    <div dir="rtl" style={{ width: '216px' }}>
      <Range label="Budget" lower$={lower$} upper$={upper$} isInteger />
    </div>,
  )
  const track = place.querySelector('.tavrik-ui-range') as HTMLElement
  await userEvent.click(track, { position: { x: 8 + 200 * 0.1, y: 10 } })
  expect([lower$.getValue(), upper$.getValue()]).toEqual([20, 90])
  await userEvent.keyboard('{ArrowLeft}{ArrowDown}{ArrowDown}')
  expect(upper$.getValue()).toBe(89)
})
