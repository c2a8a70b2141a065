import { range } from 'es-toolkit'
import { expect, test } from 'vitest'
import { makeRandom } from '#shared/utils/random'
import {
  arrange,
  columnCount,
  compact,
  moveTile,
  readTile,
  rise,
  settleNew,
  type Tile,
  widen,
  writeTile,
} from './grid-layout'

test.each([
  [{ height: 380 }, { h: 13 }, { height: 390 }],
  [
    { height: 15, offsetTop: 45 },
    { h: 1, y: 2 },
    { height: 30, offsetTop: 60 },
  ],
  [
    { offsetTop: 44, columns: 0 },
    { y: 1, w: 1, h: 1 },
    { offsetTop: 30, columns: 1 },
  ],
  [{ columns: 5, offsetColumns: 11, height: 60 }, { x: 7, w: 5 }, { offsetColumns: 7 }],
])('a record with %j stands on the grid', (record, expected, written) => {
  const tile = readTile({ uuid: 'a', type: 'chart', title: '', ...record })
  expect(tile).toMatchObject(expected)
  expect(writeTile(tile)).toMatchObject(written)
})

const tiles: Tile[] = [
  { uuid: 'left', x: 0, y: 0, w: 4, h: 4 },
  { uuid: 'right', x: 6, y: 0, w: 6, h: 2 },
  { uuid: 'below', x: 6, y: 2, w: 6, h: 2 },
]
const placesOf = (all: readonly Tile[]) => Object.fromEntries(all.map(({ uuid, x, y }) => [uuid, [x, y]]))

test('one that is dropped on two others pushes both down', () => {
  const moved = moveTile(tiles, { ...(tiles[0] as Tile), x: 5, y: 1 })
  expect(placesOf(moved)).toEqual({ left: [5, 1], right: [6, 5], below: [6, 7] })
})

test('what is left alone closes ranks in its columns, and a new one takes the first free place', () => {
  const spread = [{ ...(tiles[0] as Tile), y: 3 }, { ...(tiles[1] as Tile), y: 9 }, tiles[2] as Tile]
  expect(placesOf(rise(spread))).toEqual({ left: [0, 0], below: [6, 0], right: [6, 2] })
  const added = [...tiles, { uuid: 'new', x: 0, y: 9, w: 2, h: 2 }]
  expect(placesOf(settleNew(added, 'new'))).toEqual({ ...placesOf(tiles), new: [4, 0] })
})

test('gaps are filled from the top left, also by what stood in another column', () => {
  const spread = [
    { ...(tiles[0] as Tile), y: 3 },
    { ...(tiles[1] as Tile), y: 9 },
    { uuid: 'small', x: 8, y: 20, w: 2, h: 1 },
  ]
  expect(placesOf(compact(spread))).toEqual({ left: [0, 0], right: [4, 0], small: [10, 0] })
})

test('whatever was stored and wherever one is moved, nothing overlaps', () => {
  const { below } = makeRandom(7)
  const random = (uuid: string) => ({ uuid, x: below(14) - 1, y: below(20) - 1, w: 1 + below(13), h: below(9) })
  for (let round = 0; round < 200; round++) {
    const stored = range(12).map(index =>
      readTile({ type: '', title: '', ...writeTile(random(`${index}`)), uuid: `${index}` }),
    )
    for (const layout of [
      arrange(stored),
      moveTile(arrange(stored), random('3')),
      compact(arrange(stored)),
      rise(arrange(stored)),
    ]) {
      expect(layout).toHaveLength(12)
      const taken = new Set<string>()
      for (const { x, y, w, h } of layout) {
        expect(x >= 0 && y >= 0 && x + w <= columnCount).toBe(true)
        for (const column of range(x, x + w)) for (const row of range(y, y + h)) taken.add(`${column} ${row}`)
      }
      expect(taken.size).toBe(layout.reduce((area, { w, h }) => area + w * h, 0))
    }
  }
})

test('on a tablet small ones become quarters, others halves, and what has no room beside them goes below', () => {
  const home = [
    { uuid: 'projects', x: 0, y: 0, w: 5, h: 20 },
    { uuid: 'day', x: 5, y: 0, w: 2, h: 7 },
    { uuid: 'week', x: 7, y: 0, w: 2, h: 7 },
    { uuid: 'calendar', x: 9, y: 0, w: 3, h: 20 },
    { uuid: 'chart', x: 5, y: 7, w: 4, h: 13 },
  ]
  expect(placesOf(widen(home))).toEqual({
    projects: [0, 0],
    day: [6, 0],
    week: [9, 0],
    calendar: [6, 7],
    chart: [0, 20],
  })
})
