/*
 * Builds small mind maps by running edits over an empty map, and compares them mostly as outlines,
 * that is, as paths of ids. The first test repeats edits and applies them where their node is
 * gone. The second lets two edits start from the same map, joins their results through
 * `changeFormerMap`, and takes one of them back by swapping the drawn map and its base. The rest
 * checks which values count as a map, and how far the ground grows.
 */
import { expect, test } from 'vitest'
import { hearLeftAlone } from '../utils/left-alone'
import {
  addNode,
  begin,
  type FormerMap,
  type FormerNode,
  foldNode,
  growArea,
  hangNode,
  isFormerMap,
  listNodes,
  type MapEdit,
  maxNodeDepth,
  moveNodes,
  removeNode,
} from './former-map'
import { changeFormerMap } from './join-maps'

const at = { x: 300, y: 5 }
const node = (id: string): FormerNode => ({ id, offset: { x: 300, y: 0 }, branchColor: '#43bfff' })
/**
 * The order matters: a node can only be added below one that is there, and a must hold c before it
 * is hung below b, so that c goes along.
 */
const steps: readonly MapEdit[] = [
  begin({ id: 'document', root: { id: 'root' }, entryUuid: 'trip' }),
  addNode('root', node('a'), 'tent'),
  addNode('root', node('b'), 'food'),
  addNode('a', node('c'), 'pegs'),
  hangNode('a', 'b', { x: 300, y: 5 }, '#ffc600'),
  moveNodes({ b: { x: -300, y: 9 } }),
  foldNode('b', true),
]
const run = (edits: readonly MapEdit[]) => edits.reduce<FormerMap>((map, edit) => edit(map), {})
const outline = (map: FormerMap) => listNodes(map).map(({ id, path }) => [...path, id].join('/'))

test('an edit that is done twice, or on top of what others did, does what it does once', () => {
  const map = run(steps)
  expect(outline(map)).toEqual(['root', 'root/b', 'root/b/a', 'root/b/a/c'])
  // Root, b, a, c in this order. Hanging a below b has painted a and also c, while b keeps its own
  // colour.
  expect(listNodes(map).map(({ branchColor }) => branchColor)).toEqual([undefined, '#43bfff', '#ffc600', '#ffc600'])
  // The second time `begin` finds a root, `addNode` finds the id, and `hangNode` finds the same
  // parent, offset and colour.
  expect(run(steps.flatMap(edit => [edit, edit]))).toEqual(map)
  const without = removeNode('a')(map)
  expect(without.nodeIdToEntryUuidMap).toEqual({ root: 'trip', b: 'food' })
  // c went away together with a, so there is no parent for d and nothing to move.
  expect(
    outline(
      [addNode('c', node('d'), 'rope'), moveNodes({ a: { x: 1, y: 1 } })].reduce((each, edit) => edit(each), without),
    ),
  ).toEqual(['root', 'root/b'])
  // What hangs on a branch turns around with it.
  const turned = hangNode('a', 'root', { x: -300, y: 5 }, '#ffc600')(map)
  // a goes from x 300 to x -300. The signs differ, so c is mirrored from 300 to -300 and keeps its
  // y.
  expect(listNodes(turned).find(({ id }) => id === 'c')?.offset).toEqual({ x: -300, y: 0 })
  // Nothing hangs below itself.
  expect(outline(hangNode('b', 'c', { x: 0, y: 0 }, '#ffc600')(map))).toEqual(outline(map))
})

test('of two who draw at once each keeps what they did, also when one of them takes it back', () => {
  const start = run(steps.slice(0, 4))
  // `both` holds the paths below the root. Stored siblings come first, so e of the other stands
  // before d.
  const edits: readonly (readonly [name: string, mine: MapEdit, theirs: MapEdit, both: string[]])[] = [
    ['grow', addNode('b', node('d'), 'rope'), addNode('b', node('e'), 'map'), ['a', 'a/c', 'b', 'b/e', 'b/d']],
    ['take off and move', removeNode('b'), moveNodes({ a: { x: 9, y: 9 } }), ['a', 'a/c']],
    [
      'hang below each other',
      hangNode('a', 'b', at, '#ffc600'),
      hangNode('b', 'a', at, '#ffc600'),
      ['a', 'a/c', 'a/b'],
    ],
    ['move what is off', moveNodes({ c: at }), removeNode('a'), ['b']],
  ]
  for (const [name, mine, theirs, both] of edits) {
    const [drawn, since] = [mine(start), theirs(start)]
    const joined = changeFormerMap(since, { mindmapData: drawn, base: { values: { mindmapData: start } } }) as FormerMap
    expect([name, outline(joined)]).toEqual([name, ['root', ...both.map(path => `root/${path}`)]])
    expect(isFormerMap(joined)).toBe(true)
    // An undo writes the map from before the step and names the map after it as its base.
    const undo = { mindmapData: start, base: { undoes: 'step', values: { mindmapData: drawn } } } as const
    const { result: back, left } = hearLeftAlone(() => changeFormerMap(joined, undo) as FormerMap)
    // Taking back one's own step must lead to the other's map, with nothing noted as left alone.
    expect([name, new Set(outline(back)), left]).toEqual([name, new Set(outline(since)), []])
  }
  // Where both have moved the same node, an undo leaves it to the other.
  const [moved, further] = [1, 2].map(x => moveNodes({ a: { x, y: 0 } })(start)) as [FormerMap, FormerMap]
  const undo = { mindmapData: start, base: { undoes: 'step', values: { mindmapData: moved } } } as const
  // a lies at x 2 and no longer at the 1 which the step gave it, so it does not return to 300.
  // That is noted once.
  expect(hearLeftAlone(() => changeFormerMap(further, undo))).toEqual({ result: further, left: [undefined] })
})

/**
 * The root is at level 0, so `nest(25)` ends at level 25, the last one allowed. n0 gets no
 * children.
 */
const nest = (depth: number): FormerNode => ({ id: `n${depth}`, ...(depth && { children: [nest(depth - 1)] }) })
const mapOf = (root: unknown) => ({ mindmapDocument: { mindmap: { root } } })
test.each([
  ['an empty one', {}, true],
  ['as deep as one can be', mapOf(nest(maxNodeDepth)), true],
  ['deeper', mapOf(nest(maxNodeDepth + 1)), false],
  ['the same node twice', mapOf({ id: 'a', children: [{ id: 'b' }, { id: 'b' }] }), false],
  ['a name that ends an attribute', mapOf({ id: 'a"><b' }), false],
  ['a colour that loads something', mapOf({ id: 'a', branchColor: 'url(//x)' }), false],
  ['a place that is no number', mapOf({ id: 'a', offset: { x: '1', y: 2 } }), false],
  ['children that are none', mapOf({ id: 'a', children: 'b' }), false],
])('%s: %#', (_case, given, isMap) => expect(isFormerMap(given)).toBe(isMap))

test('the ground grows with what leaves it', () => {
  const leaf = { x: 400, y: 0, width: 200, height: 40 }
  // The leaf ends at 600, which is 100 beyond half of 1000. Four times that makes 400 across, and
  // 200 down at a ratio of 2. With a width of 1200 it ends just at the edge.
  expect(growArea({ x: 1000, y: 500 }, [leaf])).toEqual({ x: 1400, y: 700 })
  expect(growArea({ x: 1200, y: 600 }, [leaf])).toBeUndefined()
})
