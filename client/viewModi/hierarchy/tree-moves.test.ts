import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { subentryKeysOf, writeSegment } from '#shared/entries/subentry-paths'
import { moveAmongSiblings, moveSideways } from './tree-moves'

const keys = subentryKeysOf({ uuid: 'tree' })
/** `entry('2.1')`: the first child of the second one. */
function entry(path: string, children = 0): ListEntry {
  const places = path.split('.').map(Number)
  return {
    uuid: path,
    tree_path: places.map(writeSegment).join('.'),
    tree_parents: places.slice(1).map((_, index) => places.slice(0, index + 1).join('.')),
    tree_references: Array.from({ length: children }, (_, index) => `${path}.${index + 1}`),
  } as unknown as ListEntry
}
const tree = [entry('1'), entry('2', 2), entry('2.1', 1), entry('2.1.1'), entry('2.2'), entry('3')]
const find = (uuid: string) => tree.find(each => each.uuid === uuid) as ListEntry

test.each([
  ['3', 1, '2.2', 1],
  ['2.2', 1, '2.1.1', 2],
  ['2.1.1', -1, '2.1', 1],
  ['2.1', 1, undefined],
  ['1', 1, undefined],
  ['3', -1, undefined],
] as const)('%s by %i levels comes behind %s', (uuid, way, anchor, depth?: number) => {
  const move = moveSideways(tree, find(uuid), way, keys)
  expect([move?.anchor?.uuid, move?.depth]).toEqual([anchor, depth])
})

test.each([
  ['3', -1, '1', 0],
  ['2', -1, undefined, 0],
  ['1', 1, '2', 0],
  ['2.2', -1, '2', 1],
  ['2.1', 1, '2.2', 1],
  ['2.1', -1, undefined],
] as const)('%s by %i places comes behind %s', (uuid, way, anchor, depth?: number) => {
  const move = moveAmongSiblings(tree, find(uuid), way, keys)
  expect([move?.anchor?.uuid, move?.depth]).toEqual([anchor, depth])
})
