import { expect, test } from 'vitest'
import { keyStep, knobAt, moveKnob, ratioOf, valueAt } from './track'

test.each([
  ['whole numbers', 0.34, { min: 0, max: 10, isInteger: true }, 3],
  ['two decimals', 0.333, { min: 0, max: 1 }, 0.33],
  ['beyond the end', 1.4, { min: 20, max: 40 }, 40],
  ['a hidden track', Number.NaN, { min: 5, max: 10 }, 5],
])('the value under the pointer: %s', (_case, ratio, scale, value) => expect(valueAt(ratio, scale)).toBe(value))

test.each([
  ['in the middle', 30, { min: 20, max: 40 }, 0.5],
  ['outside', 50, { min: 20, max: 40 }, 1],
  ['on a track without length', 5, { min: 5, max: 5 }, 0],
])('the place of a value: %s', (_case, value, scale, ratio) => expect(ratioOf(value, scale)).toBe(ratio))

test('an arrow key goes by one, on short tracks by a hundredth', () => {
  expect([
    keyStep({ min: 0, max: 40 }),
    keyStep({ min: 0, max: 1 }),
    keyStep({ min: 0, max: 1, isInteger: true }),
  ]).toEqual([1, 0.01, 1])
})

test.each([
  ['the nearer knob', 0.7, 'upper'],
  ['of two that are equally near the lower', 0.5, 'lower'],
])('a press takes %s', (_case, ratio, knob) => expect(knobAt(ratio, 0.2, 0.8)).toBe(knob))

test('a knob that meets the other one hands over, and sets nothing yet', () => {
  const values = { lower: 20, upper: 80 }
  expect([moveKnob('lower', 81, values), moveKnob('upper', 19, values), moveKnob('upper', 90, values)]).toEqual([
    { knob: 'upper' },
    { knob: 'lower' },
    { knob: 'upper', value: 90 },
  ])
})
