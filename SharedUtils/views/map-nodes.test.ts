import { expect, test } from 'vitest'
import { areNodeOffsets, changeViewSettings, joinViewChanges, undoOfViewChange } from './map-nodes'

const at = (x: number) => ({ x, y: 0 })
const stored = { frozen: 1, nodePositions: { a: at(1), b: at(2) }, branchColors: { a: '#43bfff' } }

test('what one person moves stays when another one saves all other settings, and joined they do the same', () => {
  const changes: Parameters<typeof changeViewSettings>[1][] = [
    { nodePositions: { a: at(5), c: at(6) } },
    { settings: { frozen: 2 } },
    { nodePositions: { b: null, c: at(7) }, branchColors: { c: '#ffc600' } },
  ]
  const one = changes.reduce<Readonly<Record<string, unknown>>>(changeViewSettings, stored)
  expect(one).toEqual({
    frozen: 2,
    nodePositions: { a: at(5), c: at(7) },
    branchColors: { a: '#43bfff', c: '#ffc600' },
  })
  expect(changeViewSettings(stored, changes.reduce<object>(joinViewChanges, {}))).toEqual(one)
})

test('of two who save different settings at once each keeps theirs, also joined and taken back', () => {
  const start = { frozen: 1, order: ['a'], captcha: 'none' }
  const mine = { settings: { ...start, frozen: 2 }, changedSettings: ['frozen'] }
  const more = { settings: { frozen: 2, order: ['a'] }, changedSettings: ['captcha'] }
  const yours = changeViewSettings(start, { settings: { ...start, order: ['b'] }, changedSettings: ['order'] })
  const both = changeViewSettings(changeViewSettings(yours, mine), more)
  expect(both).toEqual({ frozen: 2, order: ['b'] })
  expect(changeViewSettings(yours, joinViewChanges(mine, more))).toEqual(both)
  expect(changeViewSettings(both, undoOfViewChange(start, joinViewChanges(mine, more)))).toEqual(yours)
  // One that replaces all does so before and behind another.
  const whole = { settings: { order: ['c'] } }
  for (const [first, second] of [
    [whole, mine],
    [mine, whole],
  ] as [object, object][])
    expect(changeViewSettings(yours, joinViewChanges(first, second))).toEqual(
      changeViewSettings(changeViewSettings(yours, first), second),
    )
})

test('taking a move back leaves the nodes that others have moved since', () => {
  const move = { nodePositions: { a: at(5), c: at(6) } }
  const undo = undoOfViewChange(stored, move)
  const since = changeViewSettings(changeViewSettings(stored, move), { nodePositions: { b: at(9) } })
  expect(changeViewSettings(since, undo)).toEqual({ ...stored, nodePositions: { a: at(1), b: at(9) } })
})

test.each([
  ['a name that every object has', { constructor: at(1) }],
  ['no number', { '6a4f7c1e-0000-4000-8000-000000000001': { x: '1', y: 0 } }],
  ['out of reach', { '6a4f7c1e-0000-4000-8000-000000000001': at(1e9) }],
])('%s is no place of a node', (_case, given) => expect(areNodeOffsets(given)).toBe(false))
