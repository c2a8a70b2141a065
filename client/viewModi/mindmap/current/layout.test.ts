import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { NodeOffsets } from '#shared/views/map-nodes'
import type { MapNode } from '../map/scene'
import { imageSize, wrapTitle } from './map-image'
import { findNext } from './mindmap-shortcuts'
import { candidateAt, layOut, placeMissing } from './placement'

/** `nodesOf({ a: ['b'], b: [] })`: in this order, which is also that of their age. */
function nodesOf(tree: Readonly<Record<string, readonly string[]>>): ReadonlyMap<string, MapNode> {
  const parentOf = (id: string) => Object.keys(tree).find(each => tree[each]?.includes(id))
  const pathOf = (id: string): string[] => {
    const parent = parentOf(id)
    return parent === undefined ? [] : [...pathOf(parent), parent]
  }
  return new Map(
    Object.entries(tree).map(([id, children], index) => [
      id,
      { id, children, path: pathOf(id), parentId: parentOf(id), entry: { uuid: id, id: index } as ListEntry },
    ]),
  )
}
const many = (count: number) =>
  nodesOf(Object.fromEntries(Array.from({ length: count }, (_, index) => [`n${index}`, []])))
const written = (offsets: NodeOffsets) => Object.values(offsets).map(({ x, y }) => `${x} ${y}`)

test('nodes go round the root, and a high card keeps its distance', () => {
  const places = (height: number) =>
    written(layOut({ nodes: many(8), offsets: {}, heights: new Map([...many(8).keys()].map(id => [id, height])) }))
  expect(places(40)).toEqual([
    '-400 -100',
    '400 100',
    '400 -100',
    '-400 100',
    '-400 -200',
    '400 200',
    '-400 -300',
    '-400 300',
  ])
  expect(places(60)[4]).toBe('-400 -300')
})

test.each([
  ['right', 400],
  ['left', -400],
])('children go on to the %s, as their parent did', (_side, x) => {
  const nodes = nodesOf({ top: ['a', 'b', 'c', 'd'], a: [], b: [], c: [], d: [] })
  const offsets = layOut({ nodes, offsets: { top: { x, y: 0 } }, heights: new Map() }, 'top')
  expect(written(offsets)).toEqual([`${x} 0`, `${x} -100`, `${x} 100`, `${x} -200`, `${x} 200`])
})

/** The rule as it reads, without an index: each place is compared with every node. */
function placeSlowly(nodes: ReadonlyMap<string, MapNode>, heights: ReadonlyMap<string, number>): string[] {
  const placed: { x: number; y: number; height: number }[] = []
  for (const { id } of nodes.values()) {
    const height = heights.get(id) as number
    const isNear = ({ x, y }: { x: number; y: number }) =>
      placed.some(
        other => Math.abs(other.x - x) <= 250 && other.y <= y + height + 50 && y <= other.y + other.height + 50,
      )
    let index = 0
    while (isNear(candidateAt(index, undefined))) index++
    placed.push({ ...candidateAt(index, undefined), height })
  }
  return placed.map(({ x, y }) => `${x} ${y}`)
}
test('the index finds the same places as comparing with every node, whatever the heights', () => {
  const nodes = many(120)
  const heights = new Map([...nodes.keys()].map((id, index) => [id, 40 + ((index * 37) % 140)]))
  expect(written(placeMissing({ nodes, offsets: {}, heights }))).toEqual(placeSlowly(nodes, heights))
})

test.each([
  [undefined, 'down', 'low'],
  [undefined, 'left', 'west'],
  ['high', 'right', 'upper'],
  ['upper', 'left', 'high'],
  ['high', 'left', 'west'],
  ['west', 'right', 'high'],
  ['lower', 'up', 'upper'],
  ['upper', 'up', undefined],
  ['upper', 'right', undefined],
] as const)('from %s, %s leads to %s', (pivot, direction, expected) => {
  const nodes = nodesOf({ high: ['lower', 'upper'], low: [], west: [], lower: [], upper: [] })
  const offsets = {
    high: { x: 400, y: -100 },
    low: { x: 400, y: 100 },
    west: { x: -400, y: 0 },
    lower: { x: 400, y: 50 },
    upper: { x: 400, y: -50 },
  }
  expect(findNext({ nodes, offsets, pivot, direction })?.id).toBe(expected)
})

test('a picture is as large as the map, and smaller where no browser could draw it', () => {
  const nodes = many(1)
  expect(imageSize(nodes, { n0: { x: -2000, y: 1000 } })).toEqual({ width: 4600, height: 2300, scale: 1 })
  const { width, height, scale } = imageSize(nodes, { n0: { x: 40_000, y: 9000 } })
  expect(Math.round(width * scale)).toBeLessThanOrEqual(16_000)
  expect(width * height * scale ** 2).toBeLessThanOrEqual(100_000_001)
  expect(wrapTitle('one two three', 8, text => text.length)).toEqual(['one two', 'three'])
})
