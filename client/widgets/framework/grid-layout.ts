/**
 * Where widgets stand on a grid of twelve columns. All functions give a new arrangement and change none.
 * Always true of what they give: nothing overlaps, and nothing sticks out at the sides.
 */
import { clamp, sortBy } from 'es-toolkit'
import type { WidgetRecord } from './widgets'

export const columnCount = 12
/** In pixels. */
export const rowHeight = 30

export interface Tile {
  uuid: string
  x: number
  y: number
  w: number
  h: number
}

const numberOr = (value: unknown, usual: number): number => (Number.isFinite(value) ? (value as number) : usual)

export function readTile({ uuid, offsetColumns, offsetTop, columns, height }: WidgetRecord): Tile {
  const w = clamp(Math.round(numberOr(columns, 1)), 1, columnCount)
  return {
    uuid,
    x: clamp(Math.round(numberOr(offsetColumns, 0)), 0, columnCount - w),
    y: Math.max(Math.round(numberOr(offsetTop, 0) / rowHeight), 0),
    w,
    h: Math.max(Math.round(numberOr(height, 0) / rowHeight), 1),
  }
}
export const writeTile = ({ x, y, w, h }: Tile) => ({
  offsetColumns: x,
  offsetTop: y * rowHeight,
  columns: w,
  height: h * rowHeight,
})

const overlap = (a: Tile, b: Tile): boolean => a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h
const inReadingOrder = (tiles: readonly Tile[]) => sortBy(tiles, ['y', 'x'])

/** Sets them down one after the other: each moves down until nothing that was set before is in its way. */
function setDown(first: readonly Tile[], others: readonly Tile[]): Tile[] {
  const placed = [...first]
  for (const tile of inReadingOrder(others)) {
    let { y } = tile
    for (;;) {
      const inTheWay = placed.find(each => overlap(each, { ...tile, y }))
      if (!inTheWay) break
      y = inTheWay.y + inTheWay.h
    }
    placed.push({ ...tile, y })
  }
  return placed
}

/** What was stored may overlap: another version or another person's change wrote it. */
export const arrange = (tiles: readonly Tile[]): Tile[] => setDown([], tiles)

/** Gives one its new place. What is there moves down. */
export function moveTile(tiles: readonly Tile[], moved: Tile): Tile[] {
  const w = clamp(moved.w, 1, columnCount)
  const tile = { ...moved, w, h: Math.max(moved.h, 1), x: clamp(moved.x, 0, columnCount - w), y: Math.max(moved.y, 0) }
  return setDown(
    [tile],
    tiles.filter(({ uuid }) => uuid !== tile.uuid),
  )
}

/** From the top left. */
function findFreePlace(placed: readonly Tile[], tile: Tile): Tile {
  // A free place begins at the top, or right below another one.
  const rows = [0, ...placed.map(({ y, h }) => y + h)].sort((a, b) => a - b)
  const places = rows.flatMap(y => Array.from({ length: columnCount - tile.w + 1 }, (_, x) => ({ ...tile, x, y })))
  return places.find(place => !placed.some(each => overlap(each, place))) ?? tile
}

/** Fills the gaps: each goes to the first place that is free. */
export function compact(tiles: readonly Tile[]): Tile[] {
  const placed: Tile[] = []
  for (const tile of inReadingOrder(tiles)) placed.push(findFreePlace(placed, tile))
  return placed
}

/** For a tablet, on which twelve columns are too narrow for what was arranged on a wide screen: halves and quarters. */
export const widen = (tiles: readonly Tile[]): Tile[] =>
  compact(tiles.map(tile => ({ ...tile, w: tile.w <= 2 ? 3 : tile.w <= 7 ? 6 : columnCount })))

/** Closes the gaps above, and leaves everything in its columns: what was just dropped stays where people see it. */
export function rise(tiles: readonly Tile[]): Tile[] {
  const placed: Tile[] = []
  for (const tile of inReadingOrder(tiles)) {
    const above = placed.filter(each => overlap({ ...each, y: 0, h: 1 }, { ...tile, y: 0, h: 1 }))
    placed.push({ ...tile, y: Math.max(0, ...above.map(({ y, h }) => y + h)) })
  }
  return placed
}

/** A new one takes the first free place, and moves no other. */
export const settleNew = (tiles: readonly Tile[], uuid: string): Tile[] => {
  const others = tiles.filter(tile => tile.uuid !== uuid)
  return tiles.map(tile => (tile.uuid === uuid ? findFreePlace(others, tile) : tile))
}

const countRows = (tiles: readonly Tile[]): number => Math.max(0, ...tiles.map(({ y, h }) => y + h))

/**
 * In pixels: rows become higher where the widgets would leave a part of the window empty. A few in a large window stay
 * as they are.
 */
export function fitRowHeight(tiles: readonly Tile[], windowHeight: number): number {
  const fitting = Math.floor(windowHeight / countRows(tiles))
  return fitting > rowHeight && fitting <= 2 * rowHeight ? fitting : rowHeight
}

export const heightOf = (tiles: readonly Tile[], heightOfRow: number): number => countRows(tiles) * heightOfRow
